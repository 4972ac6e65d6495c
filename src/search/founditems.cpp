/*
 * Puts hits into the shared list, answers questions about them and keeps the list in step with the
 * database. While a search runs, a timer on the main thread compares the number of hits and posts
 * news of them. The engine listens for deleted, renamed and updated items: it removes single hits
 * at once, but looks for hits that vanished along with a folder or catalogue in a later pass. The
 * functions at the end are the way in for the rest of the program.
 */
#include "search/founditems.h"

#include "catalog/cataloglist.h"
#include "catalog/snapshot.h"
#include "core/notificationnames.h"
#include "core/notifications.h"
#include "core/results.h"
#include "core/runloop.h"
#include "search/founditem.h"
#include "search/foundlist.h"
#include "search/rowmatcher.h"

#include <QElapsedTimer>

namespace {
// Tells of new hits while a search runs. Lives on the main thread.
class NewHitsTimer : public QObject {
public:
    NewHitsTimer()
    {
        constexpr double secondsUntilFirst = 0.04;
        RunLoop::every(
            secondsUntilFirst, this, [this] { look(); }, RunLoop::During::Always);
    }

private:
    void look()
    {
        constexpr qint64 msBetween = 1000;
        const quint64 count = dbFoundItemsGetAmount();
        // The timer looks every 40 ms, but tells at most once a second. A hit after 10 ms is told
        // at 40 ms; one that follows at 60 ms has to wait until about 1040 ms. Before the first
        // post m_lastTold isn't valid, so nothing delays that one.
        if (count == m_seen || (m_lastTold.isValid() && m_lastTold.elapsed() < msBetween))
            return;
        m_seen = count;
        m_lastTold.start();
        Notifications::center().post(Notify::NewFounds);
    }

    quint64 m_seen = 0;
    QElapsedTimer m_lastTold;
};
std::unique_ptr<NewHitsTimer> newHitsTimer;

FoundList &list()
{
    return FoundList::singleton();
}

// Keeps the list true to the database. Lives on the main thread.
class VXFoundItemsEngine : public QObject {
public:
    VXFoundItemsEngine();

private:
    void itemDeleted(const pmrToken &item);
    void dropVanishedHits();

    QSet<quint32> m_lostItems; // catalogues
    bool m_willLookForVanished = false;
};
std::unique_ptr<VXFoundItemsEngine> engine;

void itemRenamed(const pmrToken &item)
{
    // The whole part stops using its stored names, not only the renamed item. An item that isn't
    // in the list has no part, and nothing happens.
    if (const FoundList::PartRef part = list().partOf(list().hitOf(item)))
        part->forgetNames();
}

// Its items may have other IDs now.
void catalogUpdated(const pmrToken &catalog)
{
    if (!list().hasCatalog(catalog.catID))
        return;
    // Hits of other catalogues go too, as the list is emptied as a whole.
    list().clear();
    Notifications::center().post(Notify::ClearedFounds);
}

VXFoundItemsEngine::VXFoundItemsEngine()
{
    const auto observe = [this](const QString &name, auto react) {
        Notifications::center().observe(name, this, [react](const std::any &item) {
            const auto *token = std::any_cast<pmrToken>(&item);
            // A notification without a token arrives as a null token, so the reactions needn't
            // check for it.
            react(token ? *token : pmrToken());
        });
    };
    observe(Notify::ItemDeleted, [this](const pmrToken &item) { itemDeleted(item); });
    observe(Notify::ItemRenamed, itemRenamed);
    observe(Notify::CatalogUpdated, catalogUpdated);
    observe(Notify::DatabaseCleared, [](const pmrToken &) { list().clear(); });
}

void VXFoundItemsEngine::itemDeleted(const pmrToken &item)
{
    // The post below comes back to this method with a FoundItem token. Without this check it would
    // be handled as another deletion.
    if (item.theClass == ItemClass::FoundItem || list().count() == 0)
        return;
    if (const quint32 hit = list().hitOf(item)) {
        // Posted before the removal, so that observers can still look up the hit.
        Notifications::center().post(Notify::ItemDeleted, pmrToken{ItemClass::FoundItem, 0, hit});
        list().remove(hit);
    }
    // Only a deleted item leaves a catalogue whose records must be checked. A deleted catalogue is
    // noticed later because it can't be found any more.
    if (item.theClass == ItemClass::Item)
        m_lostItems.insert(item.catID);
    // The flag is set until the pass has run, so deleting 100 items in a row leads to one pass,
    // not 100.
    if (!std::exchange(m_willLookForVanished, true))
        RunLoop::after(0, this, [this] { dropVanishedHits(); });
}

// Nobody tells of what was inside a deleted folder or catalogue.
void VXFoundItemsEngine::dropVanishedHits()
{
    m_willLookForVanished = false;
    // Takes the set and leaves an empty one, so deletions from now on count for the next pass.
    const QSet<quint32> lostItems = std::exchange(m_lostItems, {});
    bool anyVanished = false;
    for (const FoundList::Entry &entry : list().entries()) {
        const ListedPart &part = *entry.part;
        const CatalogRef catalog = CatalogList::singleton().find(part.catalog());
        ItemData data;
        // A catalogue that still exists is skipped if nothing was deleted in it. It is also
        // skipped if it can't be loaded: its hits stay, as there is no proof that they vanished.
        if (catalog && (!lostItems.contains(part.catalog()) || catalog->load(&data) != Result::Ok))
            continue;
        for (quint32 hit = part.firstID(); hit < part.endID(); ++hit) {
            const quint32 item = part.hit(hit).item;
            // Without the catalogue all its hits go. Otherwise item 0, the catalogue itself,
            // stays, and an item goes when it has no record.
            if (!catalog || (item != 0 && !data.record(item)))
                anyVanished |= list().remove(hit);
        }
    }
    if (anyVanished)
        Notifications::center().post(Notify::BulkChangeDone);
}
}

