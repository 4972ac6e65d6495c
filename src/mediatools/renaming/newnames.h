#pragma once

#include "catalog/items/itemref.h"
#include "catalog/items/nametemplate.h"

// What items would be called after a template. Only the values that the template holds are read, and each of
// them once, also when people go on typing: some of them are in the files. Any thread, one at a time.
class NewNames {
public:
    explicit NewNames(const ItemList &items);

    // In the order of the items, which the counter follows (FileNumbers). Incomplete when they are not wanted
    // any more.
    QStringList made(
        const QString &nameTemplate, const QString &startNumber,
        const std::function<bool()> &isWanted = [] { return true; });
    // Whether two items would get the same name.
    bool willCreateDuplicates(
        const QString &nameTemplate, const QString &startNumber, const std::function<bool()> &isWanted);

private:
    using Values = QHash<const NameVariable *, QString>;

    const ItemList m_items;
    std::vector<quint32> m_numbers; // of each item
    std::vector<Values> m_values; // of each item
};
