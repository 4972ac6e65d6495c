#pragma once

#include <QByteArray>
#include <QVariant>

// What the Mac's newer archiver writes, as far as it holds dictionaries, arrays, texts, numbers, dates and
// data: a binary property list whose values refer to each other by number. The values are those of
// core/formats/propertylist.h.
QByteArray writeKeyedArchive(const QVariant &root); // empty when a value has no place in one

// Invalid for other bytes, for objects of any other class, and for what would take far more memory than an
// honest archive does.
QVariant readKeyedArchive(QByteArrayView bytes);
