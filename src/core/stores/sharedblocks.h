#pragma once

#include "core/stores/storeblock.h"

#include <QByteArrayView>

// Shared parts in a row, and what finds one of them: the running total of their bytes, their last IDs.
template <typename Part>
struct SharedParts : QSharedData {
    std::vector<QExplicitlySharedDataPointer<Part>> parts;
    std::vector<quint64> ends;
    std::vector<quint32> lastIDs;
    quint32 lastID = 0;

    quint64 size() const { return ends.empty() ? 0 : ends.back(); }
    quint64 startOf(size_t part) const { return part == 0 ? 0 : ends[part - 1]; }
    void refresh(size_t from); // after the parts from this one on have changed
};

// The bytes of a dynArray or flexDynArray: a list of blocks of about 64 KiB in two levels, so that a copy
// takes one pointer and an edit after it copies one block and two short lists. What a copy holds never
// changes, and any thread may read it without a lock.
class SharedBlocks {
public:
    struct Place {
        size_t group = 0;
        size_t block = 0;
        qsizetype offset = 0;
    };

    explicit SharedBlocks(quint32 itemSize = 0) // 0: records of a flexible store
        : m_itemSize(itemSize)
    {
    }

    quint32 itemSize() const { return m_itemSize; }
    quint64 size() const { return m_groups ? m_groups->size() : 0; }
    // No change since one was copied from the other.
    bool isCopyOf(const SharedBlocks &other) const { return m_groups == other.m_groups; }
    bool hasBytesOf(const SharedBlocks &other) const; // however they are cut into blocks

    quint32 lastID() const { return m_groups ? m_groups->lastID : 0; }
    Place begin() const { return {}; }
    bool atEnd(const Place &place) const { return !m_groups || place.group >= m_groups->parts.size(); }
    const StoreBlock &block(const Place &place) const
    {
        return *m_groups->parts[place.group]->parts[place.block];
    }
    Place nextBlock(const Place &place) const;
    Place placeOf(quint64 offset) const;
    Place lowerBound(quint32 id) const; // the first item or record whose ID is not below this one
    quint64 offsetOf(const Place &place) const;

    // Where something new goes that follows the bytes before this place: rather to the end of a block than
    // to the beginning of the next, so that blocks fill up when records arrive in order.
    Place insertionPlace(const Place &place) const;
    Place end() const;

    // Puts the two parts in the place of `removed` bytes, which are one item or record, or none. The data may
    // lie in this very store.
    void replace(Place place, qsizetype removed, QByteArrayView head, QByteArrayView data);
    void remove(Place place, quint64 length);
    // Whole items or records that make up a block.
    void appendBlock(QByteArray bytes);
    void appendBlocks(const SharedBlocks &other);
    qsizetype blockLimit() const; // the size of an ordinary block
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
