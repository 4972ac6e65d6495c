#pragma once

#include "core/base/results.h"
#include "core/stores/sharedblocks.h"

#include <functional>
#include <type_traits>

// A growable array of items that all have the same size. Most arrays are sorted by a 32-bit ID in the first
// four bytes of each item. Copying is cheap, because a copy shares its memory until either array changes. So
// another thread can read a copy while you change the original. Pointers to items are read-only and valid
// until the array changes. To change an item, store a new one with memSetItem().
class dynArray {
public:
    // Used only by the functions below.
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

// If the ID is missing, returns Result::NotFound and sets `index` to the last item with a lower ID, or to 0.
int memGetItemIndexFromID(const dynArray &array, quint32 id, quint64 *index);
int memGetItemBySortedID(const dynArray &array, quint32 id, const void **item);
int memSetItemWithSameID(dynArray &array, const void *item);
int memDeleteItemWithID(dynArray &array, quint32 id);
int memGetItemByUnsortedID(const dynArray &array, quint32 id, const void **item);

int memCopyDynArray(const dynArray &source, dynArray &target);
bool memSameData(const dynArray &array, quint64 length, const void *bytes);
void memQuickSort(dynArray &array, const std::function<int(const void *, const void *)> &compare);
int memWalkDynArray(
    const dynArray &array, const std::function<bool(quint64 index, const void *item)> &visitor);

// Calls the visitor for every ID whose item was added, removed or changed, in ascending order, until it
// returns false. Both arrays must be sorted by ID. Memory that the arrays share is skipped, so comparing a
// copy is fast.
void memWalkDifferences(
    const dynArray &before, const dynArray &after, const std::function<bool(quint32 id)> &visitor);

// For items of type T, where array.itemSize is sizeof(T). Null if there is no such item.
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

// `file` is a file descriptor from core/files/fileengine.h.
int memGetFileContentsMMIO(int file, quint64 offset, quint64 count, quint32 itemSize, dynArray &array);
Result memAppendFileContentsMMIO(int file, const dynArray &array);
Result memWriteToFileContentsMMIO(int file, const dynArray &array, quint64 offset);
