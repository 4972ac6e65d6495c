#pragma once

#include <QDebug>
#include <QVariant>
#include <ostream>

// Makes failed expectations print values instead of bytes.
inline void PrintTo(const QVariant &value, std::ostream *out)
{
    *out << QDebug::toString(value).toStdString();
}
