#pragma once

#include <QDebug>
#include <QVariant>
#include <ostream>

// So that a failed expectation shows values, not bytes.
inline void PrintTo(const QVariant &value, std::ostream *out)
{
    *out << QDebug::toString(value).toStdString();
}
