#pragma once

#include <QVariant>
#include <limits>

// Readers for the two forms of property lists. They return an invalid value for damaged data. A list from a
// stranger could be nested so deeply that code walking it would overflow the stack, so the depth is limited.
inline constexpr int maxPropertyListDepth = 200;
// The only key of a dictionary that stands for a reference to another value. Archives use these.
inline constexpr char propertyListUid[] = "CF$UID";

inline constexpr char binaryPropertyListMagic[] = "bplist0";

// Lists with more than `mostValues` values are invalid, too: a value takes far more memory than its byte in
// the file.
QVariant readBinaryPropertyList(QByteArrayView bytes, qint64 mostValues = std::numeric_limits<qint64>::max());
QVariant readXmlPropertyList(QByteArrayView bytes);
