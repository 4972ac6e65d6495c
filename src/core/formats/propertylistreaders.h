#pragma once

#include <QVariant>

// The two forms of property lists; each answers an invalid value for damaged bytes. Lists come from
// anywhere, and one that is nested without end must not exhaust the stack of whoever walks it.
inline constexpr int maxPropertyListDepth = 200;
inline constexpr char binaryPropertyListMagic[] = "bplist0";

QVariant readBinaryPropertyList(QByteArrayView bytes);
QVariant readXmlPropertyList(QByteArrayView bytes);
