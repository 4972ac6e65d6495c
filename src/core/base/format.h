#pragma once

#include <QString>
#include <QVariant>
#include <initializer_list>

// Fills in a text with the placeholders of the text table: %@ for text, %i %li %u %lu %qu %qi %f %.1f %02i %x
// %c for numbers, %% for a percent sign. The arguments know their own types, so a wrong placeholder can show
// an odd number but never reads foreign memory. Pass all values in one call: placeholders inside a value are
// not expanded. A placeholder without an argument is left in the text.
QString formatText(const QString &format, std::initializer_list<QVariant> arguments);
