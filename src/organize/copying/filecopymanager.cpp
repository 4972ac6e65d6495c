/*
 * Copies queued files one at a time. copyFiles adds jobs and, if no run exists, starts
 * checkForNextFile, which works on the main thread: it checks the folder, finds the source,
 * settles the name and hands one job to the worker. The worker sends its result back to the main
 * thread, which calls checkForNextFile again. When the list is empty or people have cancelled,
 * clearProgress ends the run and reports. Both threads share the Run object, but take turns with
 * its sets; only the list of failures and the amounts left can change from both sides during a
 * copy.
 */
#include "organize/copying/filecopymanager.h"

#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itempaths.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/copysource.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/realitem.h"
#include "catalog/items/selectedfiles.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/passingnotes.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/resulttext.texts.h"
#include "core/feedback/sounds.h"
#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "core/files/sidecarstocopy.h"
#include "core/files/targetfolder.h"
#include "core/text/common.texts.h"
#include "metadata/ondisk/finderitem.h"
#include "organize/copying/copying.texts.h"
#include "organize/copying/copynames.h"
#include "organize/copying/copyprogress.h"

#include <QSet>
#include <QUrl>
#include <cerrno>
#include <mutex>

namespace {
// Collects files that weren't copied, and logs each of them. At the end, people see those that no alert has
// mentioned yet. Can be used on any thread.
class FilesNotCopied {
public:
    // Already still counts and logs the file, but doesn't bring up the closing alert.
    enum class Told { Already, AtTheEnd };

    void add(const QString &path, const QString &reason, Told told = Told::AtTheEnd)
    {
        TavForceLog(formatText("not copied: %@  (%@)", {path, reason}));
        const std::lock_guard lock(m_mutex);
        ++m_count;
        // Only the first such file is kept, because the alert has room for one example. As long as
        // this is null, no closing alert is needed.
        if (told == Told::AtTheEnd && m_firstUntold.isNull())
            m_firstUntold = path + '\n' + reason;
    }

    // Reads the count without the lock, so call this only while no copy is running.
    QString number() const { return m_count == 1 ? Text::OneFileNotCopied() : Text::FilesNotCopied(m_count); }
    std::optional<Alert> closingAlert() const // show this after the last copy
    {
        if (m_firstUntold.isNull())
            return {};
        // A single file is named in full by the alert itself. With more, the log is the only place
        // that has all names.
        const QString more = m_count == 1 ? QString() : "\n\n" + Text::LogNamesFilesNotCopied();
        return Alert{number(), m_firstUntold + more, {}};
    }

private:
    std::mutex m_mutex;
    qsizetype m_count = 0;
    QString m_firstUntold;
};

QString whyNotCopied(const QString &source, Result error)
{
    if (error == EINVAL && fePathIsFolder(source))
        return Text::FolderIntoItself();
    // The same result can come from a source that can't be read, so look at the source before
    // speaking of write permission.
    if (error == Result::NoWritePermission && !feCanReadFileContents(source))
        return Text::MayNotBeRead();
    return error == ENOTSUP ? Text::PipeOrDevice() : resultText(error);
}

// Files in a disk image become available only after someone has asked for their path.
void unpackSidecars(const VextalItem &member)
{
    const RealItem real(member);
    const ItemReader file(real.catID, real.catItemID);
    if (!file)
        return;
    const QString name = file.nameOnDisk();
    std::vector<quint32> sidecars;
    // Looks for sidecars by name in the catalog, among the items in the same folder, because they
    // may not be on the disk yet.
    for (const quint32 id : file.snapshot().children(file.parent())) {
        if (mayBeSidecarToCopy(ItemReader(file.snapshot(), id).nameOnDisk(), name))
            sidecars.push_back(id);
    }
    // The returned path isn't needed; asking for it is what makes the file available.
    for (const quint32 id : sidecars)
        dbGetCatalogItemPath(real.catID, id, PathOption::MountDiskImages);
}
}

