#include "mediatools/ingest/ingestdownloads.h"

#include "core/files/fileengine.h"
#include "mediatools/ingest/capturefacts.h"
#include "mediatools/ingest/commonnumbers.h"
#include "metadata/client/helperpicture.h"
#include "platform/files.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <set>
#include <thread>

namespace {
struct Job {
    IngestFile file;
    QString folder;
    QString path; // the name reserved for the copy
    Result result = Result::Ok;
    bool isDone = false;
};

// Keeps only the last part of the name, so that a device can't write outside the destination folder.
QString safeName(const QString &reported)
{
    QString name = reported.sliced(reported.lastIndexOf('/') + 1);
    name.replace(QChar::ReplacementCharacter, '_'); // the reported name wasn't valid UTF-8
    return name == "." || name == ".." || name.contains(QChar(0)) ? QString() : name;
}
}

struct IngestDownloads::Private : platform::CopyObserver {
    Private(
        const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder, Progress &progress)
        : device(device)
        , files(files)
        , folderFor(std::move(folder))
        , progress(progress)
        , numbers(files)
    {
    }

    const IngestDevice::Ref device;
    const QList<IngestFile> files;
    const FolderFor folderFor;
    Progress &progress;
    std::atomic<quint64> bytesDone = 0;
    std::atomic<bool> isEnded = false;

    std::mutex mutex;
    std::condition_variable news;
    // Starts with the one that next() returns next; running jobs must not move in memory.
    std::deque<Job> jobs;
    qsizetype begun = 0; // the number of files whose job was created
    std::deque<Job *> waiting;
    std::set<QString> keptNames; // paths reserved for running copies
    CommonNumbers numbers;
    std::vector<std::thread> threads;
    std::set<QByteArray> lastingFolders; // folders known to be on the disk; used only by next()

    bool goesOnAfter(quint64 moreBytes) override
    {
        progress.setDone(bytesDone += moreBytes);
        return !isEnded && !progress.isCancelled();
    }

    void begin(const IngestFile &file);
    int makeLast(const QString &folder);
    void keepFreeName(Job &job);
    void run();
    void copy(Job &job);
};

void IngestDownloads::Private::begin(const IngestFile &file)
{
    Job job{file, folderFor(file)};
    job.result = desktopResult(makeLast(job.folder));
    const std::lock_guard lock(mutex);
    keepFreeName(job);
    jobs.push_back(std::move(job));
    waiting.push_back(&jobs.back());
    if (threads.size() < size_t(device->fetchesAtOnce()))
        threads.emplace_back([this] { run(); });
    news.notify_all();
}

// Flushes the parents of new folders. Otherwise, a power failure could remove the folder and the flushed
// files in it.
int IngestDownloads::Private::makeLast(const QString &folder)
{
    QByteArray path = fileSystemPath(folder);
    platform::FileId inner, outer;
    int error = platform::fileId(path, &inner, true);
    while (!error && lastingFolders.insert(path).second) {
        path = platform::folderOf(path);
        if (platform::fileId(path, &outer, true) != 0 || outer.device != inner.device)
            break;
        error = platform::flushFolder(path);
    }
    if (error)
        lastingFolders.clear();
    return error;
}

// Names are assigned in the order of the files, no matter which copy finishes first.
void IngestDownloads::Private::keepFreeName(Job &job)
{
    keptNames.erase(job.path);
    const QString name = safeName(job.file.name);
    const QString base = job.folder + '/' + name.first(extensionStart(name));
    const auto numbered = [&](int number, const QString &extension) {
        return (number ? base + ' ' + QString::number(number) : base) + safeName(extension);
    };
    const auto isTaken = [&](int number, const QString &extension) {
        const QString path = numbered(number, extension);
        platform::FileId taken;
        return keptNames.contains(path) || platform::fileId(fileSystemPath(path), &taken) == 0;
    };
    const int number = numbers.numberFor(job.file, isTaken);
    job.path = numbered(number, job.file.name.sliced(extensionStart(job.file.name)));
    keptNames.insert(job.path);
}

void IngestDownloads::Private::run()
{
    std::unique_lock lock(mutex);
    for (;;) {
        news.wait(lock, [this] { return isEnded || !waiting.empty(); });
        if (isEnded)
            return;
        Job &job = *waiting.front();
        waiting.pop_front();
        lock.unlock();
        copy(job);
        lock.lock();
        job.isDone = true;
        news.notify_all();
    }
}

void IngestDownloads::Private::copy(Job &job)
{
    if (safeName(job.file.name).isEmpty())
        job.result = Result::BadParameter;
    if (job.result != Result::Ok)
        return;
    for (;;) {
        job.result = goesOnAfter(0) ? device->fetch(job.file, job.path, *this) : Result(Result::Cancelled);
        if (job.result != Result::FileExistsAlready)
            break;
        const std::lock_guard lock(mutex); // another program has just taken the name
        keepFreeName(job);
    }
    if (job.result != Result::Ok)
        return;
    job.result = desktopResult(platform::flushFolder(fileSystemPath(job.folder)));
    if (job.result != Result::Ok)
        return feDeleteFileAtPath(job.path).logFailure("removing a copy that was not flushed");
    if (device->looksIntoFiles())
        return;
    const auto isWanted = [this] { return !isEnded; };
    withIdleHelper(
        isWanted, [&](crashGuardBlock &helper) { addCaptureFacts(job.path, helper, isWanted, &job.file); });
}

IngestDownloads::IngestDownloads(
    const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder, Progress &progress)
    : d(new Private(device, files, std::move(folder), progress))
{
}

IngestDownloads::~IngestDownloads()
{
    {
        const std::lock_guard lock(d->mutex);
        d->isEnded = true;
        d->news.notify_all();
    }
    for (std::thread &thread : d->threads)
        thread.join();
    for (const Job &job : d->jobs) {
        if (job.isDone && job.result == Result::Ok)
            feDeleteFileAtPath(job.path).logFailure("deleting a copy that is no longer needed");
    }
}

std::optional<IngestDownloads::Download> IngestDownloads::next()
{
    const qsizetype ahead = 2 * d->device->fetchesAtOnce();
    while (d->begun < d->files.size() && qsizetype(d->jobs.size()) < ahead)
        d->begin(d->files[d->begun++]);
    if (d->jobs.empty())
        return {};
    std::unique_lock lock(d->mutex);
    d->news.wait(lock, [this] { return d->jobs.front().isDone; });
    Job job = std::move(d->jobs.front());
    d->jobs.pop_front();
    d->keptNames.erase(job.path);
    return Download{job.file, job.result, job.result == Result::Ok ? job.path : QString()};
}
