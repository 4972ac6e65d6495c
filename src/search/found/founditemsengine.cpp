/*
 * Removes search results, or clears the list, when the database changes under them. Updated
 * catalogs are checked at once, while deletions and other changes are gathered into one pass in a
 * later turn of the event loop. While a search runs, that pass is put off and updated catalogs are
 * noted for a second check, because workers may still add results from older copies. searchDone()
 * catches up on both.
 */
#include "search/found/founditemsengine.h"

#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "search/found/foundlist.h"

namespace {
void clearList()
{
    FoundList::singleton().clear();
    Notifications::center().post(Notify::ClearedFounds);
}

void itemRenamed(const pmrToken &item)
{
    // For an item that isn't listed, hitOf() gives 0 and partOf() then gives null.
    if (const FoundList::PartRef part = FoundList::singleton().partOf(FoundList::singleton().hitOf(item)))
        part->forgetNames();
}

bool haveSameIDs(const ListedPart &part, const Catalog &catalog)
{
    return UpdateMark::ofIDs(catalog.contents()) == part.ofIDs();
}

// Whether every result from this catalog is still there, and has the same ID.
bool haveAllStayed(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    ItemData items;
    if (!catalog || catalog->load(&items) != Result::Ok)
        return false;
    bool haveStayed = true;
    for (const FoundList::Entry &entry : FoundList::singleton().entries()) {
        if (entry.part->catalog() != id)
            continue;
        haveStayed = haveStayed && haveSameIDs(*entry.part, *catalog);
        entry.forEachHit(0, [&](const FoundList::PartRef &part, quint32 hit) {
            // Item 0 means that the result is the catalog itself.
            const quint32 item = part->hit(hit).item;
            haveStayed = haveStayed && (item == 0 || items.record(item));
        });
    }
    return haveStayed;
}

void forgetNames(quint32 catalog)
{
    for (const FoundList::Entry &entry : FoundList::singleton().entries()) {
        if (entry.part->catalog() == catalog)
            entry.part->forgetNames();
    }
}

// Returns whether there were any. If `catalog` is null, it was deleted.
bool dropVanished(const ListedPart &part, const CatalogRef &catalog)
{
    ItemData items;
    // The first result decides for the whole part. Item 0 stands for the catalog itself, which has
    // not vanished if `catalog` isn't null.
    const bool isOfItems = part.hit(part.firstID()).item != 0;
    if (catalog && !isOfItems)
        return false;
    const bool idsHold = catalog && haveSameIDs(part, *catalog);
    // If the items can't be read, the results stay, since nothing shows that they are gone.
    if (idsHold && catalog->load(&items) != Result::Ok)
        return false;
    bool any = false;
    for (quint32 hit = part.firstID(); hit < part.endID(); ++hit) {
        // If the IDs don't hold, each result goes, because its ID may now belong to a different
        // item. remove() returns false for results that were removed earlier, so they don't count
        // as a change.
        if (!idsHold || !items.record(part.hit(hit).item))
            any |= FoundList::singleton().remove(hit);
    }
    return any;
}
}

VXFoundItemsEngine::VXFoundItemsEngine()
{
    Notifications &center = Notifications::center();
    center.observe(Notify::ItemDeleted, this, [this](const pmrToken &item) { itemDeleted(item); });
    center.observe(Notify::ItemRenamed, this, itemRenamed);
    center.observe(Notify::CatalogDataChanged, this, [this](const pmrToken &item) { catalogChanged(item); });
    center.observe(
        Notify::CatalogUpdated, this, [this](const pmrToken &catalog) { catalogUpdated(catalog.catID); });
    center.observe(Notify::DatabaseCleared, this, [] { FoundList::singleton().clear(); });
}

void VXFoundItemsEngine::searchStarted()
{
    m_isSearching = true;
}

void VXFoundItemsEngine::searchDone()
{
    // This must be false before the loop below, or catalogUpdated() would note the catalogs again
    // and could mark the search as spoilt.
    m_isSearching = false;
    if (std::exchange(m_searchIsSpoilt, false))
        clearList();
    for (const quint32 catalog : std::exchange(m_updatedDuringSearch, {}))
        catalogUpdated(catalog);
    lookForVanishedHitsSoon();
}

void VXFoundItemsEngine::hitsAreBack()
{
    m_hasHitsBack = true;
    lookForVanishedHitsSoon();
}

void VXFoundItemsEngine::itemDeleted(const pmrToken &item)
{
    if (item.theClass == ItemClass::FoundItem)
        return;
    if (const quint32 hit = FoundList::singleton().hitOf(item)) {
        Notifications::center().post(Notify::ItemDeleted, pmrToken{ItemClass::FoundItem, 0, hit});
        FoundList::singleton().remove(hit);
    }
    if (item.theClass == ItemClass::Item)
        m_changed.insert(item.catID);
    lookForVanishedHitsSoon();
}

// Another computer may have changed anything in the catalog.
void VXFoundItemsEngine::catalogChanged(const pmrToken &catalog)
{
    const bool isUpdated = CatalogStorage::hasUntoldUpdate(catalog.catID); // catalogUpdated() follows
    if (catalog.theClass != ItemClass::Catalog || isUpdated)
        return;
    forgetNames(catalog.catID);
    m_changed.insert(catalog.catID);
    lookForVanishedHitsSoon();
}

void VXFoundItemsEngine::catalogUpdated(quint32 catalog)
{
    // Noted even if the catalog has no results yet: a worker with an older copy may add some
    // later.
    if (m_isSearching)
        m_updatedDuringSearch.insert(catalog);
    if (!FoundList::singleton().hasCatalog(catalog))
        return;
    if (haveAllStayed(catalog)) {
        forgetNames(catalog);
        return hitsAreBack(); // so that windows show new names and values
    }
    // A running search can still add results, so searchDone() clears the list once more.
    m_searchIsSpoilt = m_isSearching;
    clearList();
}

void VXFoundItemsEngine::lookForVanishedHitsSoon()
{
    // Deleting 500 items in one turn calls this 500 times but leads to one pass.
    if (!std::exchange(m_willLook, true))
        RunLoop::after(0, this, [this] { dropVanishedHits(); });
}

// Nobody reports the contents of a deleted folder or catalog, so this checks all results.
void VXFoundItemsEngine::dropVanishedHits()
{
    m_willLook = false;
    // m_changed stays filled during a search, and searchDone() asks for this pass again.
    if (m_isSearching)
        return;
    const QSet<quint32> changed = std::exchange(m_changed, {});
    bool any = std::exchange(m_hasHitsBack, false);
    for (const FoundList::Entry &entry : FoundList::singleton().entries()) {
        const CatalogRef catalog = CatalogList::singleton().find(entry.part->catalog());
        // A catalog that exists is checked only if it was marked. If it is gone, its results are
        // dropped, but live results stay, as they don't depend on a catalog.
        if (catalog ? changed.contains(catalog->id()) : !entry.part->isLive())
            any |= dropVanished(*entry.part, catalog);
    }
    if (any)
        Notifications::center().post(Notify::BulkChangeDone);
}