// While a file is being copied, only the worker thread may use the sets.
struct TavFileCopyManager::Run : CopyProgress {
    bool mayLeaveOut(const QByteArray &path, int error) override
    {
        // Answering true lets the copy go on, so one file that can't be copied doesn't end the
        // copy of a whole folder.
        const QString source = fileNameText(path);
        notCopied.add(source, whyNotCopied(source, desktopResult(error)));
        return true;
    }

    Result copyWithSidecars(const fileCopyJob &job, const CopySource &source);
    Result noteFailure(const QString &path, Result result);
    void goToDiskOf(quint32 catalog);
    void endDisk();

    FileFinder finder;
    quint32 catalog = 0; // of the current job
    FilesNotCopied notCopied;
    QMap<QString, qsizetype>
        arrived; // the number of copied items, without their sidecars; the key is the folder
    // Pairs of a source file on the current disk and its destination folder.
    QSet<std::pair<QString, QString>> copied;
    // Also pairs: sidecars whose name was taken by a different file, and files that people were asked about.
    QSet<std::pair<QString, QString>> displacedSidecars, askedAbout;
    QSet<QString> copies; // in lowercase, because memory cards and USB sticks don't distinguish case
    bool hasToldOfMissingFile = false;
};

// Hands the result back unchanged, so that callers can note and return it in one step. Cancelling
// isn't a failure and isn't listed.
Result TavFileCopyManager::Run::noteFailure(const QString &path, Result result)
{
    using Told = FilesNotCopied::Told;
    // These two make the main thread give up the folder with an alert of its own, so the closing
    // alert needn't repeat them.
    const bool endsCopy = result == Result::OutOfSpace || result == Result::NoSuchVolume;
    if (result != Result::Ok && result != Result::Cancelled)
        notCopied.add(path, whyNotCopied(path, result), endsCopy ? Told::Already : Told::AtTheEnd);
    return result;
}

// Returns Result::NoSuchVolume if the target folder is gone.
Result TavFileCopyManager::Run::copyWithSidecars(const fileCopyJob &job, const CopySource &source)
{
    const QString &folder = job.destinationFolderPath;
    const QString &name = job.altName;
    const QString copy = folder + '/' + name;
    const auto goesOn = [this](quint64) { return !isCancelled(); };
    SidecarsToCopy sidecars(sidecarsToCopy(source.path()), source.path(), copy, job.replaces, goesOn);
    // Stays like this if the chosen folder is gone, so nothing is written to whatever is at its
    // path now.
    Result error = Result::NoSuchVolume;
    if (job.target->isThere())
        error = source.copyTo(copy, job.replaces, *this);
    // A disk that is removed during the copy can cause all kinds of errors, so ask for the folder
    // again. Cancelled stays, because then people ended the copy themselves.
    if (error && error != Result::Cancelled && !job.target->isThere())
        error = Result::NoSuchVolume;
    if (error)
        return noteFailure(source.path(), error);
    // settleName reads both sets for later jobs: `copied` to leave out a source that is already in
    // the folder, `copies` to tell files of this run from files that were there before.
    copied.insert({source.path(), folder});
    copies.insert(copy.toLower());
    ++arrived[folder];
    const auto copySidecar = [&](const QString &sidecar, const QString &path) {
        platform::CopyObserver unstoppable; // ignores Cancel, so that a copied photo always gets its sidecars
        return source.sidecar(sidecar).copyTo(path, false, unstoppable);
    };
    for (const auto &[sidecar, path, result] : sidecars.follow(copySidecar)) {
        // Not a failure yet, because the sidecar can also be a job of its own later, and then
        // people are asked about its name. endDisk lists those that remain.
        if (result == Result::FileExistsAlready) {
            displacedSidecars.insert({sidecar, folder});
        } else if (noteFailure(sidecar, result) == Result::Ok) {
            copied.insert({sidecar, folder});
            copies.insert(path.toLower());
        } else if (result == Result::OutOfSpace) {
            // The photo has arrived and is counted, but the caller must learn that the disk is
            // full to give up the folder's waiting jobs. Other failures of a sidecar are only
            // noted.
            return result;
        }
    }
    return Result::Ok;
}

