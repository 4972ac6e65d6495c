#pragma once

#include <QString>
#include <QVariant>
#include <initializer_list>

// Fills a text whose placeholders are those of the text table: %@ for a text, %i %li %u %lu %qu %qi
// %f %.1f %02i %x %c for numbers, %% for a percent sign. The arguments know their own types, so a
// wrong placeholder shows an odd number, never foreign memory. All values go in by one call: what a
// value contains is never expanded again. A placeholder without an argument stays as it stands.
QString formatText(const QString &format, std::initializer_list<QVariant> arguments);
