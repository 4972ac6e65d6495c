#pragma once

#include "core/base/results.h"
#include "core/stores/sharedblocks.h"

#include <functional>
#include <type_traits>

// A growable array of fixed-size items, most of them kept in ascending order of the 32-bit ID that
// their first four bytes hold. A value: a copy shares memory with its source until one of them
// changes, so it is a snapshot that another thread can read. Item pointers are for reading only and
// hold until the array changes; to change an item, store it anew with memSetItem().
class dynArray {
public:
    // For the functions below only.
    SharedBlocks blocks = SharedBlocks(0);
    quint64 capacity = 0; // in items; 0 while the array has no storage
};

int memNewDynArray(dynArray &array, quint32 itemSize, quint64 capacity);
int memNewDynArrayFromPointer(dynArray &array, const void *bytes, quint64 length);
void memSetInvalid(dynArray &array);
bool memValidDynArray(const dynArray &array);
int memFreeDynArray(dynArray &array);
int memResizeMemory(dynArray &array, quint64 capacity);
int memShrinkToUsed(dynArray &array);
int memDeleteAllItems(dynArray &array);

int memAppendItem(dynArray &array, const void *item);
int memAppendItems(dynArray &array, const void *items, quint64 count);
int memInsertOneItem(dynArray &array, quint64 index, const void *item);
int memSetItem(dynArray &array, quint64 index, const void *item);
int memCopyItemData(const dynArray &array, quint64 index, void *destination);
int memDeleteOneItem(dynArray &array, quint64 index);
int memDeleteLastItem(dynArray &array);
int memGetItemPtr(const dynArray &array, quint64 index, const void **item);
quint32 memGetItemID(const dynArray &array, quint64 index);
quint32 memGetItemSize(const dynArray &array);
quint64 memGetItemCount(const dynArray &array);
quint64 memGetAllocatedAmount(const dynArray &array);

// An ID that is missing gives Result::NotFound and the index of the last item with a lower one (else 0).
int memGetItemIndexFromID(const dynArray &array, quint32 id, quint64 *index);
int memGetItemBySortedID(const dynArray &array, quint32 id, const void **item);
int memGetItemByUnsortedID(const dynArray &array, quint32 id, const void **item);

int memCopyDynArray(const dynArray &source, dynArray &target);
bool memSameData(const dynArray &array, quint64 length, const void *bytes);
void memQuickSort(dynArray &array, const std::function<int(const void *, const void *)> &compare);
int memWalkDynArray(
    const dynArray &array, const std::function<bool(quint64 index, const void *item)> &visitor);

// Calls the visitor with every ID whose item was added, removed or changed, in ascending order, while it
// returns true. Both arrays are sorted by ID. What they share costs nothing.
void memWalkDifferences(
    const dynArray &before, const dynArray &after, const std::function<bool(quint32 id)> &visitor);

// Items of one type: array.itemSize is sizeof(T). Null when there is no such item.
template <typename T>
int memNewDynArrayOf(dynArray &array, quint64 capacity = 0)
{
    static_assert(std::is_trivially_copyable_v<T>, "items are copied as bytes");
    return memNewDynArray(array, sizeof(T), capacity);
}
template <typename T>
const T *memItem(const dynArray &array, quint64 index)
{
    static_assert(std::is_trivially_copyable_v<T>, "items are copied as bytes");
    const void *item = nullptr;
    return memGetItemSize(array) == sizeof(T) && memGetItemPtr(array, index, &item) == 0
        ? static_cast<const T *>(item)
        : nullptr;
}

// `file` is a descriptor of the file engine.
int memGetFileContentsMMIO(int file, quint64 offset, quint64 count, quint32 itemSize, dynArray &array);
Result memAppendFileContentsMMIO(int file, const dynArray &array);
Result memWriteToFileContentsMMIO(int file, const dynArray &array, quint64 offset);