// The next disc in the same drive can have other files with the same paths.
void TavFileCopyManager::Run::goToDiskOf(quint32 next)
{
    // Bring the medium first: only afterwards is it clear whether the previous one had to make
    // room for it. If both stay mounted, the sets remain valid and still prevent duplicates.
    finder.bringMedium(next);
    if (catalog && ask<Volumes>()->mountedPath(catalog).isNull())
        endDisk();
    catalog = next;
}

void TavFileCopyManager::Run::endDisk()
{
    // Leaves out sidecars that people have decided about or that were copied later as jobs of
    // their own. If a.xmp and b.xmp were displaced and people were asked about b.xmp, only a.xmp
    // is listed.
    for (const auto &[sidecar, folder] : displacedSidecars - askedAbout - copied)
        notCopied.add(sidecar, Text::OtherSidecarStays());
    // `copies` is kept, because it holds paths in the destination folders, which don't depend on
    // the source disk.
    displacedSidecars = askedAbout = copied = {};
}

TavFileCopyManager &TavFileCopyManager::singleton()
{
    // This is never deleted, so the destructor doesn't wait for the worker at exit. The observer
    // of Quitting does that.
    static auto *const manager = new TavFileCopyManager;
    return *manager;
}

TavFileCopyManager::TavFileCopyManager()
{
    Notifications &center = Notifications::center();
    for (const auto &name : {Notify::ItemDeleted, Notify::CatalogUpdated}) {
        center.observe(name, &m_observer, [this](const pmrToken &item) {
            if (item.theClass == ItemClass::Catalog)
                removeAllJobsFromCatalog(item.catID);
        });
    }
    center.observe(Notify::DatabaseWillLoad, &m_observer, [this] {
        // Without a run the list is empty, so neither removeJobs nor this loop touches the null
        // m_run.
        for (const QString &name : removeJobs([](const fileCopyJob &) { return true; }))
            m_run->notCopied.add(name, Text::CatalogChangedBeforeCopy());
    });
    center.observe(Notify::Quitting, &m_observer, [this] { stopAndWait(); });
}

// Has to be here, because unique_ptr needs the complete Run to delete it.
TavFileCopyManager::~TavFileCopyManager() = default;

quint32 TavFileCopyManager::progressID() const
{
    return m_run ? m_run->id() : 0;
}

bool TavFileCopyManager::canCopy(const VextalItem &item)
{
    const RealItem real(item);
    if (!real.isItem())
        return real.isCatalog() && !isCloudCatalog(real.catID) && !item.isAudioCD();
    if (item.isMetaCatalogItem())
        return !item.fileIsInsideArchive();
    return !item.isAudioTrack() && !answersPathOfArchive(ItemReader(real.catID, real.catItemID));
}

void TavFileCopyManager::copyFiles(const ItemList &items, const QString &folder)
{
    // All jobs of this call share one record of the folder as it is now. The worker asks it before
    // and after copying.
    const auto target = std::make_shared<const TargetFolder>(folder);
    const bool isCopying = m_run != nullptr;
    if (!isCopying)
        m_run = std::make_unique<Run>();
    quint64 bytes = 0;
    qint64 files = 0;
    {
        // The block ends these reads before checkForNextFile, which can wait for people's answers.
        const ManyItemReads reads;
        // Jobs run in this order and each asks for its medium, so items of one disk stay together.
        for (const ItemRef &item : diskByDisk(items)) {
            if (!canCopy(*item)) {
                m_run->notCopied.add(item->name(),
                    item->fileIsInsideArchive() ? Text::MemberNotCopied() : Text::KindNotCopied());
                continue;
            }
            m_openJobWorklist.push_back({.sourceItem = item->realCatItem(),
                .destinationFolderPath = folder,
                .target = target,
                .name = item->name(),
                .catalog = item->catalogID(),
                .size = RealItem(*item).isCatalog() ? feGetFileSize(item->currentPath(false))
                                                    : item->size().value_or(0)});
            bytes += m_openJobWorklist.back().size;
            ++files;
        }
    }
    m_waitingBytes += bytes;
    // checkForNextFile is already at work or will be called after the current copy, and finds the
    // new jobs in the list. Starting it here would make two copies run at once.
    if (isCopying)
        return m_run->changeRest(qint64(bytes), files);
    // Also needed if no job was added: then this goes straight to clearProgress, which tells
    // people why.
    checkForNextFile();
}

