#pragma once

#include <QByteArray>
#include <QVariant>

// Property lists, binary or XML: dictionaries are QVariantMap, arrays QVariantList, data QByteArray.
QVariant readPropertyList(QByteArrayView bytes); // invalid when it is none
QByteArray writePropertyList(const QVariant &value, bool binary);
