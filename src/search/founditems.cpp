#include "search/founditems.h"

#include "catalog/cataloglist.h"
#include "core/notificationnames.h"
#include "core/notifications.h"
#include "core/results.h"
#include "core/runloop.h"
#include "search/foundlist.h"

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

QObject *listOwner = nullptr; // of the observers below

FoundList &list()
{
    return FoundList::singleton();
}

pmrToken tokenOf(const std::any &item)
{
    const auto *token = std::any_cast<pmrToken>(&item);
    return token ? *token : pmrToken();
}

void itemDeleted(const std::any &item)
{
    const pmrToken token = tokenOf(item);
    if (token.theClass != ItemClass::Item)
        return;
    quint32 hit;
    {
        const std::lock_guard lock(list().mutex);
        hit = list().count() > 0 ? list().findItem(token.catID, token.catItemID) : 0;
    }
    if (hit == 0)
        return;
    Notifications::center().post(Notify::ItemDeleted, pmrToken{ItemClass::FoundItem, 0, hit});
    dbFoundItemsRemoveItem(hit);
}

// Its items may have other IDs now.
void catalogUpdated(const std::any &item)
{
    {
        const std::lock_guard lock(list().mutex);
        if (!list().hasCatalog(tokenOf(item).catID))
            return;
        list().clear();
    }
    Notifications::center().post(Notify::ClearedFounds);
}
}

void initFoundItemsEngine()
{
    listOwner = new QObject;
    Notifications &center = Notifications::center();
    center.observe(Notify::ItemDeleted, listOwner, itemDeleted);
    center.observe(Notify::CatalogUpdated, listOwner, catalogUpdated);
    center.observe(Notify::DatabaseCleared, listOwner, [](const std::any &) { dbFoundItemsDeleteAll(); });
}

void disposeFoundItemsEngine()
{
    delete std::exchange(listOwner, nullptr);
    newHitsTimer.reset();
    dbFoundItemsDeleteAll();
}

void dbFoundItemsSearchStarted()
{
    newHitsTimer = std::make_unique<NewHitsTimer>();
    Notifications::center().post(Notify::SearchStarted);
}

void dbFoundItemsSearchDone()
{
    newHitsTimer.reset();
    Notifications::center().post(Notify::SearchDone);
}

int dbFoundItemsAdd(FoundPart &&hits)
{
    const std::lock_guard lock(list().mutex);
    const quint64 room = mostFoundItems - list().count();
    const bool isTooMuch = hits.hits.size() > room;
    if (isTooMuch)
        hits.hits.resize(room);
    list().add(std::move(hits));
    return isTooMuch ? foundItemsAreFull : int(Result::Ok);
}

static bool isLastHit(const FoundPart &part)
{
    const std::lock_guard lock(list().mutex);
    const FoundHit *last = list().last();
    const FoundHit &hit = part.hits.front();
    return last && last->kind == hit.kind && last->catalog == hit.catalog && last->record.id == hit.record.id;
}

int fdNewFound(quint32 catalog, quint32 item, float similarity)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    ItemData data;
    if (!found || found->load(&data) != 0)
        return Result::NotFound;
    CatalogContents contents = found->contents();
    contents.data = data;
    const ItemRecord *record = data.record(item);
    if (!record)
        return Result::NotFound;
    FindItem hit(contents);
    hit.moveTo(*record);
    FoundPart part;
    part.add(hit, similarity);
    return isLastHit(part) ? int(Result::Ok) : dbFoundItemsAdd(std::move(part));
}

int fdAddOneCatalog(quint32 catalog)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found)
        return Result::NotFound;
    FoundPart part;
    part.add(found->contents());
    return isLastHit(part) ? int(Result::Ok) : dbFoundItemsAdd(std::move(part));
}

quint64 dbFoundItemsGetAmount()
{
    const std::lock_guard lock(list().mutex);
    return list().count();
}

std::shared_ptr<const std::vector<quint32>> dbGetAllFoundItems()
{
    const std::lock_guard lock(list().mutex);
    return list().all();
}

std::optional<FoundHit> dbFoundItemGetInfo(quint32 hit)
{
    const std::lock_guard lock(list().mutex);
    const FoundHit *found = list().find(hit);
    return found ? std::optional(*found) : std::nullopt;
}

QString dbFoundItemGetName(quint32 hit)
{
    const std::lock_guard lock(list().mutex);
    return list().name(hit);
}

pmrToken dbFoundItemsGetItemRealToken(quint32 hit)
{
    const std::optional<FoundHit> found = dbFoundItemGetInfo(hit);
    if (!found)
        return {};
    return found->kind == FoundHit::Catalog ? dbGetCatalogToken(found->catalog)
                                            : dbGetCatItemToken(found->catalog, found->record.id);
}

void dbChangeFoundItemName(quint32 hit, const QString &name)
{
    const std::lock_guard lock(list().mutex);
    list().setName(hit, name);
}

int dbFoundItemsRemoveItem(quint32 hit)
{
    const std::lock_guard lock(list().mutex);
    if (!list().find(hit))
        return Result::NotFound;
    list().remove(hit);
    return Result::Ok;
}

void dbFoundItemsDeleteAll()
{
    const std::lock_guard lock(list().mutex);
    list().clear();
}
