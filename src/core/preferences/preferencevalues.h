#pragma once

#include <QVariant>
#include <optional>

// What a stored value means as a number or a switch. The settings file gives everything back as text, so
// a text means the same as the value it was written from.
std::optional<qint64> integerOf(const QVariant &value); // empty: neither number nor text
std::optional<double> doubleOf(const QVariant &value);
bool truthOf(const QVariant &value);
