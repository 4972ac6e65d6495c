#include "search/findrun.h"

#include "core/base/format.h"
#include "core/base/log.h"

#include <algorithm>

static constexpr quint64 stretchLength = 1024; // items; small, so that slow searches show results early

struct FindRun::OpenCatalog {
    CatalogInUse use;
    CatalogContents contents;
    FindTest test;
    quint64 stretches = 0;

    // Protected by the run's mutex.
    quint64 nextStretch = 0;
    quint64 nextToCollect = 0;
    std::map<quint64, FoundPart> early; // results that have to wait for those of earlier stretches

    OpenCatalog(const CatalogRef &catalog, CatalogContents &&opened, const FindTest &all)
        : use(catalog, CatalogUse::Find)
        , contents(std::move(opened))
        , test(all.forCatalog(contents))
        , stretches((contents.data.count() + stretchLength - 1) / stretchLength)
    {
    }
};

FindRun::FindRun(std::vector<CatalogRef> catalogs, bool withItems, FindTest test, Collector collector)
    : m_withItems(withItems)
    , m_test(std::move(test))
    , m_collector(std::move(collector))
    , m_catalogs(std::move(catalogs))
{
    const auto size = [](const CatalogRef &catalog) { return catalog->block().mNumberOfItems(); };
    std::stable_sort(m_catalogs.begin(), m_catalogs.end(),
        [&](const CatalogRef &a, const CatalogRef &b) { return size(a) > size(b); });
}

void FindRun::work()
{
    std::unique_lock lock(m_mutex);
    while (!m_cancelled) {
        if (const Stretch stretch = takeStretch(); stretch.catalog) {
            lock.unlock();
            FoundPart found = search(stretch);
            lock.lock();
            collect(stretch, std::move(found));
        } else if (!m_catalogs.empty()) {
            const CatalogRef catalog = std::move(m_catalogs.back());
            m_catalogs.pop_back();
            ++m_opening;
            lock.unlock();
            open(catalog);
            lock.lock();
            --m_opening;
            m_changed.notify_all();
        } else if (m_opening > 0) {
            m_changed.wait(lock);
        } else {
            return;
        }
    }
}

void FindRun::cancel()
{
    const std::lock_guard lock(m_mutex);
    m_cancelled = true;
    m_changed.notify_all();
}

size_t FindRun::catalogsLeft() const
{
    const std::lock_guard lock(m_mutex);
    return m_catalogs.size();
}

size_t FindRun::unreadCatalogs() const
{
    const std::lock_guard lock(m_mutex);
    return m_unread;
}

bool FindRun::foundNoStoredText() const
{
    return m_withItems && !m_cancelled && !m_sawText;
}

FindRun::Stretch FindRun::takeStretch()
{
    if (m_open.empty())
        return {};
    const Stretch stretch = {m_open.front(), m_open.front()->nextStretch++};
    if (stretch.catalog->nextStretch == stretch.catalog->stretches)
        m_open.pop_front();
    return stretch;
}

void FindRun::open(const CatalogRef &catalog)
{
    // First reads changes that other computers have made, unless this program is writing the catalog right
    // now.
    CatalogStorage::reload(*catalog, false);
    FoundPart found;
    const CatalogContents contents = catalog->contents();
    if (m_test.matchesCatalog(contents))
        found.add(contents);
    const bool readsItems = m_withItems && m_test.canMatch();
    const OpenRef opened = readsItems ? load(catalog) : nullptr;

    const std::lock_guard lock(m_mutex);
    if (readsItems && !opened)
        ++m_unread;
    if (!found.hits.empty() && !m_collector(std::move(found)))
        m_cancelled = true;
    if (opened && opened->stretches > 0)
        m_open.push_back(opened);
}

FindRun::OpenRef FindRun::load(const CatalogRef &catalog) const
{
    ItemData data;
    if (const int error = catalog->load(&data)) {
        TavLog(formatText("Find failure (2): Cannot load catalog '%@', error %i", {catalog->name(), error}));
        return nullptr;
    }
    CatalogContents contents = catalog->contents();
    contents.data = data;
    return std::make_shared<OpenCatalog>(catalog, std::move(contents), m_test);
}

FoundPart FindRun::search(const Stretch &stretch) const
{
    const OpenCatalog &catalog = *stretch.catalog;
    const SharedBlocks &blocks = catalog.contents.data.items.blocks;
    FindItem item(catalog.contents);
    FoundPart found;
    quint64 left = stretchLength;
    quint32 flags = 0;
    auto place = blocks.placeOf(stretch.number * stretchLength * sizeof(ItemRecord));
    for (; left > 0 && !blocks.atEnd(place); place = blocks.nextBlock(place)) {
        const QByteArray &bytes = blocks.block(place).bytes;
        const auto *record = reinterpret_cast<const ItemRecord *>(bytes.constData() + place.offset);
        const auto *end = reinterpret_cast<const ItemRecord *>(bytes.constData() + bytes.size());
        for (; left > 0 && record < end && !m_cancelled; ++record, --left) {
            flags |= record->flags;
            item.moveTo(*record);
            if (catalog.test.matches(item))
                found.add(item);
        }
    }
    if (flags & ItemFlag::HasTextExcerpt)
        m_sawText = true;
    return found;
}

// Passes on the results of a catalog in the order of its items, no matter which thread finds them first.
void FindRun::collect(const Stretch &stretch, FoundPart &&part)
{
    OpenCatalog &catalog = *stretch.catalog;
    catalog.early.emplace(stretch.number, std::move(part));
    while (!catalog.early.empty() && catalog.early.begin()->first == catalog.nextToCollect) {
        FoundPart next = std::move(catalog.early.extract(catalog.early.begin()).mapped());
        ++catalog.nextToCollect;
        if (!next.hits.empty() && !m_collector(std::move(next)))
            m_cancelled = true;
    }
}
