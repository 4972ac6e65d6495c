#pragma once

#include <QByteArray>
#include <QVariant>

// Property lists, binary or XML. Dictionaries are QVariantMap, arrays QVariantList, data QByteArray, and
// whole numbers qint64. Their dates are converted from and to civil time, like all our dates.
QVariant readPropertyList(QByteArrayView bytes); // invalid if it isn't a property list
QByteArray writePropertyList(const QVariant &value, bool binary); // empty for unsuitable values
