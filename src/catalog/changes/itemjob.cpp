#include "catalog/changes/itemjob.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/missingfiles.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/asseen.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "catalog/items/selectedfiles.h"
#include "core/base/bulkchange.h"
#include "core/base/log.h"
#include "core/base/parallel.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QSet>
#include <QThread>
#include <mutex>

namespace {
struct CatalogBatch {
    quint32 catalog = 0; // 0 for catalogs and catalog folders, which need no medium and keep their IDs
    ItemList items;
    ItemsAsSeen seen;
};

std::vector<CatalogBatch> batchesOf(const ItemList &items, bool keepsOrder)
{
    if (keepsOrder)
        return {{0, items, asSeen(items)}};
    std::vector<CatalogBatch> batches;
    for (const ItemList &onDisk : itemsByDisk(items)) {
        const RealItem first(*onDisk.first());
        batches.push_back({first.isItem() ? first.catID : 0, onDisk, asSeen(onDisk)});
    }
    return batches;
}

// Logs each failure. People see the first reason, a few of the items, those that failed for another reason,
// and the number of others.
class JobFailures {
public:
    void add(TextID operation, int error, const QString &name)
    {
        TavForceLog(withReason(formatText("could not %@: %@ (%i)", {operation(), name, error}), error));
        if (m_count++ == 0) {
            m_operation = operation;
            m_error = error;
        }
        const QString reason = resultText(error);
        const bool isSame = reason == resultText(m_error);
        QStringList &names = isSame ? m_names : m_withReasons;
        if (names.size() < mostNamed)
            names << (isSame ? name : name + ": " + reason);
    }

    void tell(const TellFailures &tellFailures) const
    {
        if (m_count == 0)
            return;
        const QStringList named = m_names + m_withReasons;
        const QString names = named.join('\n');
        const qsizetype others = m_count - named.size();
        tellFailures(m_operation, m_error,
            others == 0       ? names
                : others == 1 ? Text::AndOneMoreFailure(names)
                              : Text::AndMoreFailures(names, others));
    }

private:
    static constexpr qsizetype mostNamed = 5;
    qsizetype m_count = 0;
    TextID m_operation;
    int m_error = Result::Ok;
    QStringList m_names, m_withReasons;
};

// Adds the steps of one item to the progress of the whole job.
class StepsOfItem : public Progress {
public:
    StepsOfItem(Progress &job, quint64 before)
        : m_job(job)
        , m_before(before)
    {
    }
    bool isCancelled() const override { return m_job.isCancelled(); }
    void cancel() override { m_job.cancel(); }
    void setDone(quint64 step) override { m_job.setDone(m_before + step); }

private:
    Progress &m_job;
    const quint64 m_before;
};

class ItemJobRun {
public:
    ItemJobRun(const ItemJob &job, qsizetype total, JobFailures &failures)
        : m_job(job)
        , m_failures(failures)
        , m_progress({.title = job.title(), .total = quint64(total) * quint64(job.stepsOfItem)},
              job.secondsUntilPanel)
    {
        m_progress.holdInput(job.givesInputBack);
        Notifications::center().observe(Notify::CatalogUpdated, &m_observer,
            [this](const pmrToken &catalog) { m_updated << catalog.catID; });
    }

    // Returns false if the job must end.
    bool run(const CatalogBatch &batch, const SteppedWork &work);
    bool run(const CatalogBatch &batch, const FileWorkFor &workFor);
    qsizetype succeeded() const { return m_succeeded; }
    bool wasStopped() const { return m_progress.isCancelled(); }
    // People who were asked for a medium know that its items were skipped, but not which ones those were.
    void addSkipped()
    {
        for (const ItemRef &item : std::as_const(m_skipped))
            m_failures.add(m_job.operation, Result::MediumMissing, item->name());
    }

private:
    friend class FilesAtOnce;