QStringList TavFileCopyManager::removeJobs(const std::function<bool(const fileCopyJob &)> &which)
{
    QStringList names;
    std::erase_if(m_openJobWorklist, [&](const fileCopyJob &job) {
        if (!which(job))
            return false;
        names << job.name;
        // The sum and the progress must change together with the list. Jobs exist only during a
        // run, so m_run isn't null here.
        m_waitingBytes -= job.size;
        m_run->changeRest(-qint64(job.size), -1);
        return true;
    });
    return names;
}

void TavFileCopyManager::removeAllJobsForTargetFolder(const QString &folder)
{
    const auto goesThere = [&](const fileCopyJob &job) { return job.destinationFolderPath == folder; };
    for (const QString &name : removeJobs(goesThere))
        m_run->notCopied.add(name, folder, FilesNotCopied::Told::Already);
}

void TavFileCopyManager::removeAllJobsFromCatalog(quint32 catalog)
{
    for (const QString &name : removeJobs([=](const fileCopyJob &job) { return job.catalog == catalog; }))
        m_run->notCopied.add(name, Text::CatalogChangedBeforeCopy());
}

// While a question is open, jobs can be added and removed. So remove a job from the list before asking about
// it.
void TavFileCopyManager::checkForNextFile()
{
    // Every `continue` below leaves a changed list behind, otherwise the loop would try the same
    // job forever.
    while (!m_openJobWorklist.empty() && !m_run->isCancelled()) {
        // If the answer is false, giveUpFolder has already removed this job along with the others
        // for its folder.
        if (!canWriteInto(m_openJobWorklist.front()))
            continue;
        // Keep the job in the list while asking for its medium, so that an update of the catalog can remove
        // it.
        const ItemRef next = m_openJobWorklist.front().sourceItem;
        if (RealItem(*next).isItem())
            m_run->goToDiskOf(next->catalogID());
        // Waiting for the medium gives updates time to remove the job. If a different one is in
        // front now, start again, because its folder and medium haven't been checked.
        if (m_openJobWorklist.empty() || m_openJobWorklist.front().sourceItem != next)
            continue;

        fileCopyJob job = std::move(m_openJobWorklist.front());
        m_openJobWorklist.pop_front();
        // The job no longer counts as waiting; copyOneFile adds its size again for the bar.
        m_waitingBytes -= job.size;
        if (job.sourceItem->isMetaCatalogItem() && queueFrames(job))
            continue;
        const QString path = findSource(job);
        if (path.isNull())
            continue;
        const CopySource source(*job.sourceItem, path);
        // Must come before settleName, because a numbered name has to be free for the sidecars
        // too, and they are looked up on the disk.
        if (job.sourceItem->fileIsInsideArchive())
            unpackSidecars(*job.sourceItem);
        // Leaves the loop while the worker copies. Its result calls this method again.
        if (settleName(job, path))
            return copyOneFile(job, source);
    }
    clearProgress();
}

bool TavFileCopyManager::canWriteInto(const fileCopyJob &job)
{
    // A copy, not a reference: giveUpFolder removes the job that `job` refers to and then still
    // uses the folder.
    const QString folder = job.destinationFolderPath;
    const bool exists = feLeadsToFolder(folder);
    if (exists && feCanWrite(folder))
        return true;
    giveUpFolder(folder, exists ? Text::FolderTakesNoFiles() : Text::FolderDoesNotExist(folder));
    return false;
}

