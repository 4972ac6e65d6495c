/*
 * Keeps items of one size back to back in SharedBlocks and finds an item by multiplying its index
 * by that size. Adding and replacing items goes through store(), which turns a lack of memory into
 * a result code. The count is derived from the bytes held, while the capacity is a mere number
 * that reserves nothing and marks the array as valid when above 0. Functions that look for an ID
 * need items in ascending order, except memGetItemByUnsortedID(), which walks through all of them
 * if it must.
 */
#include "core/stores/dynarray.h"

#include "core/base/log.h"
#include "core/base/results.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <new>

namespace {
// An item may hold this number as its ID too, so getting it doesn't prove that the item is
// missing.
constexpr quint32 noID = 0xFFFFFFFF;

// Item 3 of an array with 12-byte items begins at byte 36. Callers check the index against the
// count first, which also keeps the product from overflowing.
SharedBlocks::Place placeOf(const dynArray &array, quint64 index)
{
    return array.blocks.placeOf(index * memGetItemSize(array));
}

const char *itemAt(const dynArray &array, const SharedBlocks::Place &place)
{
    return array.blocks.block(place).bytes.constData() + place.offset;
}

// The item size alone decides how much is read, so `item` must point to at least that many bytes.
QByteArrayView itemBytes(const dynArray &array, const void *item)
{
    return {static_cast<const char *>(item), qsizetype(memGetItemSize(array))};
}

// Replaces `removed` bytes at the place with the items; 0 makes it a pure insertion.
int store(dynArray &array, const SharedBlocks::Place &place, qsizetype removed, QByteArrayView items)
{
    try {
        array.blocks.replace(place, removed, {}, items);
    } catch (const std::bad_alloc &) {
        return Result::StoreOutOfMemory;
    }
    // Blocks grow without regard to the capacity, so it has to catch up: a fifth item in an array
    // with capacity 4 makes it 5.
    array.capacity = qMax(array.capacity, memGetItemCount(array));
    return Result::Ok;
}
}

int memNewDynArray(dynArray &array, quint32 itemSize, quint64 capacity)
{
    // Comes before the checks, so a failure leaves an invalid array and not the old items.
    array = dynArray();
    if (itemSize == 0) {
        TavLog("memNewDynArray size 0 not valid");
        return Result::BadParameter;
    }
    // Dividing the limit avoids the overflow that multiplying capacity and item size could cause.
    if (capacity > quint64(std::numeric_limits<qsizetype>::max()) / itemSize)
        return Result::StoreOutOfMemory;
    array.blocks = SharedBlocks(itemSize);
    // A capacity of 0 would mark the new array as invalid.
    array.capacity = qMax(capacity, quint64(1));
    return Result::Ok;
}

int memNewDynArrayFromPointer(dynArray &array, const void *bytes, quint64 length)
{
    // Makes each byte an item, so the count equals the length. The limit checked in there also
    // ensures that the length fits into qsizetype below.
    const int result = memNewDynArray(array, 1, length);
    if (result != Result::Ok)
        return result;
    try {
        array.blocks.appendBlock(QByteArray(static_cast<const char *>(bytes), qsizetype(length)));
    } catch (const std::bad_alloc &) {
        array = dynArray();
        return Result::StoreOutOfMemory;
    }
    return Result::Ok;
}

// The item size becomes 0 too, so memAppendItem() refuses items until memNewDynArray() is called.
void memSetInvalid(dynArray &array)
{
    array = dynArray();
}

// An array without items is valid as well, because the count plays no part.
bool memValidDynArray(const dynArray &array)
{
    return array.capacity > 0;
}

int memFreeDynArray(dynArray &array)
{
    array.blocks.clear();
    array.capacity = 0;
    return Result::Ok;
}

// Moves no memory and only changes the number, which can't fall below the count.
int memResizeMemory(dynArray &array, quint64 capacity)
{
    if (capacity < memGetItemCount(array))
        return Result::Failed;
    // An array without an item size would otherwise cause a division by zero.
    if (capacity > quint64(std::numeric_limits<qsizetype>::max()) / qMax(memGetItemSize(array), 1U))
        return Result::StoreOutOfMemory;
    array.capacity = qMax(capacity, quint64(1));
    return Result::Ok;
}

int memShrinkToUsed(dynArray &array)
{
    array.blocks.squeeze();
    return memResizeMemory(array, memGetItemCount(array));
}