    enum class Beginning { Works, PassesOver, EndsJob };
    Beginning begin(const CatalogBatch &batch);
    bool reachesFiles(quint32 catalog);
    bool isOutdated(const CatalogBatch &batch);
    bool toldOfUpdate(const CatalogBatch &batch);
    void showProgress(const VextalItem &next);
    bool isOutOfReach(const VextalItem &item); // also counts it as a failure
    // Commands that change a file check this themselves, just before they write.
    bool mustNotRead(const VextalItem &item, const QString &path) const
    {
        return m_job.files == ItemJob::Files::Read && hasOtherFile(item, path);
    }
    int workOn(VextalItem &item, const SteppedWork &work);
    quint64 stepsPassed() const { return m_passed * quint64(m_job.stepsOfItem); }
    void count(const VextalItem &item, const QString &path, int result);

    const ItemJob &m_job;
    JobFailures &m_failures;
    PanelProgress m_progress;
    FileFinder m_finder;
    QSet<quint32> m_updated; // catalogs whose items have to be compared
    QString m_outdated; // the name of a catalog
    QDeadlineTimer m_nextReport;
    quint64 m_passed = 0;
    qsizetype m_succeeded = 0;
    ItemList m_skipped;
    QObject m_observer;
};

ItemJobRun::Beginning ItemJobRun::begin(const CatalogBatch &batch)
{
    if (m_progress.isCancelled())
        return Beginning::EndsJob;
    if (!reachesFiles(batch.catalog)) {
        m_passed += quint64(batch.items.size());
        m_skipped += batch.items;
        return Beginning::PassesOver;
    }
    return batch.seen.stillHold(m_job.use) ? Beginning::Works : Beginning::EndsJob;
}

bool ItemJobRun::run(const CatalogBatch &batch, const SteppedWork &work)
{
    if (const Beginning beginning = begin(batch); beginning != Beginning::Works)
        return beginning == Beginning::PassesOver;
    for (const ItemRef &item : batch.items) {
        showProgress(*item);
        if (toldOfUpdate(batch) || m_progress.isCancelled() || workOn(*item, work) == Result::Cancelled)
            return false;
        ++m_passed;
    }
    return true;
}

bool ItemJobRun::isOutdated(const CatalogBatch &batch)
{
    const QSet<quint32> updated = std::exchange(m_updated, {});
    const auto wasUpdated = [&](const ItemRef &item) { return updated.contains(item->realToken().catID); };
    if (!updated.isEmpty() && m_outdated.isNull() && std::ranges::any_of(batch.items, wasUpdated))
        m_outdated = batch.seen.changedCatalog();
    return !m_outdated.isNull();
}

bool ItemJobRun::toldOfUpdate(const CatalogBatch &batch)
{
    if (!isOutdated(batch))
        return false;
    tellCatalogHasChanged(m_outdated);
    return true;
}

bool ItemJobRun::reachesFiles(quint32 catalog)
{
    if (catalog == 0 || m_job.files == ItemJob::Files::Untouched)
        return true;
    return m_finder.bringMedium(catalog)
        && (m_job.files == ItemJob::Files::Read || ask<Volumes>()->volumeIsCertain(catalog, true));
}

// Not called for every item, because handling events takes longer than most edits of a catalog.
void ItemJobRun::showProgress(const VextalItem &next)
{
    constexpr std::chrono::milliseconds betweenReports(20);
    if (m_job.thread == ItemJob::Thread::Main && !m_nextReport.hasExpired())
        return;
    m_progress.setItemName(next.name());
    if (m_passed > 0) // this handles events, and the next key may be for the same item
        m_progress.setDone(stepsPassed());
    m_nextReport.setRemainingTime(betweenReports);
}

// The path of a file inside an archive is that of the whole archive, or of a temporary copy.
bool ItemJobRun::isOutOfReach(const VextalItem &item)
{
    if (m_job.files != ItemJob::Files::Changed)
        return false;
    Result refusal = RealItem(item).isItem() ? refusalOfChanges() : Result::Ok;
    if (item.fileIsInsideArchive())
        refusal = Result::WritePermission;
    if (refusal)
        m_failures.add(m_job.operation, refusal, item.name());
    return refusal != Result::Ok;
}

int ItemJobRun::workOn(VextalItem &item, const SteppedWork &work)
{
    if (isOutOfReach(item))
        return Result::WritePermission;
    const QString path = m_job.files == ItemJob::Files::Untouched ? QString() : m_finder.path(item);
    StepsOfItem steps(m_progress, stepsPassed());
    const auto begin = [&](Progress &) {
        return mustNotRead(item, path) ? int(Result::AnotherFile) : work(item, path, steps);
    };
    const int result = m_job.thread == ItemJob::Thread::Main
        ? begin(m_progress)
        : runJob(m_progress, begin, {.holdsInput = true});
    count(item, path, result);
    return result;
}

void ItemJobRun::count(const VextalItem &item, const QString &path, int result)
{
    if (result == Result::Ok)
        ++m_succeeded;
    if (result == Result::Ok || result == Result::Cancelled)
        return;
    // If a disk is removed in the middle of the work, tools report damaged files.
    const bool isGone = m_job.files != ItemJob::Files::Untouched && !feFileExists(path)
        && (result == Result::FileNotFound || !path.isNull());
    const quint32 catalog = item.realToken().catID;
    const bool isForNow =
        mayWorkLater(result) || (isGone && catalog && ask<Volumes>()->mountedPath(catalog).isNull());
    if (isForNow && m_job.failedForNow)
        m_job.failedForNow(item);
    if (isGone)
        m_failures.add(Text::ToFindOriginal, whyNotFound(path, catalog), path.isNull() ? item.name() : path);
    else
        m_failures.add(m_job.operation, result, item.name());
}

// Changes several files of a batch at once. Its threads ask the main thread for the next file, and the main
// thread waits for them.
class FilesAtOnce {
public:
    FilesAtOnce(ItemJobRun &run, const CatalogBatch &batch, const FileWorkFor &workFor)
        : m_run(run)
        , m_batch(batch)
        , m_workFor(workFor)
    {
        Notifications::center().observe(Notify::Quitting, &m_observer, [this] { finishBeforeQuitting(); });
    }

