#pragma once

#include "catalog/items/itemref.h"

#include <QDateTime>
#include <optional>

struct NewCreationDate {
    QDateTime date; // invalid for the file's real one
    // Undo leaves a file alone if somebody has changed its date since.
    std::optional<QDateTime> replaces = {};
};

bool takesCreationDate(const VextalItem &item);
// Changes the creation dates of files, one for each item, and tells people about failures. They can undo it.
void setCreationDates(const ItemList &items, const QList<NewCreationDate> &dates);
