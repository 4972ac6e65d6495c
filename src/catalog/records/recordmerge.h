#pragma once

#include <QByteArray>

// Merge packed records of an item value by value: everything that changed from `base` to `mine` is applied to
// `theirs`. In lists such as keywords, each entry is merged on its own.
QByteArray mergeIptcRecords(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
QByteArray mergeExifRecords(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
QByteArray mergeItemDetails(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
// Merges UTF-8 texts line by line.
QByteArray mergeTextLines(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
