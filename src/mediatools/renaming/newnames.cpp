/*
 * Makes new names for a list of items in two stages. The constructor fixes the number of each item
 * once, in list order. Then made() fills in a template in parallel stretches, and can be called
 * again whenever the template changes. Values read for one template stay in m_values, so later
 * calls reuse them.
 */
#include "mediatools/renaming/newnames.h"

#include "catalog/items/fileplaces.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "core/base/parallel.h"
#include "mediatools/renaming/filenumbers.h"

#include <QSet>

NewNames::NewNames(const ItemList &items)
    : m_items(items)
    , m_values(size_t(items.size()))
{
    const ManyItemReads reads;
    FileNumbers numbers;
    FilePlaces places;
    for (const ItemRef &item : items) {
        m_numbers.push_back(
            item->isFolder() ? numbers.ofFolder() : numbers.ofFile(places.folderOf(*item), item->fileName()));
    }
}

QStringList NewNames::made(
    const QString &text, const QString &startNumber, const std::function<bool()> &isWanted)
{
    const NameTemplate nameTemplate(text);
    std::vector<QString> names(m_values.size());
    runInStretches(names.size(), [&](size_t, size_t begin, size_t end) {
        const ManyItemReads reads;
        // Each index has its own name and its own remembered values, so the stretches need no
        // lock. Names that are skipped after a stop stay empty.
        for (size_t i = begin; i < end && isWanted(); ++i) {
            const VextalItem &item = *m_items[qsizetype(i)];
            names[i] = nameTemplate.newItemName(
                item, m_numbers[i], startNumber, [&item, &known = m_values[i]](const NameVariable &variable) {
                    auto value = known.constFind(&variable);
                    if (value == known.constEnd())
                        value = known.insert(&variable, variable.value(item));
                    return *value;
                });
        }
    });
    return {names.begin(), names.end()};
}

bool NewNames::willCreateDuplicates(
    const QString &nameTemplate, const QString &startNumber, const std::function<bool()> &isWanted)
{
    const QStringList names = made(nameTemplate, startNumber, isWanted);
    // Asks isWanted again, because skipped names are empty and would count as duplicates of each
    // other.
    return isWanted() && QSet<QString>(names.begin(), names.end()).size() < names.size();
}