// Copies the frames of an image sequence one by one. Returns false if there are none.
bool TavFileCopyManager::queueFrames(const fileCopyJob &sequence)
{
    std::vector<fileCopyJob> frames;
    for (const QString &path : filesForOthers(*sequence.sourceItem)) {
        // The frame keeps the folder, the catalog and the earlier answers, so "the same for all
        // files" also holds for frames, and an update of the catalog removes them too.
        fileCopyJob frame = sequence;
        frame.sourceItem = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
        frame.name = frame.sourceItem->name();
        frame.size = frame.sourceItem->size().value_or(0);
        m_waitingBytes += frame.size;
        frames.push_back(std::move(frame));
    }
    // Puts them in front and in their order, so the sequence is finished before other jobs get
    // their turn.
    m_openJobWorklist.insert(m_openJobWorklist.begin(), frames.begin(), frames.end());
    return !frames.empty();
}

// Shows an alert only for the first missing file, because there may be thousands.
QString TavFileCopyManager::findSource(const fileCopyJob &job)
{
    const QString path = m_run->finder.path(*job.sourceItem);
    if (hasOtherFile(*job.sourceItem, path)) {
        m_run->notCopied.add(path, resultText(Result::AnotherFile));
        return {};
    }
    if (feFileExists(path))
        return path;
    const QString reason = resultText(Result::FileNotFound, path);
    if (path.isNull()) {
        // There is no path to show, so use the name from the time when the job was added.
        m_run->notCopied.add(job.name, Text::MediumNotThere());
    } else if (std::exchange(m_run->hasToldOfMissingFile, true)) {
        // exchange sets the flag and returns its old value: the first missing file gets the alert
        // below, later ones are left to the closing alert.
        m_run->notCopied.add(path, reason);
    } else {
        m_run->notCopied.add(path, reason, FilesNotCopied::Told::Already);
        displayMessageAndInformation(reason, path);
    }
    return {};
}

// Returns false if there is nothing to copy.
bool TavFileCopyManager::settleName(fileCopyJob &job, const QString &source)
{
    const QString &folder = job.destinationFolderPath;
    if (m_run->copied.contains({source, folder})) // as a sidecar, or from another catalog
        return false;
    const QString target = feAcceptedPath(folder + '/' + lastNameOf(source));
    // The accepted path can have a different name than the source, so take the copy's name from
    // there.
    job.altName = lastNameOf(target);
    if (!feFileExists(target))
        return true;
    if (m_run->copies.contains(target.toLower())) { // by a different file from another folder
        // No question, because the file in the way is from this run. If two folders each have an
        // a.jpg, the second one becomes "a 1.jpg".
        job.altName = nameForKeepingBoth(source, folder);
        return true;
    }
    // People can have a second copy beside the file, but the file can't replace itself.
    const bool isItself = platform::isCopyOntoItself(fileSystemPath(source), fileSystemPath(target));
    // The third button is Replace. People who chose it for all files gain nothing from a file that
    // would replace itself, so leave it out silently.
    if (isItself && job.forFiles == AlertAnswer::ThirdButton)
        return false;
    // Tells endDisk that people know about this file, even if it was a displaced sidecar before.
    m_run->askedAbout.insert({source, folder});
    const bool canReplace = !isItself && !fePathIsFolder(source) && !fePathIsFolder(target);
    const int answer = askAboutName(job, source, target, canReplace);
    if (answer == AlertAnswer::SecondButton)
        job.altName = nameForKeepingBoth(source, folder);
    job.replaces = answer == AlertAnswer::ThirdButton;
    // With any other answer the existing file stays and the job is dropped.
    return job.replaces || answer == AlertAnswer::SecondButton;
}