// Unlike memFreeDynArray(), this keeps the capacity, so the array stays valid.
int memDeleteAllItems(dynArray &array)
{
    array.blocks.clear();
    return Result::Ok;
}

int memAppendItem(dynArray &array, const void *item)
{
    if (memGetItemSize(array) == 0)
        return Result::BadParameter;
    return store(array, array.blocks.end(), 0, itemBytes(array, item));
}

int memInsertOneItem(dynArray &array, quint64 index, const void *item)
{
    // An index equal to the count is allowed and adds the item at the end.
    if (index > memGetItemCount(array))
        return Result::BadPosition;
    if (memGetItemSize(array) == 0)
        return Result::BadParameter;
    return store(array, array.blocks.insertionPlace(placeOf(array, index)), 0, itemBytes(array, item));
}

// Doesn't compare IDs. In a sorted array, the new item must fit between its neighbours, or later
// searches by ID go wrong.
int memSetItem(dynArray &array, quint64 index, const void *item)
{
    if (index >= memGetItemCount(array))
        return Result::NotFound;
    return store(array, placeOf(array, index), memGetItemSize(array), itemBytes(array, item));
}

// The destination needs room for a whole item. It stays untouched if there is no such item.
int memCopyItemData(const dynArray &array, quint64 index, void *destination)
{
    const void *item = nullptr;
    const int result = memGetItemPtr(array, index, &item);
    if (result == Result::Ok)
        memcpy(destination, item, memGetItemSize(array));
    return result;
}

int memDeleteOneItem(dynArray &array, quint64 index)
{
    if (index >= memGetItemCount(array))
        return Result::NotFound;
    // Even removing can need memory, because bytes shared with a copy of the array must not
    // change.
    try {
        array.blocks.remove(placeOf(array, index), memGetItemSize(array));
    } catch (const std::bad_alloc &) {
        return Result::StoreOutOfMemory;
    }
    return Result::Ok;
}

int memDeleteLastItem(dynArray &array)
{
    const quint64 count = memGetItemCount(array);
    return count == 0 ? Result::Failed : memDeleteOneItem(array, count - 1);
}

int memGetItemPtr(const dynArray &array, quint64 index, const void **item)
{
    *item = nullptr;
    if (index >= memGetItemCount(array))
        return Result::NotFound;
    *item = itemAt(array, placeOf(array, index));
    return Result::Ok;
}

quint32 memGetItemID(const dynArray &array, quint64 index)
{
    const void *item = nullptr;
    quint32 id = noID;
    // Items shorter than an ID have none. The ID is copied out because an item needn't be aligned
    // for a quint32.
    if (memGetItemSize(array) >= sizeof id && memGetItemPtr(array, index, &item) == Result::Ok)
        memcpy(&id, item, sizeof id);
    return id;
}

quint32 memGetItemSize(const dynArray &array)
{
    return array.blocks.itemSize();
}

quint64 memGetItemCount(const dynArray &array)
{
    const quint64 bytes = array.blocks.size();
    // The test for 0 also protects arrays with item size 0 from a division by zero.
    return bytes == 0 ? 0 : bytes / memGetItemSize(array);
}

quint64 memGetAllocatedAmount(const dynArray &array)
{
    return array.capacity;
}

int memGetItemBySortedID(const dynArray &array, quint32 id, const void **item)
{
    *item = nullptr;
    if (memGetItemCount(array) == 0)
        return Result::Failed;
    if (memGetItemSize(array) < sizeof id)
        return Result::NotFound;
    const SharedBlocks::Place place = array.blocks.lowerBound(id);
    // The search yields a place even if the ID is missing, so the item found there must be
    // compared.
    if (array.blocks.atEnd(place) || memcmp(itemAt(array, place), &id, sizeof id) != 0)
        return Result::NotFound;
    *item = itemAt(array, place);
    return Result::Ok;
}

// With 8-byte items and the IDs 10, 20 and 30, looking for 25 finds offset 16, thus index 2, and
// steps back to 1, the item with ID 20. Looking for 5 finds offset 0 and stays there.
int memGetItemIndexFromID(const dynArray &array, quint32 id, quint64 *index)
{
    const void *item = nullptr;
    const int result = memGetItemBySortedID(array, id, &item);
    // An empty array ends here with `index` unchanged, which also keeps an item size of 0 out of
    // the division below.
    if (result == Result::Failed)
        return result;
    const quint64 offset =
        memGetItemSize(array) < sizeof id ? 0 : array.blocks.offsetOf(array.blocks.lowerBound(id));
    *index = offset / memGetItemSize(array);
    if (result != Result::Ok && *index > 0)
        --*index;
    return result;
}

