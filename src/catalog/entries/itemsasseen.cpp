#include "catalog/entries/itemsasseen.h"

#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemreads.h"
#include "catalog/library/catalogdata.h"
#include "core/feedback/alerts.h"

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
    m_catalogs.try_emplace(catalog, catalog).first->second.items << item;
}

bool ItemsAsSeen::Seen::stillHolds(quint32 catalog) const
{
    const CatalogSnapshot now(catalog);
    const auto isSame = [&](quint32 item) { return isSameFile(snapshot, now, item); };
    return sameItems(now.data(), snapshot.data()) || std::ranges::all_of(items, isSame);
}

bool ItemsAsSeen::stillHold() const
{
    for (const auto &[catalog, seen] : m_catalogs) {
        const bool isBeingUpdated = dbIsCatalogLockedForUpdate(catalog);
        if (!isBeingUpdated && seen.stillHolds(catalog))
            continue;
        const QString name = seen.snapshot.text(seen.snapshot.fields().value(CatalogField::Name));
        if (isBeingUpdated)
            tellCatalogIsBeingUpdated(name);
        else
            tellCatalogHasChanged(name);
        return false;
    }
    return true;
}

void tellCatalogIsBeingUpdated(const QString &name)
{
    displayMessageAndInformation(Text::CatalogIsBeingUpdated(name), Text::TryAgainAfterUpdate());
}

void tellCatalogHasChanged(const QString &name)
{
    displayMessageAndInformation(Text::CatalogChangedMeanwhile(name), Text::ChooseItemsAgain());
}
