#pragma once

#include <QByteArray>
#include <QVariant>

// The format of the Mac's newer archiver (NSKeyedArchiver), for dictionaries, arrays, texts, numbers, dates
// and data. It is a binary property list whose values refer to each other by number. Values have the types
// described in core/formats/propertylist.h.
QByteArray writeKeyedArchive(const QVariant &root); // empty if the format can't store one of the values

// Invalid for other data, for objects of any other class, and for an archive that would take far more memory
// than a normal one.
QVariant readKeyedArchive(QByteArrayView bytes);
