#include "search/findengine.h"

#include "catalog/database/database.h"
#include "catalog/storage/services.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "search/findrun.h"
#include "search/findsource.h"
#include "search/findworkers.h"
#include "search/found/founditems.h"
#include "search/query/findqueryxml.h"
#include "search/search.texts.h"

#include <QEventLoop>
#include <QTimer>

namespace {
std::atomic<bool> isRunning = false;

class FindEngine : public QObject {
public:
    FindEngine();

    void run(const findQueryRecord &query, FindTest &&test);
    void runNewest(const findQueryRecord &query);
    void runWaiting();
    void stop();
    void wake();

private:
    void search(const findQueryRecord &query, FindTest &&test);
    void waitForEnd(size_t catalogs, bool showProgress);
    bool waitAMoment(); // false when the program is quitting

    FindWorkers m_workers;
    std::shared_ptr<FindRun> m_run; // while one is on its way
    std::optional<findQueryRecord> m_waiting; // the newest search, until it can run
    QEventLoop *m_loop = nullptr; // in which the main thread waits
};
std::unique_ptr<FindEngine> engine;

constexpr int wokenUp = 1; // how such a loop ends, unless the program is quitting

bool isDatabaseLoading()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    return database && !database->doneLoading();
}

int threadCount()
{
    constexpr int usualThreads = 8, mostThreads = 16;
    return qBound(1, VXPrefsManager::singleton().prefGetNumber("numFindThreads", usualThreads), mostThreads);
}

std::vector<CatalogRef> catalogsOf(const findQueryRecord &query)
{
    const bool isListed = query.source == FindSource::CurrentSelection && !query.catIDList.empty();
    const std::vector<quint32> ids =
        isListed ? query.catIDList : findBuildListOfCatalogs(query.source, findServices().selection());
    std::vector<CatalogRef> catalogs;
    for (quint32 id : ids) {
        if (CatalogRef catalog = CatalogList::singleton().find(id))
            catalogs.push_back(std::move(catalog));
    }
    return catalogs;
}

FindEngine::FindEngine()
    : m_workers(threadCount())
{
    // Later, since others are still busy with the new database.
    const auto databaseLoaded = [this](
                                    const std::any &) { RunLoop::after(0, this, [this] { runWaiting(); }); };
    Notifications::center().observe(Notify::DatabaseLoaded, this, databaseLoaded);
    Notifications::center().observe(Notify::Quitting, this, [this](const std::any &) { stop(); });
}

void FindEngine::run(const findQueryRecord &query, FindTest &&test)
{
    {
        const FindClaim claim;
        search(query, std::move(test));
    }
    dbFoundItemsSearchDone();
    if (!m_waiting)
        findServices().playShortSound();
}

void FindEngine::search(const findQueryRecord &query, FindTest &&test)
{
    std::vector<CatalogRef> catalogs = catalogsOf(query);
    const size_t count = catalogs.size();
    const bool withItems = query.source != FindSource::CatalogMetadata;
    const auto collect = [](FoundPart &&found) { return dbFoundItemsAdd(std::move(found)) == 0; };
    m_run = std::make_shared<FindRun>(std::move(catalogs), withItems, std::move(test), collect);
    dbFoundItemsSearchStarted(); // whoever is told may stop it
    const auto wakeEngine = [] {
        if (engine)
            engine->wake();
    };
    m_workers.start([run = m_run] { run->work(); }, [=] { RunLoop::onMain(wakeEngine, false); });
    constexpr size_t manyCatalogs = 3;
    waitForEnd(count, query.showProgress && withItems && count >= manyCatalogs);
    m_run.reset();
}

void FindEngine::runNewest(const findQueryRecord &query)
{
    if (isRunning || isDatabaseLoading()) {
        m_waiting = query;
        if (m_run)
            m_run->cancel();
        return;
    }
    find(query, query.showProgress);
    runWaiting();
}

void FindEngine::runWaiting()
{
    while (m_waiting && !isRunning && !isDatabaseLoading()) {
        const findQueryRecord query = std::move(*m_waiting);
        m_waiting.reset();
        dbFoundItemsDeleteAll();
        find(query, query.showProgress);
    }
}

void FindEngine::stop()
{
    m_waiting.reset();
    if (m_run)
        m_run->cancel();
    m_workers.wait();
}

void FindEngine::wake()
{
    if (m_loop)
        m_loop->exit(wokenUp);
}

// True when people have stopped it. How long the catalogues that were begun last will take, nobody knows.
bool showCatalogsLeft(size_t left, size_t all)
{
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    if (left > 0)
        return progress.setProgress(all - left, true);
    progress.setIndeterminate(true);
    progress.setMax(0);
    return progress.setProgress(0, true);
}

void FindEngine::waitForEnd(size_t catalogs, bool showProgress)
{
    // Most searches end before people could do anything else.
    constexpr std::chrono::milliseconds unnoticed(30);
    if (m_workers.waitFor(unnoticed))
        return;
    constexpr double secondsUntilOpen = 0.5;
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    showProgress = showProgress && !progress.isVisible();
    if (showProgress) {
        const QString title = Text::Search();
        progress.initProgress(title, Text::Search, catalogs, Text::Stop, secondsUntilOpen);
    }
    while (!m_workers.isDone()) {
        if (!waitAMoment())
            stop();
        else if (showProgress && showCatalogsLeft(m_run->catalogsLeft(), catalogs))
            m_run->cancel();
    }
    if (showProgress)
        progress.removeProgress();
}

bool FindEngine::waitAMoment()
{
    constexpr int moment = 50; // ms
    QEventLoop loop;
    QTimer::singleShot(moment, &loop, [&] { loop.exit(wokenUp); });
    m_loop = &loop;
    // The last worker may have ended when there was no loop to wake.
    const int result = m_workers.isDone() ? wokenUp : loop.exec();
    m_loop = nullptr;
    return result == wokenUp;
}
}

FindClaim::FindClaim()
    : m_isMine(!isRunning.exchange(true))
{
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

FindServices &findServices()
{
    static FindServices services;
    return services;
}

void initFindEngine()
{
    engine = std::make_unique<FindEngine>();
    catalogServices().findIsRunning = findIsRunning;
    catalogServices().stopFinds = stopFinds;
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
    if (VXPrefsManager::singleton().prefGetBOOL("logQuery"))
        TavLog("find query: " + findQueryAsXMLString(query));
    FindTest test;
    if (const int error = findPrepareParams(query, &test))
        return error;
    findQueryRecord own = query; // the caller's may change while people go on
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

void stopFinds()
{
    if (engine)
        engine->stop();
}
