#pragma once

#include "core/stores/storeblock.h"

#include <QByteArrayView>

// A list of shared parts, with what is needed to find one quickly: where each part ends, and its last ID.
template <typename Part>
struct SharedParts : QSharedData {
    std::vector<QExplicitlySharedDataPointer<Part>> parts;
    std::vector<quint64> ends;
    std::vector<quint32> lastIDs;
    quint32 lastID = 0;

    quint64 size() const { return ends.empty() ? 0 : ends.back(); }
    quint64 startOf(size_t part) const { return part == 0 ? 0 : ends[part - 1]; }
    void refresh(size_t from); // call this after the parts from this index on have changed
};

// The memory of a dynArray or flexDynArray: a two-level list of blocks of about 64 KiB. Copying it copies one
// pointer, and the first edit after that copies one block and two short lists. The data of a copy never
// changes, so any thread can read it without a lock.
class SharedBlocks {
public:
    struct Place {
        size_t group = 0;
        size_t block = 0;
        qsizetype offset = 0;
    };

    explicit SharedBlocks(quint32 itemSize = 0) // 0: records of a flexDynArray
        : m_itemSize(itemSize)
    {
    }

    quint32 itemSize() const { return m_itemSize; }
    quint64 size() const { return m_groups ? m_groups->size() : 0; }
    // Whether one was copied from the other and neither has changed since.
    bool isCopyOf(const SharedBlocks &other) const { return m_groups == other.m_groups; }
    bool hasBytesOf(const SharedBlocks &other) const; // even if the blocks are split differently

    quint32 lastID() const { return m_groups ? m_groups->lastID : 0; }
    Place begin() const { return {}; }
    bool atEnd(const Place &place) const { return !m_groups || place.group >= m_groups->parts.size(); }
    const StoreBlock &block(const Place &place) const
    {
        return *m_groups->parts[place.group]->parts[place.block];
    }
    Place nextBlock(const Place &place) const;
    Place placeOf(quint64 offset) const;
    Place lowerBound(quint32 id) const; // the first item or record with this ID or a higher one
    quint64 offsetOf(const Place &place) const;

    // Where to insert data that follows the bytes before this place. Prefers the end of a block over the
    // beginning of the next one, so that blocks fill up when records arrive in order.
    Place insertionPlace(const Place &place) const;
    Place end() const;

    // Replaces `removed` bytes, which must be one item or record or nothing, with `head` and `data`. `data`
    // can point into this store.
    void replace(Place place, qsizetype removed, QByteArrayView head, QByteArrayView data);
    void remove(Place place, quint64 length);
    // `bytes` must be complete items or records.
    void appendBlock(QByteArray bytes);
    void appendBlocks(const SharedBlocks &other);
    qsizetype blockLimit() const; // the usual maximum size of a block
    void clear() { m_groups.reset(); }
    void squeeze();

private:
    using Block = QExplicitlySharedDataPointer<StoreBlock>;
    using Group = SharedParts<StoreBlock>;

    Block newBlock(QByteArray bytes) const;
    Block &writableSlot(const Place &place);
    void refresh(const Place &place);
    void splice(const Place &place, qsizetype removed, QByteArrayView head, QByteArrayView data);
    Place split(const Place &place, qsizetype cut);
    void insertBlock(const Place &place, const Block &block);
    void appendBlock(const Block &block);
    void eraseBlock(const Place &place);
    void joinNeighbours(const Place &place);

    quint32 m_itemSize;
    QExplicitlySharedDataPointer<SharedParts<Group>> m_groups;
};
