#pragma once

#include "core/base/results.h"

#include <QVariant>
#include <optional>

class VextalItem;

// Changes one value of an item by the name that scripts use: "rating", "IPTCCaption", "EXIFCrDate" ... Like
// changeItem(), this also writes to the file. Lists have one entry per line, or commas. Returns nothing if
// there is no such name.
std::optional<Result> setItemValue(VextalItem &item, const QString &name, const QVariant &value);

// Converts a value to text, with one line per entry of a list. Returns nothing if that's impossible, because
// an empty text would remove the item's value.
std::optional<QString> textOfValue(const QVariant &value);
