#pragma once

#include "core/stores/flexstore.h"

// A handful of values under 16-bit tags, carried as one field of a flexible store. Each item is a
// u32 in host order (tag in the high half, length in the low half) and its data.
struct miniFlexDynArray {
    QByteArray bytes;
};

int memNewMiniFDA(miniFlexDynArray &buffer);
int memFreeMiniFDA(miniFlexDynArray &buffer);
// A text is cut at a character to the 65,535 bytes an item holds (PMRStringStoreInMiniFDA); other data
// above that is refused with Result::BadParameter.
int memAppendMiniFDAData(miniFlexDynArray &buffer, quint16 tag, quint64 length, const void *data);
int memGetMiniFDAInfo(const miniFlexDynArray &buffer, quint16 tag, quint32 *length, const char **data);
int memDeleteOneMiniFDAItem(miniFlexDynArray &buffer, quint16 tag);
int memNewMiniFDAFromFlexDynArrayItem(
    miniFlexDynArray &buffer, const flexDynArray &store, quint32 id, quint32 field);
int memWriteMiniFDAToFlexDynArrayItem(
    const miniFlexDynArray &buffer, flexDynArray &store, quint32 id, quint32 field);

// Offset of the pattern minus one, or -1: also for a match at the very beginning (callers add 1).
qint64 memFindDataOffset(QByteArrayView data, QByteArrayView pattern);
