#include "search/findengine.h"

#include "catalog/database/database.h"
#include "catalog/hooks/searches.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/sounds.h"
#include "search/duplicates/duplicateitems.h"
#include "search/findrun.h"
#include "search/findsource.h"
#include "search/findworkers.h"
#include "search/found/founditems.h"
#include "search/live/livesearch.h"
#include "search/query/findqueryxml.h"
#include "search/query/searchprefs.h"
#include "search/query/searchselection.h"
#include "search/search.texts.h"

namespace {
std::atomic<bool> isRunning = false;
std::atomic<size_t> unreadCatalogs = 0;
std::atomic<bool> lacksStoredText = false;

class EngineSearches : public Searches {
public:
    bool findIsRunning() override { return ::findIsRunning(); }
    void stopFinds() override { ::stopFinds(); }
    std::function<void()> placesOf(quint32 catalog, const std::vector<quint32> &items) override
    {
        return [hits = fdPlacesOf(catalog, items),
                   duplicates = DuplicateItems::singleton().placesOf(catalog, items)] {
            hits();
            duplicates();
        };
    }
};

class FindEngine : public QObject {
public:
    FindEngine();

    void run(const findQueryRecord &query, FindTest &&test);
    void runNewest(const findQueryRecord &query);
    void runWaiting();
    void cancelRun();
    void stop();

private:
    void runTyped(const findQueryRecord &query);
    void search(const findQueryRecord &query, FindTest &&test);
    void waitForEnd(size_t catalogs, bool showProgress);

    Installed<EngineSearches> m_forModel;
    FindWorkers m_workers;
    std::shared_ptr<FindRun> m_run; // null if no search is running
    std::shared_ptr<LiveSearch> m_liveRun; // null unless that search includes disks
    std::optional<findQueryRecord> m_waiting; // the newest search, waiting until it can run
    bool m_isSilent = false;
};
std::unique_ptr<FindEngine> engine;

bool isDatabaseLoading()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    return database && !database->doneLoading();
}

int threadCount()
{
    constexpr int mostThreads = 16;
    return qBound(1, Prefs::findThreads.get(), mostThreads);
}

std::vector<CatalogRef> catalogsOf(const findQueryRecord &query)
{
    const bool isListed = query.source == FindSource::CurrentSelection && !query.catIDList.empty();
    const std::vector<quint32> ids = isListed
        ? query.catIDList
        : findBuildListOfCatalogs(query.source, ask<SearchSelection>()->selection());
    std::vector<CatalogRef> catalogs;
    for (quint32 id : ids) {
        if (CatalogRef catalog = CatalogList::singleton().find(id))
            catalogs.push_back(std::move(catalog));
    }
    return catalogs;
}

std::shared_ptr<LiveSearch> findStartSpotlightSearch(
    const findQueryRecord &query, LiveSearch::Collector collect)
{
    if (!query.searchSpotlight || query.source == FindSource::CatalogMetadata)
        return nullptr;
    LiveTest test(query, currentFindSettings());
    return test.canMatch()
        ? std::make_shared<LiveSearch>(liveSearchPlaces(), std::move(test), std::move(collect))
        : nullptr;
}

FindEngine::FindEngine()
    : m_workers(threadCount())
{
    // Not at once, because others are still processing the new database.
    Notifications::center().observe(
        Notify::DatabaseLoaded, this, [this] { RunLoop::after(0, this, [this] { runWaiting(); }); });
    Notifications::center().observe(Notify::Quitting, this, [this] { stop(); });
}

void FindEngine::run(const findQueryRecord &query, FindTest &&test)
{
    {
        const FindClaim claim;
        search(query, std::move(test));
        Notifications::center().post(Notify::AllFound);
    }
    dbFoundItemsSearchDone();
    if (!m_waiting && !m_isSilent)
        ask<Sounds>()->playShortSound();
}

void FindEngine::search(const findQueryRecord &query, FindTest &&test)
{
    std::vector<CatalogRef> catalogs = catalogsOf(query);
    const size_t count = catalogs.size();
    const bool withItems = query.source != FindSource::CatalogMetadata;
    const auto collect = [](FoundPart &&found) { return dbFoundItemsAdd(std::move(found)) == 0; };
    m_run = std::make_shared<FindRun>(std::move(catalogs), withItems, std::move(test), collect);
    m_liveRun = findStartSpotlightSearch(query, collect);
    dbFoundItemsSearchStarted(); // an observer may stop the search
    m_workers.start([run = m_run, liveRun = m_liveRun] {
        run->work();
        if (liveRun)
            liveRun->work();
    });
    constexpr size_t manyCatalogs = 3;
    waitForEnd(count, query.showProgress && (m_liveRun || (withItems && count >= manyCatalogs)));
    unreadCatalogs = m_run->unreadCatalogs();
    lacksStoredText = m_run->foundNoStoredText();
    m_run.reset();
    m_liveRun.reset();
}

