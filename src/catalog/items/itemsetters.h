#pragma once

#include "core/base/results.h"

#include <QVariant>
#include <optional>

class VextalItem;

// Sets one value of an item by the name that scripts know it by: "rating", "IPTCCaption", "EXIFCrDate" ... It
// goes into the file too, as with changeItem(). Lists have an entry a line, or commas. Empty: there is no
// such name.
std::optional<Result> setItemValue(VextalItem &item, const QString &name, const QVariant &value);

// Of a list, an entry a line. Nothing for what is no text: an empty one would remove what the item has.
std::optional<QString> textOfValue(const QVariant &value);
