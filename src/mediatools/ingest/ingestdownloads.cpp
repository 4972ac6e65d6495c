/*
 * Copies files on several threads but finishes them one by one, in list order. next() begins a
 * limited number of jobs, waits for the first one and lets finish() give its copy the final name,
 * while run() fetches waiting jobs under hidden names. Names, numbers and folder flushes are
 * handled only on the thread that calls next(), so they need no lock; `waiting` and isDone are
 * guarded by the mutex. A job that can't be copied is queued all the same, so that its result is
 * returned in its turn.
 */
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
    // Without a slash, lastIndexOf() returns -1 and the whole name is kept. "a/../b.jpg" becomes
    // "b.jpg".
    QString name = reported.sliced(reported.lastIndexOf('/') + 1);
    name.replace(QChar::ReplacementCharacter, '_'); // the reported name wasn't valid UTF-8
    // An empty name makes begin() fail the job with BadParameter.
    return name == "." || name == ".." || name.contains(QChar(0)) ? QString() : name;
}

// One file on its way to its folder. `name` must stay declared before `copy`, because members are
// initialized in that order and the hidden path takes its extension from `name`.
struct Job {
    Job(const IngestFile &file, const QString &folder)
        : file(file)
        , folder(folder)
        , name(safeName(file.name))
        , copy(platform::hiddenNameBeside(fileSystemPath(folder + '/'))
              + fileSystemPath(name.sliced(extensionStart(name))))
    {
    }

    IngestFile file;
    const TargetFolder folder;
    const QString name;
    platform::UnfinishedFile copy;
    Result result = Result::Ok;
    bool isDone = false;
};
}

struct IngestDownloads::Private : platform::CopyObserver {
    Private(const IngestDevice::Ref &device, const QList<IngestFile> &files, FolderFor folder,
        Progress &progress, IngestPlan plan)
        : device(device)
        , files(files)
        , folderFor(std::move(folder))
        , progress(progress)
        , plan(std::move(plan))
        , numbers(files)
        , numbersOfNewNames(files)
    {
    }

    const IngestDevice::Ref device;
    const QList<IngestFile> files;
    const FolderFor folderFor;
    Progress &progress;
    const IngestPlan plan;
    std::atomic<quint64> bytesDone = 0;
    // Atomic, because goesOnAfter() reads it without the mutex during a copy.
    std::atomic<bool> isEnded = false;

    std::mutex mutex;
    std::condition_variable news;
    // `waiting` and the threads point to these jobs. In a deque, the others stay where they are
    // when one is added at the end or removed from the front.
    std::deque<Job> jobs; // starts with the one that next() returns next; used only by next()
    qsizetype begun = 0; // the number of files whose job was created
    std::deque<Job *> waiting;
    CommonNumbers numbers, numbersOfNewNames; // used only by next()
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
    bool isSameAs(const Job &job, const QString &path) const;
    QString usableCopyOf(const Job &job) const;
    int finish(Job &job, Download *download);
    int giveName(Job &job, const QString &name, CommonNumbers &numbers, Download *download);
};

void IngestDownloads::Private::begin(const IngestFile &file)
{
    Job &job = jobs.emplace_back(file, folderFor(file));
    job.result = job.name.isEmpty() ? int(Result::BadParameter) : desktopResult(makeLast(job.folder.path()));
    const std::lock_guard lock(mutex);
    waiting.push_back(&job);
    // Threads are started as files arrive: if the device allows 4 fetches at once, 2 files start 2
    // threads, and 10 files start 4.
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
    // Goes up until a folder is already known or its parent is on another device. For a new a/b/c
    // on a disk mounted at a, this flushes b and then a. The innermost folder itself is flushed by
    // finish(), after the copy got its name.
    while (!error && lastingFolders.insert(path).second) {
        path = platform::folderOf(path);
        if (platform::fileId(path, &outer, true) != 0 || outer.device != inner.device)
            break;
        error = platform::flushFolder(path);
    }
    // Folders were inserted before their parents were flushed. Forgetting them all makes the next
    // file try again.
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
        // The reference stays valid without the lock, because next() removes a job only after
        // isDone is set.
        Job &job = *waiting.front();
        waiting.pop_front();
        lock.unlock();
        copy(job);
        lock.lock();
        job.isDone = true;
        // next() and idle threads wait for the same condition. Waking just one could wake an idle
        // thread and leave next() asleep.
        news.notify_all();
    }
}

void IngestDownloads::Private::copy(Job &job)
{
    if (job.result != Result::Ok)
        return;
    const QString path = fileNameText(job.copy.path());
    // Asks with 0 bytes whether to go on, so that jobs still waiting after a cancellation don't
    // start a fetch.
    job.result = goesOnAfter(0) ? device->fetch(job.file, path, *this) : Result(Result::Cancelled);
    if (job.result != Result::Ok || device->looksIntoFiles())
        return;
    const auto isWanted = [this] { return !isEnded; };
    withIdleHelper(
        isWanted, [&](crashGuardBlock &helper) { addCaptureFacts(path, helper, isWanted, &job.file); });
}

// Whether the import can use this file instead of the new copy.
bool IngestDownloads::Private::isSameAs(const Job &job, const QString &path) const
{
    // The original doesn't count as a copy. Otherwise, giveName() would drop the new copy and
    // return the source file as the imported one.
    return !plan.changesCopies && !device->isOriginal(job.file, path)
        && feHasCopy(fileNameText(job.copy.path()), path, [](quint64) { return true; });
}

