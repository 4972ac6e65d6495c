#pragma once

#include "core/dynarray.h"

// Variable-length values of many records: each is found by the ID of its record and a field type.
// Records lie in ascending order of their IDs. A value like dynArray: copies are cheap snapshots.
class flexDynArray;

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
int memChangeFlexData(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data);
int memAddFlexDataAtEnd(flexDynArray &store, quint32 id, quint32 field, quint64 length, const void *data);
int memDeleteOneFlexDynArrayItem(flexDynArray &store, quint32 id, quint32 field);
int memDeleteAllFlexData(flexDynArray &store, quint32 id);
int memExtractFlexItemsForSpecificID(const flexDynArray &store, quint32 id, flexDynArray &target);
int memReplaceFlexItemsForSpecificID(const flexDynArray &source, flexDynArray &target, quint32 id);
int memAdjustIDinFlexDynArray(flexDynArray &store, quint32 id);
int memAppendFlexDynArray(flexDynArray &source, flexDynArray &target); // empties the source
int memWalkFlexDynArray(const flexDynArray &store,
    const std::function<bool(quint32 id, quint32 field, quint64 length, const char *data)> &visitor);

int memVerifyFlexDynArray(const flexDynArray &store, quint32 *id, bool strict);

// The records as one chain of bytes: u32 ID, u32 length, u32 field type, data. Read back they are
// checked and refused with Result::BadPosition when a record runs past the end.
QByteArray memFlexChain(const flexDynArray &store, bool bigEndian = false);
int memNewFlexFromChain(flexDynArray &store, QByteArrayView chain, bool bigEndian = false);

int memGetFileContentsFlexMMIO(
    int file, quint64 offset, quint64 length, flexDynArray &store, bool bigEndian = false);
int memAppendFlexArrayToFileMMIO(int file, const flexDynArray &store, bool bigEndian = false);
int memWriteFlexArrayToFileMMIO(int file, const flexDynArray &store, quint64 offset, bool bigEndian = false);
