#pragma once

#include <QVariant>
#include <limits>

// The two forms of property lists; each answers an invalid value for damaged bytes. Lists come from
// anywhere, and one that is nested without end must not exhaust the stack of whoever walks it.
inline constexpr int maxPropertyListDepth = 200;
// References to other values, as archives have them: a dictionary with this one key.
inline constexpr char propertyListUid[] = "CF$UID";

inline constexpr char binaryPropertyListMagic[] = "bplist0";

// With a limit, a list of more values is none either: each takes far more memory than its byte in the list.
QVariant readBinaryPropertyList(QByteArrayView bytes, qint64 mostValues = std::numeric_limits<qint64>::max());
QVariant readXmlPropertyList(QByteArrayView bytes);
