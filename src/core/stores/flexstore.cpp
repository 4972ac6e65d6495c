/*
 * Keeps records sorted by ID in shared blocks of bytes, and finds, changes, merges and walks them.
 * Reading goes through const_iterator, which decodes one record at a time; a lookup starts at the
 * first record of an ID and scans its fields. New and changed records go through put(), which
 * builds the head and passes the edit to SharedBlocks. attempt() wraps the edits that may need
 * memory and turns a failed allocation into a result code. The capacity is a reported number that
 * also marks whether the store has storage; it doesn't limit what can be added.
 */
#include "core/stores/flexstore.h"

#include "core/base/results.h"
#include "core/stores/flexchain.h"

#include <cstring>
#include <limits>
#include <new>

namespace {
constexpr qsizetype headSize = StoreBlock::recordHead;

using Iterator = flexDynArray::const_iterator;

// The block index leads only to the ID, so its fields are compared one by one. If a field is
// stored twice, the first record wins.
Iterator find(const flexDynArray &store, quint32 id, quint32 field)
{
    for (Iterator record = store.from(id); record != store.end() && record->id == id; ++record) {
        if (record->field == field)
            return record;
    }
    return store.end();
}

qsizetype sizeOf(const flexRecord &record)
{
    return headSize + record.data.size();
}

// Runs an edit. If there isn't enough memory, the store stays unchanged.
template <typename Edit>
int attempt(flexDynArray &store, Edit edit)
{
    try {
        edit();
    } catch (const std::bad_alloc &) {
        return Result::StoreOutOfMemory;
    }
    // Edits aren't refused for exceeding the capacity. It is raised afterwards to cover the bytes
    // in use, so a store without storage becomes valid with its first record.
    store.capacity = qMax(store.capacity, store.blocks.size());
    return Result::Ok;
}

// Replaces `removed` bytes at `place` with one record; 0 inserts it. The head has only 32 bits for
// the length, so longer data is rejected before anything changes.
int put(flexDynArray &store, const SharedBlocks::Place &place, qsizetype removed, const flexRecord &record)
{
    if (record.data.size() > qsizetype(std::numeric_limits<quint32>::max()))
        return Result::BadParameter;
    const quint32 head[] = {record.id, quint32(record.data.size()), record.field};
    const QByteArrayView headBytes(reinterpret_cast<const char *>(head), sizeof head);
    return attempt(store, [&] { store.blocks.replace(place, removed, headBytes, record.data); });
}

// Finds the place after the last record of `id`. With IDs 5, 5 and 9, a new record for 5 goes in
// front of 9, which lowerBound(6) finds. `id + 1` can't overflow, because `id` is below the last
// ID there.
SharedBlocks::Place placeBehind(const flexDynArray &store, quint32 id)
{
    if (store.blocks.size() == 0 || id >= store.blocks.lastID())
        return store.blocks.end();
    return store.blocks.insertionPlace(store.blocks.lowerBound(id + 1));
}

QByteArrayView view(const void *data, quint64 length)
{
    return {static_cast<const char *>(data), qsizetype(length)};
}
}

flexDynArray::const_iterator::const_iterator(const SharedBlocks &blocks, const SharedBlocks::Place &place)
    : m_blocks(&blocks)
    , m_place(place)
{
    read();
}

void flexDynArray::const_iterator::read()
{
    if (m_blocks->atEnd(m_place)) {
        // A reset record has a null data pointer, just like end(), and operator== compares only
        // that pointer.
        m_record = {};
        return;
    }
    m_bytes = &m_blocks->block(m_place).bytes;
    readRecord();
}

flexDynArray::const_iterator &flexDynArray::const_iterator::operator++()
{
    // Uses the length of the current record, so this has to happen before readRecord() overwrites
    // it. No record crosses a block border: the next one begins in this block or at the start of
    // the following one.
    m_place.offset += sizeOf(m_record);
    if (m_place.offset < m_bytes->size()) {
        readRecord();
    } else {
        m_place = m_blocks->nextBlock(m_place);
        read();
    }
    return *this;
}

