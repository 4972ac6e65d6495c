/*
 * Runs one piece of work on a list of items, catalog by catalog, on the thread that the job names.
 * The items are first grouped into batches, each with a record of how they looked. One run then
 * goes through the batches, brings the medium if files are needed, and hands item and path to the
 * work. Stop, an updated catalog or a batch that no longer matches its record ends the run;
 * failures are collected and told after it.
 */
#include "catalog/items/itemjob.h"

#include "catalog/hooks/volumes.h"
#include "catalog/items/asseen.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "core/base/bulkchange.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/files/fileengine.h"

#include <QDeadlineTimer>
#include <QSet>

namespace {
struct CatalogBatch {
    quint32 catalog = 0; // 0: catalogues and their folders, which need no medium and keep their IDs
    ItemList items;
    ItemsAsSeen seen = {};
};

// Batches follow the order in which their catalogs first appear, and items keep their order within
// them: items of catalogs 7, 3, 7 give two items for 7, then one for 3.
std::vector<CatalogBatch> batchesOf(const ItemList &items)
{
    std::vector<CatalogBatch> batches;
    QHash<quint32, size_t> places;
    for (const ItemRef &item : items) {
        const RealItem real(*item);
        const quint32 catalog = real.isItem() ? real.catID : 0;
        if (!places.contains(catalog)) {
            places.insert(catalog, batches.size());
            batches.push_back({catalog, {}});
        }
        batches[places.value(catalog)].items << item;
    }
    // Recorded for every batch before the first is worked on, so that a later one can notice
    // changes made in the meantime.
    for (CatalogBatch &batch : batches)
        batch.seen = asSeen(batch.items);
    return batches;
}

// Each is logged; people see the first, and how many followed.
class JobFailures {
public:
    void add(TextID operation, int error, const QString &name)
    {
        TavForceLog(formatText("could not %@: %@ (%i)", {operation(), name, error}));
        if (m_count++ > 0)
            return;
        m_operation = operation;
        m_error = error;
        m_name = name;
    }

    // After three failures, the message has the operation, error and name of the first, and the
    // number 2.
    void tell() const
    {
        if (m_count == 0)
            return;
        ioErrorNameRef(m_operation, m_error,
            m_count == 1       ? m_name
                : m_count == 2 ? Text::AndOneMoreFailure(m_name)
                               : Text::AndMoreFailures(m_name, m_count - 1));
    }

private:
    qsizetype m_count = 0;
    TextID m_operation;
    int m_error = Result::Ok;
    QString m_name;
};

class ItemJobRun {
public:
    ItemJobRun(const ItemJob &job, const ItemWork &work, qsizetype total, JobFailures &failures)
        : m_job(job)
        , m_work(work)
        , m_failures(failures)
        , m_progress({.title = job.title(), .total = quint64(total)})
    {
        Notifications::center().observe(Notify::CatalogUpdated, &m_observer,
            [this](const std::any &catalog) { m_updated << std::any_cast<pmrToken>(catalog).catID; });
    }

    bool run(const CatalogBatch &batch); // false: the job ends here
    qsizetype succeeded() const { return m_succeeded; }

private:
    bool reachesFiles(quint32 catalog);
    void showProgress(const VextalItem &next);
    int workOn(VextalItem &item);

    const ItemJob &m_job;
    const ItemWork &m_work;
    JobFailures &m_failures;
    PanelProgress m_progress;
    FileFinder m_finder;
    QSet<quint32> m_updated;
    QDeadlineTimer m_nextReport;
    quint64 m_passed = 0;
    qsizetype m_succeeded = 0;
    // Declared last and so destroyed first, because the lambda registered with it writes to
    // m_updated.
    QObject m_observer;
};

bool ItemJobRun::run(const CatalogBatch &batch)
{
    if (m_progress.isCancelled())
        return false;
    // A missing medium adds no failure. Its items move the progress on but don't count as
    // succeeded, so runOnItems() answers false.
    if (!reachesFiles(batch.catalog)) {
        m_passed += quint64(batch.items.size());
        return true;
    }
    // Checked after the medium has come, because waiting for it leaves time for the items to
    // change.
    if (!batch.seen.stillHold())
        return false;
    for (const ItemRef &item : batch.items) {
        showProgress(*item);
        if (m_updated.contains(batch.catalog)) {
            tellCatalogHasChanged(dbGetCatalogString(batch.catalog, CatalogString::Name));
            return false;
        }
        if (m_progress.isCancelled() || workOn(*item) == Result::Cancelled)
            return false;
        ++m_passed;
    }
    return true;
}

bool ItemJobRun::reachesFiles(quint32 catalog)
{
    if (catalog == 0 || m_job.files == ItemJob::Files::Untouched)
        return true;
    return m_finder.bringMedium(catalog)
        && (m_job.files == ItemJob::Files::Read || ask<Volumes>()->volumeIsCertain(catalog, true));
}

// Handling events takes longer than most edits of a catalogue.
void ItemJobRun::showProgress(const VextalItem &next)
{
    constexpr std::chrono::milliseconds betweenReports(20);
    // On the main thread, items that take 1 ms each give about one report in 20. The timer starts
    // expired, so the first item is shown. With a worker, each item is reported.
    if (m_job.thread == ItemJob::Thread::Main && !m_nextReport.hasExpired())
        return;
    m_progress.setItemName(next.name());
    m_progress.setDone(m_passed);
    m_nextReport.setRemainingTime(betweenReports);
}

int ItemJobRun::workOn(VextalItem &item)
{
    // Its path would be that of the whole archive, or of a copy that nobody keeps.
    if (m_job.files == ItemJob::Files::Changed && item.fileIsInsideArchive()) {
        m_failures.add(m_job.operation, Result::WritePermission, item.name());
        return Result::WritePermission;
    }
    const bool hasFile = m_job.files != ItemJob::Files::Untouched;
    // The name is read before the work, which may rename the item.
    const QString name = item.name(), path = hasFile ? m_finder.path(item) : QString();
    const int result = m_job.thread == ItemJob::Thread::Main
        ? m_work(item, path)
        : runJob(m_progress, [&](Progress &) { return m_work(item, path); });
    // FileNotFound is told as a missing original only if the file is really gone. If it exists,
    // the job's own operation is named.
    if (result == Result::Ok)
        ++m_succeeded;
    else if (result == Result::FileNotFound && hasFile && !feFileExists(path))
        m_failures.add(Text::ToFindOriginal, result, path.isNull() ? name : path);
    else if (result != Result::Cancelled)
        m_failures.add(m_job.operation, result, name);
    return result;
}

qsizetype runBatches(const ItemList &items, const ItemJob &job, const ItemWork &work, JobFailures &failures)
{
    // Outlives `run`, so the bulk change ends after the panel has closed. With the usual limit of
    // 5, five items are notified singly and six in bulk.
    const BulkChange bulk(job.notification, !job.notification.isEmpty() && items.size() > job.mostOneByOne);
    ItemJobRun run(job, work, items.size(), failures);
    for (const CatalogBatch &batch : batchesOf(items)) {
        if (!run.run(batch))
            break;
    }
    return run.succeeded();
}
}

bool runOnItems(const ItemList &items, const ItemJob &job, const ItemWork &work)
{
    JobFailures failures;
    const qsizetype succeeded = runBatches(items, job, work, failures);
    failures.tell(); // the panel is gone, and the views show what was done
    // True for an empty list, and false if items were passed over or the run ended early.
    return succeeded == items.size();
}