    void changeFiles(); // runs on several threads
    bool wereAllTaken() const { return !m_isOver; }

private:
    struct Task {
        ItemRef item;
        QString path;
        QString turn; // see m_waiting
        FileWork work;
        quint64 place = 0;
    };

    std::optional<Task> next(const std::optional<Task> &done);
    Task begin(const ItemRef &item, const QString &path, const QString &turn);
    void finish(const Task &task);
    void finishBeforeQuitting();
    static QString turnOf(const QString &path);

    ItemJobRun &m_run;
    const CatalogBatch &m_batch;
    const FileWorkFor &m_workFor;
    qsizetype m_taken = 0;
    // Items whose file must wait for another one, by the part of the path that both share.
    QHash<QString, ItemList> m_waiting;
    int m_underWay = 0;
    bool m_isOver = false;
    std::mutex m_taking; // locked by the thread that takes the next file
    QObject m_observer;
};

void FilesAtOnce::changeFiles()
{
    std::optional<Task> task;
    // Before a file is changed, people may be asked about its disk. Meanwhile, the other threads wait here,
    // so that the answer counts for their next files, too.
    const auto takeNext = [&] {
        const std::lock_guard lock(m_taking);
        return RunLoop::onMain([&] { task = next(task); }, true) && task;
    };
    while (takeNext()) {
        m_run.m_progress.setItemName(task->item->name());
        m_run.m_progress.setDone(task->place);
        if (!task->work.change)
            continue;
        task->work.change();
        const auto finishIt = [&] {
            finish(*task);
            --m_underWay;
        };
        RunLoop::onMain(finishIt, true);
    }
}

std::optional<FilesAtOnce::Task> FilesAtOnce::next(const std::optional<Task> &done)
{
    m_isOver |= m_run.m_progress.isCancelled() || m_run.isOutdated(m_batch);
    if (m_isOver)
        return {};
    if (done) {
        const auto waiting = m_waiting.find(done->turn);
        if (!waiting->isEmpty()) {
            const ItemRef item = waiting->takeFirst();
            return begin(item, m_run.m_finder.path(*item), done->turn);
        }
        m_waiting.erase(waiting);
    }
    while (m_taken < m_batch.items.size()) {
        const ItemRef &item = m_batch.items[m_taken++];
        if (m_run.isOutOfReach(*item)) {
            ++m_run.m_passed;
            continue;
        }
        const QString path = m_run.m_finder.path(*item), turn = turnOf(path);
        if (const auto waiting = m_waiting.find(turn); waiting != m_waiting.end()) {
            waiting->append(item);
            continue;
        }
        m_waiting.insert(turn, {});
        return begin(item, path, turn);
    }
    return {};
}

FilesAtOnce::Task FilesAtOnce::begin(const ItemRef &item, const QString &path, const QString &turn)
{
    const FileWork refusal{.finish = [] { return int(Result::AnotherFile); }};
    const Task task{item, path, turn, m_run.mustNotRead(*item, path) ? refusal : m_workFor(*item, path),
        m_run.m_passed++};
    if (task.work.change)
        ++m_underWay;
    else
        finish(task); // now, because "Cancel" must end the job before another thread takes a file
    return task;
}

// The files that are being written are going to have their new values, so the catalog must get them, too.
void FilesAtOnce::finishBeforeQuitting()
{
    m_isOver = true;
    const QDeadlineTimer longestWait(std::chrono::seconds(10));
    // Events arrive regularly, because runJob() sends some.
    while (m_underWay > 0 && !longestWait.hasExpired())
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
}

void FilesAtOnce::finish(const Task &task)
{
    if (m_run.isOutdated(m_batch))
        return;
    const int result = task.work.finish ? task.work.finish() : Result::Ok;
    m_run.count(*task.item, task.path, result);
    m_isOver |= result == Result::Cancelled;
}

QString FilesAtOnce::turnOf(const QString &path)
{
    return path.first(extensionStart(path)).toCaseFolded();
}

bool ItemJobRun::run(const CatalogBatch &batch, const FileWorkFor &workFor)
{
    if (const Beginning beginning = begin(batch); beginning != Beginning::Works)
        return beginning == Beginning::PassesOver;
    // Most threads wait for the disk, so use more of them than there are cores.
    const size_t threads = size_t(qBound(1, int(batch.items.size()), 2 * QThread::idealThreadCount()));
    FilesAtOnce files(*this, batch, workFor);
    const auto changeThem = [&](Progress &) {
        runInParallel(threads, [&files](size_t) { files.changeFiles(); });
        return Result::Ok;
    };
    const int result = runJob(m_progress, changeThem, {.holdsInput = true});
    return result == Result::Ok && !toldOfUpdate(batch) && files.wereAllTaken();
}

template <typename Work>
bool runBatches(const ItemList &items, const ItemJob &job, const Work &work)
{
    JobFailures failures;
    qsizetype succeeded = 0;
    bool wasStopped = false;
    {
        const BulkChange bulk(job.notification.text && items.size() > job.mostOneByOne);
        ItemJobRun run(job, items.size(), failures);
        for (const CatalogBatch &batch : batchesOf(items, job.keepsOrder)) {
            if (!run.run(batch, work))
                break;
        }
        succeeded = run.succeeded();
        if (succeeded > 0)
            run.addSkipped();
        wasStopped = run.wasStopped();
    }
    // The panel must be closed and the views updated before this shows a message.
    failures.tell(job.tellFailures);
    if (wasStopped && job.stopped)
        job.stopped();
    return succeeded == items.size();
}
}

bool runOnItems(const ItemList &items, const ItemJob &job, const ItemWork &work)
{
    return runOnItems(
        items, job, [&work](VextalItem &item, const QString &path, Progress &) { return work(item, path); });
}

bool runOnItems(const ItemList &items, const ItemJob &job, const SteppedWork &work)
{
    return runBatches(items, job, work);
}

bool runOnFiles(const ItemList &items, const ItemJob &job, const FileWorkFor &workFor)
{
    return runBatches(items, job, workFor);
}
