#pragma once

#include "catalog/changes/itemchange.h"

#include <QVariant>

// What people typed about an item. If it's something else, such as a serial number, this is empty.
struct TypedChange : ItemChange {
    std::optional<QString> name = {}, excerpt = {};
};

// A way to save what people typed. It must use nothing but the values it gets, because after a crash these
// come from a file. Each kind exists as long as the program runs. Its name and the order of its values must
// never change.
class EditKind {
public:
    using Text = QString (*)(const QVariantList &typed);
    using Read = QString (*)(const VextalItem *item, const QVariantList &typed);
    using Change = TypedChange (*)(const QVariantList &typed);
    using Write = void (*)(const ItemList &items, const QVariantList &typed);
    EditKind(const QString &name, Text text, Read value, Change change, Write write);
    static const EditKind *named(const QString &name); // null if no kind has this name

    const QString name;
    const Text text; // what people can copy if it can't be written; empty for ratings and dates
    // What write() would replace in this item; without an item, what it would write. Empty if it only adds
    // something.
    const Read value;
    const Change change; // what write() changes
    const Write write;
};
