#pragma once

#include <QByteArray>
#include <QVariant>

// Property lists, binary or XML: dictionaries are QVariantMap, arrays QVariantList, data QByteArray, whole
// numbers qint64. Their dates are moments, which come out and go in as civil time, like every date here.
QVariant readPropertyList(QByteArrayView bytes); // invalid when it is none
QByteArray writePropertyList(const QVariant &value, bool binary); // empty when a value has no place in one