// Heads may be unaligned, since records follow each other without padding, hence memcpy. The
// length is stored before the field, so the field is head[2]. A record without data still points
// behind its head and isn't mistaken for the end.
void flexDynArray::const_iterator::readRecord()
{
    const char *record = m_bytes->constData() + m_place.offset;
    quint32 head[3];
    memcpy(head, record, sizeof head);
    m_record = {head[0], head[2], {record + headSize, qsizetype(head[1])}};
}

int memNewFlexDynArray(flexDynArray &store, quint64 capacity)
{
    store = flexDynArray();
    if (capacity > quint64(std::numeric_limits<qsizetype>::max()))
        return Result::StoreOutOfMemory;
    // Nothing is reserved here. The minimum is 1 because 0 means that there is no storage.
    store.capacity = qMax(capacity, quint64(1));
    return Result::Ok;
}

void memSetFlexInvalid(flexDynArray &store)
{
    store = flexDynArray();
}

bool memValidFlexDynArray(const flexDynArray &store)
{
    return store.capacity > 0;
}

int memFreeFlexDynArray(flexDynArray &store)
{
    store = flexDynArray();
    return Result::Ok;
}

quint64 memGetFlexAllocatedAmount(const flexDynArray &store)
{
    return store.capacity;
}

quint64 memGetFlexCount(const flexDynArray &store)
{
    return store.blocks.size();
}

int memShrinkFlexToUsed(flexDynArray &store)
{
    constexpr quint64 capacityWhenEmpty = 10;
    return attempt(store, [&] {
        store.blocks.squeeze();
        store.capacity = store.blocks.size() > 0 ? store.blocks.size() : capacityWhenEmpty;
    });
}

int memDeleteAllFlexItems(flexDynArray &store)
{
    // The capacity stays, so the store remains valid and can be filled again.
    store.blocks.clear();
    return Result::Ok;
}

int memCopyFlexDynArray(const flexDynArray &source, flexDynArray &target)
{
    // Must be read before the assignment overwrites it. The target's capacity never shrinks here,
    // and even a copy of a store without storage becomes valid.
    const quint64 capacity = qMax(target.capacity, qMax(source.capacity, quint64(1)));
    target = source;
    target.capacity = capacity;
    return Result::Ok;
}

int memGetFlexDataInfo(
    const flexDynArray &store, quint32 id, quint32 field, quint64 *length, const char **data)
{
    const Iterator record = find(store, id, field);
    if (record == store.end())
        return Result::NotFound;
    *length = quint64(record->data.size());
    if (data)
        *data = record->data.data();
    return Result::Ok;
}

// `fullLength` receives the length of the whole value, even if less is copied: with a 10-byte
// value and room for 4, 4 bytes are copied and the length is 10. A size of 0 only asks for the
// length.
int memGetFlexData(const flexDynArray &store, quint32 id, quint32 field, void *destination,
    quint64 *fullLength, quint64 destinationSize)
{
    const char *data = nullptr;
    const int result = memGetFlexDataInfo(store, id, field, fullLength, &data);
    if (result == Result::Ok && destinationSize > 0)
        memcpy(destination, data, qMin(*fullLength, destinationSize));
    return result;
}

std::vector<flexRecord> memGetFlexFields(const flexDynArray &store, quint32 id)
{
    std::vector<flexRecord> fields;
    for (Iterator record = store.from(id); record != store.end() && record->id == id; ++record)
        fields.push_back(*record);
    return fields;
}

int memChangeFlexData(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data)
{
    if (!memValidFlexDynArray(store))
        return Result::NoStorage;
    const flexRecord changed = {id, field, view(data, length)};
    const Iterator old = find(store, id, field);
    if (old != store.end())
        return put(store, old.place(), sizeOf(*old), changed);
    return put(store, placeBehind(store, id), 0, changed);
}

int memAddFlexDataAtEnd(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data)
{
    return put(store, placeBehind(store, id), 0, {id, field, view(data, length)});
}

