/*
 * Provides the statistics of a catalog and counts its items if there is no usable result. A
 * request tries the statistics stored in the catalog, then those remembered for catalogs that
 * couldn't store them, and then counts at once or queues the catalog. The queue is handled on the
 * main thread, while a pool thread counts a snapshot of the first entry. Back on the main thread,
 * the result is kept and announced only if the catalog is still there and its items are the
 * counted ones.
 */
#include "catalog/library/statisticsgenerator.h"

#include "catalog/contents/statistics.h"

#include "catalog/fileformat/storedcatalog.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "core/base/results.h"
#include "core/base/runloop.h"

#include <QHash>
#include <QThreadPool>
#include <deque>

namespace {
constexpr quint64 mostCountedAtOnce = 70'000;

// Counts large catalogs in the background, one at a time. Main thread.
class VXCatalogStatsGenerator {
public:
    static VXCatalogStatsGenerator &singleton()
    {
        // Never deleted, because it may still be counting when the program quits.
        static auto *generator = new VXCatalogStatsGenerator;
        return *generator;
    }

    // Returns the result for a catalog that can't store it, as long as its file hasn't changed.
    std::optional<tmCatalogStatsRecord> remembered(const Catalog &catalog) const
    {
        const auto found = m_unstored.constFind(catalog.id());
        // Once the catalog isn't locked anymore or its file has changed, the entry is passed over
        // and the catalog is counted again.
        const bool holds = found != m_unstored.constEnd() && dbGetCatalogLocked(catalog.id())
            && isSameState(found->first, catalog.file());
        return holds ? std::optional(found->second) : std::nullopt;
    }

    // Falls back to memory if the catalog can't be written, together with the state of the file
    // that the result belongs to.
    void keep(const Catalog &catalog, const tmCatalogStatsRecord &record)
    {
        if (dbStoreCatalogStats(catalog.id(), record) != Result::Ok)
            m_unstored.insert(catalog.id(), {catalog.file(), record});
    }

    void generateStatsForCatalog(quint32 catalog)
    {
        // This also finds the catalog being counted, because it stays in the list until
        // generationDone(). Changes made during the count are noticed there.
        if (std::ranges::find(m_workList, catalog) != m_workList.end())
            return;
        m_workList.push_back(catalog);
        // With more than one entry, a count is already running, and generationDone() starts the
        // next one.
        if (m_workList.size() == 1)
            countFirst();
    }

private:
    void countFirst()
    {
        // The ID is copied here on the main thread, so that the pool thread never touches the
        // list.
        QThreadPool::globalInstance()->start([this, catalog = m_workList.front()] {
            const CatalogSnapshot counted(catalog);
            const tmCatalogStatsRecord record = countCatalogStatistics(counted.data());
            RunLoop::onMain([this, counted, record] { generationDone(counted, record); }, false);
        });
    }

    void generationDone(const CatalogSnapshot &counted, const tmCatalogStatsRecord &record)
    {
        const quint32 catalog = m_workList.front();
        m_workList.pop_front();
        // Comparing the objects, and not just looking up the ID, rejects a result whose catalog
        // has been replaced by another object.
        const bool exists = !counted.result() && counted.catalog() == CatalogList::singleton().find(catalog);
        const CatalogContents now = exists ? counted.catalog()->contents() : CatalogContents();
        // If the items aren't loaded now, there is nothing to compare, and the result is accepted.
        const bool isStale = now.itemsLoaded && !now.data.items.blocks.isCopyOf(counted.data().items.blocks);
        // A changed catalog goes to the end, so that others get their turn: with 5 and 8 in the
        // list, a stale 5 leaves 8, 5.
        if (isStale)
            m_workList.push_back(catalog);
        // This must come before the announcement. If a listener queued a catalog in an empty list
        // first, generateStatsForCatalog() would start it, and this would start it again.
        if (!m_workList.empty())
            countFirst();
        if (exists && !isStale) {
            keep(*counted.catalog(), record);
            announce(Notify::StatisticsReady, dbGetCatalogToken(catalog));
        }
    }

    std::deque<quint32> m_workList; // the first one is being counted
    QHash<quint32, std::pair<platform::FileId, tmCatalogStatsRecord>> m_unstored;
};
}

int dbGetCatalogStats(quint32 catalog, tmCatalogStatsRecord *record)
{
    // Missing and undecodable statistics are treated alike, and the record stays untouched.
    const auto stored = tmCatalogStatsRecord::decode(dbCopyCatExtras(catalog, CatalogField::Statistics));
    if (!stored)
        return Result::NotFound;
    *record = *stored;
    return Result::Ok;
}

Result dbStoreCatalogStats(quint32 catalog, const tmCatalogStatsRecord &record)
{
    return dbStoreCatExtras(catalog, CatalogField::Statistics, record.encode());
}

Result dbCatalogGenerateStatistics(quint32 catalog, tmCatalogStatsRecord *record, Counting counting)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found)
        return Result::UnknownCatalog;
    if (dbGetCatalogStats(catalog, record) == Result::Ok)
        return Result::Ok;
    VXCatalogStatsGenerator &generator = VXCatalogStatsGenerator::singleton();
    if (const auto remembered = generator.remembered(*found)) {
        *record = *remembered;
        return Result::Ok;
    }
    // 70,000 items are still counted at once, 70,001 are not.
    if (counting == Counting::InBackground || found->block().mNumberOfItems() > mostCountedAtOnce) {
        generator.generateStatsForCatalog(catalog);
        return Result::Failed;
    }
    const CatalogSnapshot snapshot(found);
    if (snapshot.result())
        return snapshot.result();
    *record = countCatalogStatistics(snapshot.data());
    generator.keep(*found, *record);
    return Result::Ok;
}
