#pragma once

#include <QByteArray>

// Merges the packed records of an item, which hold many values each: what was changed from `base` to `mine`
// is put on top of `theirs`. In lists such as keywords each entry is a value.
QByteArray mergeIptcRecords(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
QByteArray mergeExifRecords(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
QByteArray mergeItemDetails(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
QByteArray mergeTextLines(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs); // UTF-8
