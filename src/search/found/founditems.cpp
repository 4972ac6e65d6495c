/*
 * Feeds the global result list and tells windows about it. Single additions build a FoundPart,
 * which dbFoundItemsAdd() passes on to the list together with the size limit. The start and end of
 * a search pass through here, so that the timer for new results, the engine and the notifications
 * change state in a fixed order. Deleted items can return to the list through the function that
 * fdPlacesOf() makes.
 */
#include "search/found/founditems.h"

#include "catalog/changes/remembereditems.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "metadata/ondisk/diskfile.h"
#include "search/found/founditem.h"
#include "search/found/founditemsengine.h"
#include "search/found/foundlist.h"
#include "search/matchers/rowmatcher.h"

#include <QElapsedTimer>
#include <map>

namespace {
// Reports new results while a search is running. Lives on the main thread.
class NewHitsTimer : public QObject {
public:
    NewHitsTimer()
    {
        constexpr double secondsBetweenLooks = 0.01;
        RunLoop::every(
            secondsBetweenLooks, this, [this] { look(); }, RunLoop::During::Always);
    }

private:
    void look()
    {
        constexpr qint64 msBetween = 1000;
        const quint64 count = dbFoundItemsGetAmount();
        // The first results are told at the next look, as the clock isn't running yet. After that,
        // there is at most one post a second: if one went out at 0.2 s, results from 0.3 s wait
        // until about 1.2 s.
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

std::unique_ptr<VXFoundItemsEngine> engine;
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
    newHitsTimer = std::make_unique<NewHitsTimer>();
    if (engine)
        engine->searchStarted();
    Notifications::center().post(Notify::SearchStarted);
}

void dbFoundItemsSearchDone()
{
    // The timer ends first, so it can't post NewFounds after SearchDone. The engine comes before
    // the message because it may clear the list, and receivers should see what is left.
    newHitsTimer.reset();
    if (engine)
        engine->searchDone();
    Notifications::center().post(Notify::SearchDone);
}

int dbFoundItemsAdd(FoundPart &&hits)
{
    return list().add(std::move(hits), mostFoundItems) ? int(Result::Ok) : Result::FoundItemsFull;
}

// Adds items of one catalog, with their similarities. Returns Result::NotFound if none of them exists.
static int addItems(quint32 catalog, const std::map<quint32, float> &items)
{
    const CatalogSnapshot snapshot(catalog);
    const CatalogContents contents = {snapshot.block(), snapshot.fields(), snapshot.data()};
    FindItem hit(contents);
    FoundPart part;
    for (const auto &[item, similarity] : items) {
        // Items that no longer exist are skipped. The others go in by rising item ID, the order of
        // the map.
        if (const ItemRecord *record = snapshot.data().record(item)) {
            hit.moveTo(*record);
            part.add(hit, similarity);
        }
    }
    return part.hits.empty() ? int(Result::NotFound) : dbFoundItemsAdd(std::move(part));
}

int fdNewFound(quint32 catalog, quint32 item, float similarity)
{
    // This compares with the last result only, so an item further up the list is added again. If
    // the last result was removed, the token is empty and doesn't match.
    if (list().lastRealToken() == dbGetCatItemToken(catalog, item))
        return Result::Ok;
    return addItems(catalog, {{item, similarity}});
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

int fdAddFinderItem(const QString &path)
{
    FoundPart part;
    part.add(DiskFile::at(path));
    return dbFoundItemsAdd(std::move(part));
}

bool dbFoundItemsLacksSome()
{
    return list().lacksSome();
}

quint64 dbFoundItemsGetAmount()
{
    return list().count();
}

std::vector<quint32> dbGetAllFoundItems()
{
    std::vector<quint32> hits;
    for (const FoundList::Entry &entry : list().entries())
        entry.forEachHit(0, [&](const FoundList::PartRef &, quint32 hit) { hits.push_back(hit); });
    return hits;
}

pmrToken dbFoundItemsGetItemRealToken(quint32 hit)
{
    const FoundList::PartRef part = list().partOf(hit);
    return part ? part->realToken(hit) : pmrToken();
}

std::function<void()> fdPlacesOf(quint32 catalog, const std::vector<quint32> &items)
{
    ItemList found;
    std::vector<float> similarities;
    quint32 lastHit = 0;
    // One check of the catalog spares a walk through the list for each item if there are no
    // results from it.
    for (const quint32 item : list().hasCatalog(catalog) ? items : std::vector<quint32>()) {
        const quint32 hit = list().hitOf(dbGetCatItemToken(catalog, item));
        if (const FoundList::PartRef part = list().partOf(hit)) {
            found << VextalItem::itemWithCatItem(catalog, item);
            similarities.push_back(part->hit(hit).similarity);
            lastHit = hit;
        }
    }
    return [catalog, lastHit, similarities, remembered = RememberedItems(found)] {
        // IDs aren't reused after clear(), so an ID from an earlier list is unknown here. The same
        // holds for 0, which is left if none of the items was listed.
        if (!list().hasHad(lastHit))
            return;
        std::map<quint32, float> back;
        const ItemList items = remembered.find();
        for (qsizetype i = 0; i < items.size(); ++i) {
            // Position i here belongs to position i in `similarities`, so an item that can't be
            // found must keep its place as null. Items that are in the list already are passed
            // over.
            if (items[i] && !list().hitOf(items[i]->token()))
                back.emplace(items[i]->itemSubID(), similarities[size_t(i)]);
        }
        // With nothing to add, addItems() returns NotFound and the engine isn't told. Results that
        // return get new IDs at the end of the list.
        if (addItems(catalog, back) == Result::Ok && engine)
            engine->hitsAreBack();
    };
}

int dbFoundItemsRemoveItem(quint32 hit)
{
    return list().remove(hit) ? Result::Ok : Result::NotFound;
}

void dbFoundItemsDeleteAll()
{
    list().clear();
}
