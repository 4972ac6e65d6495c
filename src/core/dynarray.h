#pragma once

#include <QByteArray>
#include <QtGlobal>
#include <functional>

// A growable array of fixed-size items, most of them kept in ascending order of the 32-bit ID that
// their first four bytes hold. A value: a copy shares memory with its source until one of them
// changes, so it is a snapshot that another thread can read. Item pointers are for reading only and
// hold until the array changes; to change an item, store it anew with memSetItem().
class dynArray;

int memInitMemoryEngine();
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

int memGetItemIndexFromID(const dynArray &array, quint32 id, quint64 *index);
int memGetItemBySortedID(const dynArray &array, quint32 id, const void **item);
int memGetItemByUnsortedID(const dynArray &array, quint32 id, const void **item);

int memCopyDynArray(const dynArray &source, dynArray &target);
bool memSameData(const dynArray &array, quint64 length, const void *bytes);
void memQuickSort(dynArray &array, const std::function<int(const void *, const void *)> &compare);
int memWalkDynArray(
    const dynArray &array, const std::function<bool(quint64 index, const void *item)> &visitor);

// `file` is a descriptor of the file engine.
int memGetFileContentsMMIO(int file, quint64 offset, quint64 count, quint32 itemSize, dynArray &array);
int memAppendFileContentsMMIO(int file, const dynArray &array);
int memWriteToFileContentsMMIO(int file, const dynArray &array, quint64 offset);
