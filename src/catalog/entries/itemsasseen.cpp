/*
 * Remembers how items looked when they were chosen and later compares them with the current
 * catalogs. There's one snapshot for each catalog, with the IDs to check in it. stillHold() shows
 * at most one message, and a running update comes before a change.
 */
#include "catalog/entries/itemsasseen.h"

#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemreads.h"
#include "catalog/library/catalogdata.h"
#include "core/feedback/alerts.h"

// Goes up to the top, because a renamed or moved folder changes the path of everything in it. The
// parents must be equal at each step, so one ID is enough for both snapshots.
static bool isSameFile(const CatalogSnapshot &before, const CatalogSnapshot &now, quint32 item)
{
    while (item != 0) {
        const ItemReader was(before, item), is(now, item);
        if (was.nameOnDisk() != is.nameOnDisk() || was.parent() != is.parent()
            || was.record().isFolder() != is.record().isFolder())
            return false;
        item = was ? was.parent() : 0;
    }
    return true;
}

ItemsAsSeen::ItemsAsSeen(quint32 catalog, const QList<quint32> &items)
{
    m_catalogs.try_emplace(catalog, catalog).first->second.items = items;
}

void ItemsAsSeen::add(quint32 catalog, quint32 item)
{
    // If the catalog is already there, its first snapshot stays, and the new item is compared with
    // that.
    m_catalogs.try_emplace(catalog, catalog).first->second.items << item;
}

bool ItemsAsSeen::Seen::stillHolds(quint32 catalog) const
{
    const CatalogSnapshot now(catalog);
    const auto isSame = [&](quint32 item) { return isSameFile(snapshot, now, item); };
    // If nothing in the catalog has changed, the items needn't be compared one by one.
    return sameItems(now.data(), snapshot.data()) || std::ranges::all_of(items, isSame);
}

QString ItemsAsSeen::Seen::name() const
{
    // Uses the old snapshot, so people see the name that the catalog had when they chose the
    // items.
    return snapshot.text(snapshot.fields().value(CatalogField::Name));
}

QString ItemsAsSeen::changedCatalog() const
{
    const auto changed = std::ranges::find_if(
        m_catalogs, [](const auto &catalog) { return !catalog.second.stillHolds(catalog.first); });
    return changed == m_catalogs.end() ? QString() : changed->second.name();
}

bool ItemsAsSeen::stillHold(ItemUse use) const
{
    const auto updated = std::ranges::find_if(
        m_catalogs, [](const auto &catalog) { return dbIsCatalogLockedForUpdate(catalog.first); });
    if (use == ItemUse::Changes && updated != m_catalogs.end()) {
        tellCatalogIsBeingUpdated(updated->second.name());
        return false;
    }
    const QString changed = changedCatalog();
    if (!changed.isNull())
        tellCatalogHasChanged(changed);
    return changed.isNull();
}

void tellCatalogIsBeingUpdated(const QString &name)
{
    displayMessageAndInformation(Text::CatalogIsBeingUpdated(name), Text::TryAgainAfterUpdate());
}

void tellCatalogHasChanged(const QString &name)
{
    displayMessageAndInformation(Text::CatalogChangedMeanwhile(name), Text::ChooseItemsAgain());
}