void FindEngine::cancelRun()
{
    if (m_run)
        m_run->cancel();
    if (m_liveRun)
        m_liveRun->cancel();
}

void FindEngine::runTyped(const findQueryRecord &query)
{
    m_isSilent = !query.showProgress;
    find(query, query.showProgress);
    m_isSilent = false;
}

void FindEngine::runNewest(const findQueryRecord &query)
{
    if (isRunning || isDatabaseLoading()) {
        m_waiting = query;
        cancelRun();
        return;
    }
    runTyped(query);
    runWaiting();
}

void FindEngine::runWaiting()
{
    while (m_waiting && !isRunning && !isDatabaseLoading()) {
        const findQueryRecord query = std::move(*m_waiting);
        m_waiting.reset();
        dbFoundItemsDeleteAll();
        runTyped(query);
    }
}

void FindEngine::stop()
{
    m_waiting.reset();
    cancelRun();
    m_workers.wait();
}

// When only the last catalogs are left, nobody knows how long they will take.
void showCatalogsLeft(Progress &progress, size_t left, size_t all)
{
    if (left == 0) {
        progress.setIndeterminate(true);
        progress.setTotal(0);
    }
    progress.setDone(left > 0 ? all - left : 0);
}

void FindEngine::waitForEnd(size_t catalogs, bool showProgress)
{
    // Most searches end before people can do anything else.
    constexpr std::chrono::milliseconds unnoticed(100);
    if (m_workers.waitFor(unnoticed))
        return;
    std::unique_ptr<Progress> progress = std::make_unique<UnseenProgress>();
    if (showProgress)
        progress = std::make_unique<PanelProgress>(ProgressLook{Text::Search(), Text::Search, catalogs});
    const auto outlastWorkers = [this](Progress &) {
        m_workers.wait();
        return Result::Ok;
    };
    const auto watch = [&] {
        const size_t left = m_run->catalogsLeft();
        if (m_liveRun && left == 0)
            progress->setCaption(Text::SearchingDisks());
        showCatalogsLeft(*progress, left, catalogs);
        if (progress->isCancelled())
            cancelRun();
    };
    std::ignore = runJob(*progress, outlastWorkers, {.watch = watch});
}
}

FindClaim::FindClaim()
    : m_isMine(!isRunning.exchange(true))
{
    if (m_isMine)
        unreadCatalogs = 0;
}

FindClaim::~FindClaim()
{
    if (!m_isMine)
        return;
    isRunning = false;
    const auto runWaiting = [] {
        if (engine)
            RunLoop::after(0, engine.get(), [] { engine->runWaiting(); });
    };
    RunLoop::onMain(runWaiting, false);
}

void initFindEngine()
{
    engine = std::make_unique<FindEngine>();
}

void disposeFindEngine()
{
    stopFinds();
    engine.reset();
}

int find(const findQueryRecord &query, bool showProgress)
{
    if (isRunning) {
        TavLog("can't nest Find operations!");
        return Result::Failed;
    }
    if (isDatabaseLoading()) {
        TavLog("cannot perform a Find operation while scanFolder is still running!");
        return Result::Failed;
    }
    if (Prefs::logQuery.get())
        TavLog("find query: " + findQueryAsXMLString(query));
    unreadCatalogs = 0;
    FindTest test;
    if (const int error = findPrepareParams(query, &test))
        return error;
    findQueryRecord own = query; // the caller's query may change while events are handled
    own.showProgress = showProgress;
    engine->run(own, std::move(test));
    return Result::Ok;
}

int findByQuery(const findQueryRecord &query, bool showProgress)
{
    findQueryRecord newest = query;
    newest.showProgress = showProgress;
    engine->runNewest(newest);
    return Result::Ok;
}

bool findIsRunning()
{
    return isRunning;
}

size_t findUnreadCatalogs()
{
    return unreadCatalogs;
}

bool findLacksStoredText()
{
    return lacksStoredText;
}

void cancelFind()
{
    if (engine)
        engine->cancelRun();
}

void stopFinds()
{
    if (engine)
        engine->stop();
}
