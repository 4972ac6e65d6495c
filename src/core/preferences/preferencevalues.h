#pragma once

#include <QVariant>
#include <optional>

// Convert a stored value to a number or a boolean. The settings file returns everything as text, so a text is
// converted to the value it was written from.
std::optional<qint64> integerOf(const QVariant &value); // empty if it is neither a number nor text
std::optional<double> doubleOf(const QVariant &value);
bool truthOf(const QVariant &value);