void initFoundItemsEngine()
{
    engine = std::make_unique<VXFoundItemsEngine>();
    VextalItem::registerKind(
        ItemClass::FoundSet, [](const pmrToken &token, const ItemRef &parent) -> ItemRef {
            return std::make_shared<VextalItemFoundSet>(token, parent);
        });
    VextalItem::registerKind(ItemClass::FoundItem, [](const pmrToken &token, const ItemRef &parent) {
        return VextalItemFoundItem::itemWithFoundItemItemID(token.catItemID, parent);
    });
}

void disposeFoundItemsEngine()
{
    engine.reset();
    newHitsTimer.reset();
    dbFoundItemsDeleteAll();
}

void dbFoundItemsSearchStarted()
{
    // A new timer for each search starts with no hits seen and no time of the last post, so the
    // first hits are told quickly again.
    newHitsTimer = std::make_unique<NewHitsTimer>();
    Notifications::center().post(Notify::SearchStarted);
}

void dbFoundItemsSearchDone()
{
    // Hits since the last tick get no NewFounds of their own; SearchDone is the last word on them.
    newHitsTimer.reset();
    Notifications::center().post(Notify::SearchDone);
}

int dbFoundItemsAdd(FoundPart &&hits)
{
    return list().add(std::move(hits), mostFoundItems) ? int(Result::Ok) : foundItemsAreFull;
}

int fdNewFound(quint32 catalog, quint32 item, float similarity)
{
    // Compares with the last hit only. The same item is added again if another hit came in
    // between.
    if (list().lastRealToken() == dbGetCatItemToken(catalog, item))
        return Result::Ok;
    const CatalogSnapshot snapshot(catalog);
    const ItemRecord *record = snapshot.data().record(item);
    if (!record)
        return Result::NotFound;
    const CatalogContents contents = {snapshot.block(), {}, snapshot.data()};
    FindItem hit(contents);
    // The name and the record are read from where the hit stands, so it must be moved before it is
    // added.
    hit.moveTo(*record);
    FoundPart part;
    part.add(hit, similarity);
    return dbFoundItemsAdd(std::move(part));
}

int fdAddOneCatalog(quint32 catalog)
{
    if (list().lastRealToken() == dbGetCatalogToken(catalog))
        return Result::Ok;
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found)
        return Result::NotFound;
    FoundPart part;
    part.add(found->contents());
    return dbFoundItemsAdd(std::move(part));
}

quint64 dbFoundItemsGetAmount()
{
    return list().count();
}

std::vector<quint32> dbGetAllFoundItems()
{
    std::vector<quint32> hits;
    list().forEachHit(0, [&](const FoundList::PartRef &, quint32 hit) { hits.push_back(hit); });
    return hits;
}

pmrToken dbFoundItemsGetItemRealToken(quint32 hit)
{
    const FoundList::PartRef part = list().partOf(hit);
    // A hit that belongs to no part gives a null token.
    return part ? part->realToken(hit) : pmrToken();
}

int dbFoundItemsRemoveItem(quint32 hit)
{
    return list().remove(hit) ? Result::Ok : Result::NotFound;
}

void dbFoundItemsDeleteAll()
{
    list().clear();
}