int memDeleteOneFlexDynArrayItem(flexDynArray &store, quint32 id, quint32 field)
{
    const Iterator record = find(store, id, field);
    if (record == store.end())
        return Result::NotFound;
    return attempt(store, [&] { store.blocks.remove(record.place(), quint64(sizeOf(*record))); });
}

// Records of one ID lie side by side, so their sizes are added up and removed as one range. Each
// has at least its head, so a length of 0 means that there are none.
int memDeleteAllFlexData(flexDynArray &store, quint32 id)
{
    quint64 length = 0;
    for (const flexRecord &record : memGetFlexFields(store, id))
        length += quint64(sizeOf(record));
    if (length == 0)
        return Result::NotFound;
    return attempt(store, [&] { store.blocks.remove(store.blocks.lowerBound(id), length); });
}

int memExtractFlexItemsForSpecificID(const flexDynArray &store, quint32 id, flexDynArray &target)
{
    const flexDynArray source = store; // a copy, because the target may be the store itself
    const std::vector<flexRecord> fields = memGetFlexFields(source, id);
    if (fields.empty())
        return Result::NotFound;
    int result = memNewFlexDynArray(target, 0);
    for (const flexRecord &record : fields) {
        if (result == Result::Ok)
            result = put(target, target.blocks.end(), 0, record);
    }
    return result;
}

// Stores every source record under `id`, whatever ID it had. Target fields that the source lacks
// stay. After an error, the fields already written remain changed.
int memReplaceFlexItemsForSpecificID(const flexDynArray &source, flexDynArray &target, quint32 id)
{
    if (!memValidFlexDynArray(source))
        return Result::NoSource;
    const flexDynArray records = source;
    for (const flexRecord &record : records) {
        const int result =
            memChangeFlexData(target, id, record.field, quint64(record.data.size()), record.data.data());
        if (result != Result::Ok)
            return result;
    }
    return Result::Ok;
}

// Builds the renumbered records separately and swaps them in at the end, so an error leaves the
// store as it was.
int memAdjustIDinFlexDynArray(flexDynArray &store, quint32 id)
{
    flexDynArray changed;
    for (const flexRecord &record : store) {
        const int result = put(changed, changed.blocks.end(), 0, {id, record.field, record.data});
        if (result != Result::Ok)
            return result;
    }
    store.blocks = changed.blocks;
    return Result::Ok;
}

int memAppendFlexDynArray(flexDynArray &source, flexDynArray &target)
{
    if (&source == &target)
        return Result::Ok;
    const flexDynArray records = source;
    const int result = attempt(target, [&] {
        // If the target ends with ID 7 and the source begins with 7 or higher, the blocks can be
        // joined as they are. If it begins with 5, all records have to be sorted. For equal IDs,
        // the target's records come first.
        const bool inOrder = target.blocks.size() == 0 || records.begin() == records.end()
            || records.begin()->id >= target.blocks.lastID();
        SharedBlocks joined = target.blocks;
        joined.appendBlocks(records.blocks);
        target.blocks = inOrder ? joined : sortedRecords(joined);
    });
    if (result == Result::Ok)
        source = flexDynArray();
    return result;
}

int memWalkFlexDynArray(const flexDynArray &store,
    const std::function<bool(quint32 id, quint32 field, quint64 length, const char *data)> &visitor)
{
    const flexDynArray records = store; // a copy, because the visitor may change the store
    for (const flexRecord &record : records) {
        if (!visitor(record.id, record.field, quint64(record.data.size()), record.data.data()))
            break;
    }
    return Result::Ok;
}

int memVerifyFlexDynArray(const flexDynArray &store, quint32 *id, bool strict)
{
    quint32 lastID = 0;
    quint32 runField = 0;
    for (const flexRecord &record : store) {
        const bool repeated = record.field == runField && record.id == lastID;
        const bool empty = record.field == 0 && record.data.isEmpty();
        if ((repeated || empty) && id)
            *id = lastID;
        if ((repeated || empty) && strict)
            return repeated ? Result::RepeatedField : Result::EmptyRecord;
        runField = record.id == lastID ? record.field : 0;
        lastID = record.id;
    }
    return Result::Ok;
}
