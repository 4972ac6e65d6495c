#pragma once

#include "catalog/items/itemref.h"
#include "catalog/items/nametemplate.h"

// Previews the names that a template gives to items. Reads only the values that the template uses, and
// remembers them while people type, because some must be read from the files. Can be used on any thread, but
// only on one at a time.
class NewNames {
public:
    explicit NewNames(const ItemList &items);

    // Returns the names in the order of the items, which also determines their numbers (see FileNumbers).
    // Incomplete if `isWanted` returned false.
    QStringList made(
        const QString &nameTemplate, const QString &startNumber,
        const std::function<bool()> &isWanted = [] { return true; });
    // True if two items would get the same name.
    bool willCreateDuplicates(
        const QString &nameTemplate, const QString &startNumber, const std::function<bool()> &isWanted);

private:
    using Values = QHash<const NameVariable *, QString>;

    const ItemList m_items;
    std::vector<quint32> m_numbers; // for each item
    std::vector<Values> m_values; // for each item
};