// People who keep existing files may still want the new files in a folder. So an answer about files doesn't
// count for folders.
int TavFileCopyManager::askAboutName(
    const fileCopyJob &job, const QString &source, const QString &taken, bool canReplace)
{
    const bool isFolder = fePathIsFolder(source);
    const auto forAll = isFolder ? &fileCopyJob::forFolders : &fileCopyJob::forFiles;
    const int known = job.*forAll;
    // An earlier Replace can't be used where replacing is impossible, for example if a folder has
    // the name of the file. Then people are asked again, without that button.
    if (known && (canReplace || known != AlertAnswer::ThirdButton))
        return known;
    const auto goesThere = [&](const fileCopyJob &other) {
        return other.destinationFolderPath == job.destinationFolderPath;
    };
    AlertCheckBox sameForOthers{isFolder ? Text::SameForWaitingFolders() : Text::SameForWaitingFiles()};
    Alert question = {Text::ItemNamedExists(lastNameOf(taken)), job.destinationFolderPath,
        {isFolder ? Text::SkipFolder() : Text::KeepExisting(), Text::KeepBoth()}};
    if (isFolder)
        question.information += "\n\n" + Text::NothingFromSkippedFolder();
    if (canReplace)
        question.buttons << Text::Replace();
    if (std::ranges::any_of(m_openJobWorklist, goesThere))
        question.checkBox = &sameForOthers;
    const int answer = runAlert(question);
    // Goes through the list only after the answer, so jobs that were added while the question was
    // open get it too.
    for (fileCopyJob &other : m_openJobWorklist) {
        if (sameForOthers.isChecked && goesThere(other))
            other.*forAll = answer;
    }
    return answer;
}

void TavFileCopyManager::copyOneFile(const fileCopyJob &job, const CopySource &source)
{
    m_run->open(Text::CopyTitle(), {}, Text::Stop); // not earlier, because it would cover the first questions
    // The job has already left the list, so add its size and count it as one more file.
    m_run->setRest(m_waitingBytes + job.size, m_openJobWorklist.size() + 1);
    // Captures copies of the job and the source, because those of checkForNextFile are gone when
    // the worker runs.
    m_worker.start([this, job, source] {
        const Result result = m_run->copyWithSidecars(job, source);
        RunLoop::onMain(
            [this, result, folder = job.destinationFolderPath] {
                // Removes the folder's jobs before the next one is taken. Jobs for other folders
                // continue.
                if (result == Result::OutOfSpace)
                    errDestinationFull(folder);
                else if (result == Result::NoSuchVolume)
                    giveUpFolder(folder, Text::ReasonFolderIsGone(folder));
                checkForNextFile();
            },
            false);
    });
}

void TavFileCopyManager::errDestinationFull(const QString &folder)
{
    ask<Sounds>()->playShortSound();
    giveUpFolder(folder, Text::ReasonDiskFull());
}

void TavFileCopyManager::giveUpFolder(const QString &folder, const QString &message)
{
    // Remove the jobs first, so that the number in the alert includes them.
    removeAllJobsForTargetFolder(folder);
    displayMessageAndInformation(message, folder + "\n\n" + m_run->notCopied.number());
}

// Waits until the current copy has deleted its unfinished file.
void TavFileCopyManager::stopAndWait()
{
    // Without this, waiting could take as long as the rest of the copy.
    if (m_run)
        m_run->cancel();
    m_worker.waitForDone();
}

void TavFileCopyManager::clearProgress()
{
    m_openJobWorklist.clear();
    m_waitingBytes = 0;
    // Can add sidecars to the list of failures, so it must come before the closing alert is made.
    m_run->endDisk();
    const std::optional<Alert> alert = m_run->notCopied.closingAlert();
    const QMap<QString, qsizetype> arrived = m_run->arrived;
    // End the run before showing alerts. While one is open, copyFiles can be called and must start
    // a new run instead of adding to this one. That's why the alert and the numbers are taken out
    // first.
    m_run.reset();
    if (alert)
        runAlert(*alert);
    for (const auto &[folder, count] : arrived.asKeyValueRange())
        tellWhereFilesAre(count, folder, Text::OneItemCopied, Text::ItemsCopied);
}
