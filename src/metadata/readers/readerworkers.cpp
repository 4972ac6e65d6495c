#include "metadata/readers/readerworkers.h"

#include "metadata/client/helperclient.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

namespace {
constexpr size_t mostJobs = 8192; // limit for files that wait behind one that takes minutes
constexpr std::chrono::seconds longestWait(1); // for a worker, even if only few files wait

size_t mostWorkers()
{
    static const size_t most = std::clamp(std::thread::hardware_concurrency(), 2u, 8u);
    return most;
}

struct Job {
    MediaFile file;
    std::optional<ReaderSettings> settings; // empty if there is nothing to read
    ReaderResult result;
    bool isReady = false;
};
}

struct ReaderWorkers::Private {
    ReaderContext &context;
    const Commit commit;
    const Read read;

    std::mutex mutex;
    std::condition_variable jobCame;
    std::condition_variable jobIsReady;
    // In the order in which they were added. Workers have pointers to the jobs, which stay valid when a deque
    // changes only at its ends.
    std::deque<Job> jobs;
    std::deque<Job *> waiting;
    std::vector<std::thread> threads;
    size_t toRead = 0; // number of jobs that need reading, including finished ones
    size_t idle = 0;
    bool ends = false;
    bool cancelled = false;

    void startWorkerIfWorthwhile();
    void startWorker();
    void work();
    void readOne(Job &job, crashGuardBlock &helper);
    void commitReady(std::unique_lock<std::mutex> &lock, size_t mostLeft);
};

// Until a new helper has started, another one reads several small files. If only a few files have changed,
// starting a helper for each of them would take longer and keep all processors busy.
void ReaderWorkers::Private::startWorkerIfWorthwhile()
{
    constexpr quint64 worthAStart = 8, bytesOfSmallFile = 1 << 20;
    if (threads.empty())
        return startWorker();
    quint64 effort = 0;
    for (const Job *job : waiting)
        effort += 1 + job->file.record.size() / bytesOfSmallFile;
    if (effort >= worthAStart)
        startWorker();
}

void ReaderWorkers::Private::startWorker()
{
    if (idle < waiting.size() && threads.size() < mostWorkers())
        threads.emplace_back([this] { work(); });
}

void ReaderWorkers::Private::readOne(Job &job, crashGuardBlock &helper)
{
    FileReading reading{job.file, *job.settings, context, helper};
    const ReaderAnswer answer = read(reading);
    const std::lock_guard lock(mutex);
    job.file.record = reading.record;
    job.result = std::move(reading.result);
    job.isReady = true;
    cancelled = cancelled || answer == ReaderAnswer::Cancelled;
}

void ReaderWorkers::Private::work()
{
    const CrashGuard helper =
        crashGuardInit([this] { return context.userDidCancel(); }, context.catalogedFolder());
    std::unique_lock lock(mutex);
    for (;;) {
        ++idle;
        jobCame.wait(lock, [this] { return ends || !waiting.empty(); });
        --idle;
        if (ends)
            return;
        Job *job = waiting.front();
        waiting.pop_front();
        lock.unlock();
        readOne(*job, *helper);
        jobIsReady.notify_one();
        lock.lock();
    }
}

void ReaderWorkers::Private::commitReady(std::unique_lock<std::mutex> &lock, size_t mostLeft)
{
    while (!jobs.empty() && !cancelled) {
        if (!jobs.front().isReady) {
            if (jobs.size() <= mostLeft)
                return;
            if (!jobIsReady.wait_for(lock, longestWait, [this] { return jobs.front().isReady || cancelled; }))
                startWorker();
            continue;
        }
        const Job job = std::move(jobs.front());
        jobs.pop_front();
        toRead -= job.settings.has_value();
        lock.unlock();
        commit(job.file, job.result);
        if (!job.result.thumbnail.isEmpty())
            context.showPicture(job.result.thumbnail);
        lock.lock();
    }
}

ReaderWorkers::ReaderWorkers(ReaderContext &context, Commit commit, Read read)
    : d(new Private{context, std::move(commit), std::move(read)})
{
}

ReaderWorkers::~ReaderWorkers()
{
    {
        const std::lock_guard lock(d->mutex);
        d->ends = true;
    }
    d->jobCame.notify_all();
    for (std::thread &thread : d->threads)
        thread.join();
}

void ReaderWorkers::add(const MediaFile &file, const ReaderSettings &settings)
{
    constexpr size_t jobsForEach = 16; // a slow file delays the commits after it, but not the other workers
    std::unique_lock lock(d->mutex);
    d->jobs.push_back({file, settings});
    d->waiting.push_back(&d->jobs.back());
    ++d->toRead;
    if (d->threads.size() < mostWorkers())
        d->startWorkerIfWorthwhile();
    d->jobCame.notify_one();
    // Only files that need reading count here, so that they are read in parallel even if there are just a few
    // among many others.
    while (d->toRead > mostWorkers() * jobsForEach && !d->cancelled)
        d->commitReady(lock, d->jobs.size() - 1);
    d->commitReady(lock, mostJobs);
}

void ReaderWorkers::add(const MediaFile &file, const ReaderResult &found)
{
    std::unique_lock lock(d->mutex);
    d->jobs.push_back({file, {}, found, true});
    d->commitReady(lock, mostJobs);
}

bool ReaderWorkers::finish()
{
    std::unique_lock lock(d->mutex);
    d->commitReady(lock, 0);
    return !d->cancelled;
}