// Returns the path of a copy in the folder, perhaps under another name; null if there is none.
QString IngestDownloads::Private::usableCopyOf(const Job &job) const
{
    if (!plan.earlier)
        return {};
    const auto [state, path] = plan.earlier->find(job.file, job.folder.path());
    if (path.isNull())
        return {};
    const bool isUnfinished = state == ImportedCopies::State::Unfinished;
    // An unfinished copy is accepted without comparing it, but only if the plan finishes copies.
    // In other cases, the file must have the same contents.
    const bool isUsable = (isUnfinished && plan.finishesCopies) || isSameAs(job, path);
    // giveName() compares paths as text, so the found name is appended to the job's own spelling
    // of the folder.
    return isUsable ? job.folder.path() + path.sliced(path.lastIndexOf('/')) : QString();
}

// If the new name is impossible, the copy keeps the file's own.
int IngestDownloads::Private::finish(Job &job, Download *download)
{
    if (plan.nameFor) {
        download->newName = plan.nameFor(job.file, fileNameText(job.copy.path()));
        download->renaming = desktopResult(giveName(job, download->newName, numbersOfNewNames, download));
    }
    const bool hasName = plan.nameFor && download->renaming == Result::Ok;
    // Also runs after a failed renaming, with separate numbers for the files' own names.
    // `renaming` keeps the reason for the caller.
    int error = hasName ? 0 : giveName(job, job.name, numbers, download);
    if (error)
        return error;
    error = platform::flushFolder(fileSystemPath(job.folder.path()));
    // The new name may not be on the disk yet, so the copy is removed and the file reported as
    // failed. A file that was there before is left alone.
    if (error && !download->wasThere) {
        feDeleteFileAtPath(download->path).logFailure("removing a copy that was not flushed");
        job.copy.wasNotFlushed();
    }
    return error;
}

int IngestDownloads::Private::giveName(
    Job &job, const QString &name, CommonNumbers &commonNumbers, Download *download)
{
    constexpr int mostNumbersOfNewNames = 100;
    if (!job.folder.isThere())
        return ENOENT;
    const QString wanted = feAcceptedPath(job.folder.path() + '/' + name);
    const QString start = wanted.first(extensionStart(wanted)), suffix = wanted.sliced(start.size());
    // Number 0 means no number: "a.jpg", then "a 1.jpg", "a 2.jpg".
    const auto numbered = [&](int number, const QString &suffix) {
        return start + (number ? ' ' + QString::number(number) : QString()) + suffix;
    };
    const auto isTaken = [&](int number, const QString &extension) {
        platform::FileId taken;
        return platform::fileId(fileSystemPath(numbered(number, safeName(extension))), &taken) == 0;
    };
    QString there = usableCopyOf(job);
    // Also notes the path in `there`, which decides after numberFor() whether the new copy is
    // needed at all.
    const auto isThere = [&](int number) {
        const QString path = numbered(number, suffix);
        if (path != there && !isSameAs(job, path))
            return false;
        there = path;
        return true;
    };
    int number = commonNumbers.numberFor(job.file, isTaken, isThere);
    if (!there.isNull()) {
        download->path = there;
        download->wasThere = true;
        job.copy.giveUp();
        return 0;
    }
    // Starts as EEXIST so that the loop is entered. If another program takes the name in the
    // meantime, the next number is tried. New names stop after 100: if numberFor() returns 101,
    // nothing is tried, and finish() falls back to the file's own name.
    int error = EEXIST;
    while (error == EEXIST && (name == job.name || number <= mostNumbersOfNewNames)) {
        download->path = numbered(number++, suffix);
        // Recorded while the copy still has its hidden name, and again for each number, because
        // the path changes. A failure is only logged.
        if (plan.earlier)
            ImportedCopies::add(job.file, fileNameText(job.copy.path()), download->path)
                .logFailure("remembering where an imported file is saved");
        error = platform::renameNoReplace(job.copy.path(), fileSystemPath(download->path));
    }
    return error;
}

IngestDownloads::IngestDownloads(const IngestDevice::Ref &device, const QList<IngestFile> &files,
    FolderFor folder, Progress &progress, IngestPlan plan)
    : d(new Private(device, files, std::move(folder), progress, std::move(plan)))
{
}

IngestDownloads::~IngestDownloads()
{
    {
        // Setting this under the mutex ensures that no thread misses it between its check and its
        // wait. A running fetch learns of it from goesOnAfter().
        const std::lock_guard lock(d->mutex);
        d->isEnded = true;
        d->news.notify_all();
    }
    // The threads use the jobs and other members, so they must have ended before the copies are
    // given up.
    for (std::thread &thread : d->threads)
        thread.join();
    for (Job &job : d->jobs)
        job.copy.giveUp();
}

std::optional<IngestDownloads::Download> IngestDownloads::next()
{
    // Finished copies that weren't returned yet count, too. With 4 fetches at once, at most 8 jobs
    // exist, however slow the caller is.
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
    // Copied only now, because the thread may have added capture facts to job.file until isDone
    // was set.
    Download download{job.file, job.result, {}};
    if (download.result == Result::Ok)
        download.result = desktopResult(d->finish(job, &download));
    if (download.result != Result::Ok)
        job.copy.giveUp();
    d->jobs.pop_front();
    return download;
}
