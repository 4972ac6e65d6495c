#pragma once

#include "core/base/results.h"
#include "core/stores/dynarray.h"

#include <iterator>

// Variable-length values of many records: each is found by the ID of its record and a field type.
// Records lie in ascending order of their IDs. A value like dynArray: copies are cheap snapshots.
// Every value is a record: u32 ID, u32 length, u32 field type and the data; files hold the same chain.
struct flexRecord {
    quint32 id = 0;
    quint32 field = 0;
    QByteArrayView data;
};

class flexDynArray {
public:
    // Walks the records in order: for (const flexRecord &record : store). Holds until the store changes.
    class const_iterator {
    public:
        using iterator_category = std::input_iterator_tag;
        using value_type = flexRecord;
        using difference_type = qptrdiff;
        using pointer = const flexRecord *;
        using reference = flexRecord;

        const_iterator() = default; // the end
        const_iterator(const SharedBlocks &blocks, const SharedBlocks::Place &place);
        flexRecord operator*() const { return m_record; }
        pointer operator->() const { return &m_record; }
        const_iterator &operator++();
        bool operator==(const const_iterator &other) const
        {
            return m_record.data.data() == other.m_record.data.data();
        }
        const SharedBlocks::Place &place() const { return m_place; }

    private:
        void read();
        void readRecord();

        const SharedBlocks *m_blocks = nullptr;
        const QByteArray *m_bytes = nullptr;
        SharedBlocks::Place m_place;
        flexRecord m_record;
    };

    const_iterator begin() const { return {blocks, blocks.begin()}; }
    const_iterator end() const { return {}; }
    const_iterator from(quint32 id) const { return {blocks, blocks.lowerBound(id)}; } // of this ID or above

    // For the functions below only.
    SharedBlocks blocks;
    quint64 capacity = 0; // in bytes; 0 while the store has no storage
};

int memNewFlexDynArray(flexDynArray &store, quint64 capacity);
void memSetFlexInvalid(flexDynArray &store);
bool memValidFlexDynArray(const flexDynArray &store);
int memFreeFlexDynArray(flexDynArray &store);
quint64 memGetFlexAllocatedAmount(const flexDynArray &store);
quint64 memGetFlexCount(const flexDynArray &store); // bytes of all records
int memShrinkFlexToUsed(flexDynArray &store);
int memDeleteAllFlexItems(flexDynArray &store);
int memCopyFlexDynArray(const flexDynArray &source, flexDynArray &target);

// A pointer into the store holds until the store changes.
int memGetFlexDataInfo(
    const flexDynArray &store, quint32 id, quint32 field, quint64 *length, const char **data);
int memGetFlexData(const flexDynArray &store, quint32 id, quint32 field, void *destination,
    quint64 *fullLength, quint64 destinationSize);
std::vector<flexRecord> memGetFlexFields(const flexDynArray &store, quint32 id); // all of one ID
int memChangeFlexData(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data);
// Without looking for an older value of the field. IDs should arrive in ascending order; a record whose ID
// is lower than the last goes behind those of its ID.
int memAddFlexDataAtEnd(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data);
int memDeleteOneFlexDynArrayItem(flexDynArray &store, quint32 id, quint32 field);
int memDeleteAllFlexData(flexDynArray &store, quint32 id);
int memExtractFlexItemsForSpecificID(const flexDynArray &store, quint32 id, flexDynArray &target);
int memReplaceFlexItemsForSpecificID(const flexDynArray &source, flexDynArray &target, quint32 id);
int memAdjustIDinFlexDynArray(flexDynArray &store, quint32 id);
int memAppendFlexDynArray(flexDynArray &source, flexDynArray &target); // empties the source
int memWalkFlexDynArray(const flexDynArray &store,
    const std::function<bool(quint32 id, quint32 field, quint64 length, const char *data)> &visitor);

// Calls the visitor with every ID that has other fields in one store than in the other, in ascending order,
// while it returns true. What the stores share costs nothing.
void memWalkDifferences(
    const flexDynArray &before, const flexDynArray &after, const std::function<bool(quint32 id)> &visitor);

int memVerifyFlexDynArray(const flexDynArray &store, quint32 *id, bool strict);

// The records as one chain of bytes. Read back they are checked and refused with Result::BadPosition when
// a record runs past the end; records in the wrong order are put right.
QByteArray memFlexChain(const flexDynArray &store, bool bigEndian = false);
int memNewFlexFromChain(flexDynArray &store, QByteArrayView chain, bool bigEndian = false);

int memGetFileContentsFlexMMIO(
    int file, quint64 offset, quint64 length, flexDynArray &store, bool bigEndian = false);
Result memAppendFlexArrayToFileMMIO(int file, const flexDynArray &store, bool bigEndian = false);
Result memWriteFlexArrayToFileMMIO(
    int file, const flexDynArray &store, quint64 offset, bool bigEndian = false);