// Never adds an item: if the ID is missing, the array stays as it is. The item must have at least
// four bytes.
int memSetItemWithSameID(dynArray &array, const void *item)
{
    quint32 id;
    memcpy(&id, item, sizeof id);
    quint64 index = 0;
    const int error = memGetItemIndexFromID(array, id, &index);
    return error ? error : memSetItem(array, index, item);
}

int memDeleteItemWithID(dynArray &array, quint32 id)
{
    quint64 index = 0;
    const int error = memGetItemIndexFromID(array, id, &index);
    return error ? error : memDeleteOneItem(array, index);
}

int memGetItemByUnsortedID(const dynArray &array, quint32 id, const void **item)
{
    if (memGetItemCount(array) == 0)
        return Result::Failed;
    *item = nullptr;
    if (memGetItemSize(array) < sizeof id)
        return Result::NotFound;
    // The pointer outlasts the walk, because the walk's copy shares its bytes with the array.
    memWalkDynArray(array, [&](quint64, const void *candidate) {
        if (memcmp(candidate, &id, sizeof id) == 0)
            *item = candidate;
        return *item == nullptr;
    });
    return *item ? Result::Ok : Result::NotFound;
}

// An invalid target takes the item size of the source. An invalid source without an item size is
// refused with BadParameter in that case.
int memCopyDynArray(const dynArray &source, dynArray &target)
{
    if (!memValidDynArray(target)) {
        const int result = memNewDynArray(target, memGetItemSize(source), source.capacity);
        if (result != Result::Ok)
            return result;
    }
    if (memGetItemSize(source) != memGetItemSize(target)) {
        // A target with another item size loses its items, although nothing is copied.
        memFreeDynArray(target);
        return Result::Failed;
    }
    target = source;
    return memResizeMemory(target, source.capacity);
}

bool memSameData(const dynArray &array, quint64 length, const void *bytes)
{
    if (length != array.blocks.size())
        return false;
    const char *rest = static_cast<const char *>(bytes);
    // `bytes` is one piece, but the array may be split anywhere between items, so each block is
    // compared with the next stretch of it.
    for (auto place = array.blocks.begin(); !array.blocks.atEnd(place);
         place = array.blocks.nextBlock(place)) {
        const QByteArray &block = array.blocks.block(place).bytes;
        if (memcmp(block.constData(), rest, size_t(block.size())) != 0)
            return false;
        rest += block.size();
    }
    return true;
}

void memQuickSort(dynArray &array, const std::function<int(const void *, const void *)> &compare)
{
    // The pointers in `items` lead into these bytes. Without this copy, clearing the array could
    // free them before they are added again.
    const dynArray source = array;
    std::vector<const void *> items;
    items.reserve(memGetItemCount(source));
    memWalkDynArray(source, [&](quint64, const void *item) {
        items.push_back(item);
        return true;
    });
    // Unlike std::sort, this stays within the list if the comparison contradicts itself.
    std::stable_sort(
        items.begin(), items.end(), [&](const void *a, const void *b) { return compare(a, b) < 0; });
    array.blocks.clear();
    for (const void *item : items)
        memAppendItem(array, item);
}

// Returns Ok even if the visitor stops early; only an empty array gives Failed.
int memWalkDynArray(
    const dynArray &array, const std::function<bool(quint64 index, const void *item)> &visitor)
{
    const SharedBlocks blocks = array.blocks; // a copy, because the visitor may change the array
    if (blocks.size() == 0)
        return Result::Failed;
    quint64 index = 0;
    for (auto place = blocks.begin(); !blocks.atEnd(place); place = blocks.nextBlock(place)) {
        const QByteArray &bytes = blocks.block(place).bytes;
        // Relies on every block holding whole items, so no item is split between two blocks.
        for (qsizetype offset = 0; offset < bytes.size(); offset += blocks.itemSize()) {
            if (!visitor(index++, bytes.constData() + offset))
                return Result::Ok;
        }
    }
    return Result::Ok;
}
