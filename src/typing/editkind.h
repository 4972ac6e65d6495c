#pragma once

#include "catalog/items/itemref.h"

#include <QVariant>

// A way to save what people typed. It must use nothing but the values it gets, because after a crash these
// come from a file. Each kind exists as long as the program runs. Its name and the order of its values must
// never change.
class EditKind {
public:
    using Text = QString (*)(const QVariantList &typed);
    using Read = QString (*)(const VextalItem *item, const QVariantList &typed);
    using Write = void (*)(const ItemList &items, const QVariantList &typed);
    EditKind(const QString &name, Text text, Read value, Write write);
    static const EditKind *named(const QString &name); // null if no kind has this name

    const QString name;
    const Text text; // what people can copy if it can't be written; empty for ratings and dates
    // What write() would replace in this item; without an item, what it would write. Empty if it only adds
    // something.
    const Read value;
    const Write write;
};
