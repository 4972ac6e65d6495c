/*
 * Declares the conversions between QString and stored fields, in UTF-8 or MacRoman. Readers report
 * a missing field through the string itself, writers return a result code.
 */
#pragma once

#include "core/stores/flexstore.h"
#include "core/stores/miniflexstore.h"

#include <QString>

// Texts in the fields of a store. A null string means that the field doesn't exist.
QString UTF8FlexDynItem(const flexDynArray &store, quint32 id, quint32 field);
QString MacRomanFlexDynItem(const flexDynArray &store, quint32 id, quint32 field);
QString PMRStringFromFlexItem(const flexDynArray &store, quint32 id, quint32 field, bool utf8);
// The maximum is in stored bytes, not in characters.
QString PMRStringFromFlexItemMaxLength(
    const flexDynArray &store, quint32 id, quint32 field, bool utf8, quint64 maximum);
QString PMRStringFromMiniFDA(const miniFlexDynArray &buffer, quint16 tag);

int dbSetFlexDynItemUTF8FromCFString(flexDynArray &store, quint32 id, quint32 field, const QString &s);
int FlexDynItemUTF8FromCFString(flexDynArray &store, quint32 id, quint32 field, const QString &s);
// Without utf8, fails with BadParameter if MacRoman lacks a character, and leaves the field alone.
int PMRStringStoreInFlexItem(const QString &s, flexDynArray &store, quint32 id, quint32 field, bool utf8);
int PMRStringStoreInMiniFDA(const QString &s, miniFlexDynArray &buffer, quint16 tag);
