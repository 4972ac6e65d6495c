#pragma once

#include "core/base/results.h"
#include "core/stores/dynarray.h"

#include <iterator>

// Stores values of any length, such as texts. Each value belongs to a record ID and a field type, and records
// are sorted by ID. Copies are cheap, as with dynArray.
// In memory and in files, each value is a record: u32 ID, u32 length, u32 field type, and then the data.
struct flexRecord {
    quint32 id = 0;
    quint32 field = 0;
    QByteArrayView data;
};

class flexDynArray {
public:
    // For loops over all records: for (const flexRecord &record : store). Invalid after the store changes.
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
    // Begins at the first record with this ID or a higher one.
    const_iterator from(quint32 id) const { return {blocks, blocks.lowerBound(id)}; }

    // Used only by the functions below.
    SharedBlocks blocks;
    quint64 capacity = 0; // in bytes; 0 while the store has no storage
};

int memNewFlexDynArray(flexDynArray &store, quint64 capacity);
void memSetFlexInvalid(flexDynArray &store);
bool memValidFlexDynArray(const flexDynArray &store);
int memFreeFlexDynArray(flexDynArray &store);
quint64 memGetFlexAllocatedAmount(const flexDynArray &store);
quint64 memGetFlexCount(const flexDynArray &store); // the bytes of all records
int memShrinkFlexToUsed(flexDynArray &store);
int memDeleteAllFlexItems(flexDynArray &store);
int memCopyFlexDynArray(const flexDynArray &source, flexDynArray &target);

// Pointers into the store are valid until it changes.
int memGetFlexDataInfo(
    const flexDynArray &store, quint32 id, quint32 field, quint64 *length, const char **data);
int memGetFlexData(const flexDynArray &store, quint32 id, quint32 field, void *destination,
    quint64 *fullLength, quint64 destinationSize);
std::vector<flexRecord> memGetFlexFields(const flexDynArray &store, quint32 id); // all fields of one ID
int memChangeFlexData(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data);
// Doesn't check whether the field already has a value. IDs should arrive in ascending order. A record with a
// lower ID than the last one is inserted after the other records of its ID.
int memAddFlexDataAtEnd(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data);
int memDeleteOneFlexDynArrayItem(flexDynArray &store, quint32 id, quint32 field);
int memDeleteAllFlexData(flexDynArray &store, quint32 id);
int memExtractFlexItemsForSpecificID(const flexDynArray &store, quint32 id, flexDynArray &target);
int memReplaceFlexItemsForSpecificID(const flexDynArray &source, flexDynArray &target, quint32 id);
int memAdjustIDinFlexDynArray(flexDynArray &store, quint32 id);
int memAppendFlexDynArray(flexDynArray &source, flexDynArray &target); // leaves the source empty
int memWalkFlexDynArray(const flexDynArray &store,
    const std::function<bool(quint32 id, quint32 field, quint64 length, const char *data)> &visitor);

// Calls the visitor for every ID whose fields differ between the stores, in ascending order, until it returns
// false. Memory that the stores share is skipped, so comparing a copy is fast.
void memWalkDifferences(
    const flexDynArray &before, const flexDynArray &after, const std::function<bool(quint32 id)> &visitor);

int memVerifyFlexDynArray(const flexDynArray &store, quint32 *id, bool strict);

// All records as one chain of bytes. Reading a chain checks it: if a record is longer than the chain, the
// result is Result::BadPosition. Unsorted records are sorted.
QByteArray memFlexChain(const flexDynArray &store, bool bigEndian = false);
int memNewFlexFromChain(flexDynArray &store, QByteArrayView chain, bool bigEndian = false);

// `isSame` tells whether the store has the same bytes as the file.
int memGetFileContentsFlexMMIO(int file, quint64 offset, quint64 length, flexDynArray &store,
    bool bigEndian = false, bool *isSame = nullptr);
Result memAppendFlexArrayToFileMMIO(int file, const flexDynArray &store, bool bigEndian = false);
Result memWriteFlexArrayToFileMMIO(
    int file, const flexDynArray &store, quint64 offset, bool bigEndian = false);
