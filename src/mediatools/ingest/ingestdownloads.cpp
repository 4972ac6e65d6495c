#include "mediatools/ingest/ingestdownloads.h"

#include "core/files/acceptedpath.h"
#include "core/files/copycheck.h"
#include "core/files/fileengine.h"
#include "core/files/targetfolder.h"
#include "mediatools/ingest/capturefacts.h"
#include "mediatools/ingest/commonnumbers.h"
#include "metadata/client/helperpicture.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"

#include <cerrno>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <set>
#include <thread>

namespace {
// Keeps only the last part of the name, so that a device can't write outside the destination folder.
QString safeName(const QString &reported)
{
    QString name = reported.sliced(reported.lastIndexOf('/') + 1);
    name.replace(QChar::ReplacementCharacter, '_'); // the reported name wasn't valid UTF-8
    return name == "." || name == ".." || name.contains(QChar(0)) ? QString() : name;
}

struct Job {
    Job(const IngestFile &file, const QString &folder)
        : file(file)
        , folder(folder)
        , name(safeName(file.name))
        , suffix(name.sliced(extensionStart(name)))
        , copy(platform::hiddenNameBeside(fileSystemPath(folder + '/')) + fileSystemPath(suffix))
    {
    }

    IngestFile file;
    const TargetFolder folder;
    const QString name, suffix;
    platform::UnfinishedFile copy;
    Result result = Result::Ok;
    bool isDone = false;
};
}

struct IngestDownloads::Private : platform::CopyObserver {
    Private(const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder,
        Progress &progress, IngestLeftovers leftovers)
        : device(device)
        , files(files)
        , folderFor(std::move(folder))
        , progress(progress)
        , leftovers(std::move(leftovers))
        , numbers(files)
    {
    }

    const IngestDevice::Ref device;
    const QList<IngestFile> files;
    const FolderFor folderFor;
    Progress &progress;
    const IngestLeftovers leftovers;
    std::atomic<quint64> bytesDone = 0;
    std::atomic<bool> isEnded = false;

    std::mutex mutex;
    std::condition_variable news;
    std::deque<Job> jobs; // starts with the one that next() returns next; used only by next()
    qsizetype begun = 0; // the number of files whose job was created
    std::deque<Job *> waiting;
    CommonNumbers numbers; // used only by next()
    std::vector<std::thread> threads;
    std::set<QByteArray> lastingFolders; // folders known to be on the disk; used only by next()

    bool goesOnAfter(quint64 moreBytes) override
    {
        progress.setDone(bytesDone += moreBytes);
        return !isEnded && !progress.isCancelled();
    }

    void begin(const IngestFile &file);
    int makeLast(const QString &folder);
    void run();
    void copy(Job &job);
    bool isCopyOf(const Job &job, const QString &path) const;
    int giveName(Job &job, Download *download);
};

void IngestDownloads::Private::begin(const IngestFile &file)
{
    Job &job = jobs.emplace_back(file, folderFor(file));
    job.result = job.name.isEmpty() ? int(Result::BadParameter) : desktopResult(makeLast(job.folder.path()));
    const std::lock_guard lock(mutex);
    waiting.push_back(&job);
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
    if (job.result != Result::Ok)
        return;
    const QString path = fileNameText(job.copy.path());
    job.result = goesOnAfter(0) ? device->fetch(job.file, path, *this) : Result(Result::Cancelled);
    if (job.result != Result::Ok || device->looksIntoFiles())
        return;
    const auto isWanted = [this] { return !isEnded; };
    withIdleHelper(
        isWanted, [&](crashGuardBlock &helper) { addCaptureFacts(path, helper, isWanted, &job.file); });
}

// False for the file on the device itself, since people can import into the folder that they import from.
bool IngestDownloads::Private::isCopyOf(const Job &job, const QString &path) const
{
    platform::FileId original, there;
    const QByteArray source = fileSystemPath(device->folder()) + '/' + job.file.path;
    const bool isOriginal = platform::fileId(source, &original, true) == 0
        && platform::fileId(fileSystemPath(path), &there, true) == 0 && there.sameFile(original);
    return !isOriginal && feHasCopy(fileNameText(job.copy.path()), path, [](quint64) { return true; });
}

int IngestDownloads::Private::giveName(Job &job, Download *download)
{
    if (!job.folder.isThere())
        return ENOENT;
    const QString start = feAcceptedPath(job.folder.path() + '/' + job.name).chopped(job.suffix.size());
    const auto numbered = [&](int number, const QString &suffix) {
        return start + (number ? ' ' + QString::number(number) : QString()) + suffix;
    };
    const auto isTaken = [&](int number, const QString &extension) {
        platform::FileId taken;
        return platform::fileId(fileSystemPath(numbered(number, safeName(extension))), &taken) == 0;
    };
    const QString leftover = leftovers.find ? leftovers.find(job.file, job.folder.path()) : QString();
    const auto isThere = [&](int number) {
        const QString path = numbered(number, job.suffix);
        download->wasThere = path == leftover || (leftovers.includeAnyCopy && isCopyOf(job, path));
        return download->wasThere;
    };
    int number = numbers.numberFor(job.file, isTaken, isThere);
    download->path = leftover.isNull() ? numbered(number, job.suffix) : leftover;
    download->wasThere |= !leftover.isNull();
    if (download->wasThere) {
        job.copy.giveUp();
        return platform::flushFolder(fileSystemPath(job.folder.path()));
    }
    int error = EEXIST;
    for (; error == EEXIST; ++number) {
        download->path = numbered(number, job.suffix);
        if (leftovers.remember)
            leftovers.remember(job.file, fileNameText(job.copy.path()), download->path);
        error = platform::renameNoReplace(job.copy.path(), fileSystemPath(download->path));
    }
    if (error)
        return error;
    error = platform::flushFolder(fileSystemPath(job.folder.path()));
    if (error) {
        feDeleteFileAtPath(download->path).logFailure("removing a copy that was not flushed");
        job.copy.wasNotFlushed();
    }
    return error;
}

IngestDownloads::IngestDownloads(const IngestDevice::Ref &device, const QList<IngestFile> &files,
    FolderFor folder, Progress &progress, IngestLeftovers leftovers)
    : d(new Private(device, files, std::move(folder), progress, std::move(leftovers)))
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
    for (Job &job : d->jobs)
        job.copy.giveUp();
}

std::optional<IngestDownloads::Download> IngestDownloads::next()
{
    const qsizetype ahead = 2 * d->device->fetchesAtOnce();
    while (d->begun < d->files.size() && qsizetype(d->jobs.size()) < ahead)
        d->begin(d->files[d->begun++]);
    if (d->jobs.empty())
        return {};
    Job &job = d->jobs.front();
    {
        std::unique_lock lock(d->mutex);
        d->news.wait(lock, [&] { return job.isDone; });
    }
    Download download{job.file, job.result, {}};
    if (download.result == Result::Ok)
        download.result = desktopResult(d->giveName(job, &download));
    if (download.result != Result::Ok)
        job.copy.giveUp();
    d->jobs.pop_front();
    return download;
}
