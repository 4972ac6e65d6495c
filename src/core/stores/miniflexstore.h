#pragma once

#include "core/stores/flexstore.h"

// A few small values, each with a 16-bit tag, stored together in one field of a flexDynArray. Each value is a
// u32 in host byte order (tag in the high half, length in the low half), followed by its data.
struct miniFlexDynArray {
    QByteArray bytes;
};

int memNewMiniFDA(miniFlexDynArray &buffer);
int memFreeMiniFDA(miniFlexDynArray &buffer);
// Values can have up to 65,535 bytes. PMRStringStoreInMiniFDA() shortens longer texts at a whole character.
// Other data that is longer is rejected with Result::BadParameter.
int memAppendMiniFDAData(miniFlexDynArray &buffer, quint16 tag, quint64 length, const void *data);
int memGetMiniFDAInfo(const miniFlexDynArray &buffer, quint16 tag, quint32 *length, const char **data);
int memDeleteOneMiniFDAItem(miniFlexDynArray &buffer, quint16 tag);
int memNewMiniFDAFromFlexDynArrayItem(
    miniFlexDynArray &buffer, const flexDynArray &store, quint32 id, quint32 field);
int memWriteMiniFDAToFlexDynArrayItem(
    const miniFlexDynArray &buffer, flexDynArray &store, quint32 id, quint32 field);

// Returns the offset of the pattern minus one, so callers must add 1. -1 means that there is no match, or
// that the data begins with the pattern.
qint64 memFindDataOffset(QByteArrayView data, QByteArrayView pattern);
