/*
 * Goes through the database folders in the order of their IDs, driven by a timer that ticks every
 * second. lookForNews first finds out whether a folder has changed; the answer goes to
 * runFolderSyncTask, which takes in the changes and moves on, until finishPass pauses or stops.
 * mLook numbers the runs, so an answer from before a restart is ignored. A second timer empties
 * the deletion queue, which other threads fill under a mutex.
 */
#include "catalog/database/coresync.h"

#include "catalog/database/database.h"
#include "catalog/database/database.texts.h"
#include "catalog/database/foldersync.h"
#include "catalog/hooks/searches.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/folderentries.h"
#include "catalog/library/library.texts.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/notifications.h"
#include "core/base/patientlook.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"

namespace {

void tell(const QString &status)
{
    Notifications::center().post(Notify::SyncStatus, status);
}

bool isOn()
{
    return Prefs::coreSync.get();
}

// Like lsGetNextFolderID(), but also works for a folder that was just removed.
quint32 folderAfter(quint32 id)
{
    // Takes the first larger ID, so all() has to be in ascending order. With folders 2, 5 and 9, a
    // removed 5 still leads to 9, and 9 leads to 0, where the next pass starts.
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all()) {
        if (folder.id > id)
            return folder.id;
    }
    return 0;
}

bool databaseIsIdle()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    return database && database->doneLoading() && !ask<Searches>()->findIsRunning();
}
}

VXCoreSync::VXCoreSync()
{
    Prefs::coreSync.observe(this, [this] {
        // Compares on a later turn of the run loop, so switching the preference on and straight
        // off again changes nothing.
        RunLoop::after(0, this, [this] {
            if (isOn() != mFolderSyncRunning)
                runFolderSync(isOn());
        });
    });
}

// Starts a pass whatever the preference says; finishPass decides whether more follow.
// findMovedCatalogs remembers mLook, so it has to come after runFolderSync, which raises it;
// otherwise its answer would be dropped. The old timers are deleted because they would go on
// ticking beside the new ones.
void VXCoreSync::startForDatabaseFolder()
{
    mDamagedCatalogs.reset();
    delete mDeletionTimer;
    mDeletionTimer = RunLoop::every(0.3, this, [this] { runDeletionTasks(); });
    runFolderSync(true);
    delete mFolderSyncTimer;
    mFolderSyncTimer = RunLoop::every(1, this, [this] { lookForNews(); });
    syncLoadCatFolderIcons();
    findMovedCatalogs();
}

// The lists may be those of the last quit. A catalog that has been moved since then would look empty until
// its folder is checked.
void VXCoreSync::findMovedCatalogs()
{
    const auto isMissing = [](const CatalogRef &catalog) { return !feFileExists(catalog->path()); };
    const auto look = [=] { return std::ranges::any_of(CatalogList::singleton().all(), isMissing); };
    lookPatiently(this, look, [this, number = mLook](bool someAreMissing) {
        if (number == mLook && someAreMissing)
            takeInChanges();
    });
}

// Call this after startForDatabaseFolder, which discards the collection.
void VXCoreSync::tellAboutDamagedCatalogs()
{
    mDamagedCatalogs = std::make_unique<UnreadCatalogs>(CatalogFolders::singleton().databasePath());
}

void VXCoreSync::runFolderSync(bool run)
{
    mFolderSyncRunning = run;
    mFolderSyncNextFolderID = 0;
    mWaitSeconds = 0;
    // Looks still under way carry the old number, so a new one can begin at once without mixing up
    // their answers.
    ++mLook;
    mIsLooking = false;
    tell(run ? Text::SyncIsLooking() : Text::SyncIsOff());
}

void VXCoreSync::lookForNews()
{
    // The task is called even with nothing to look at, because it counts down the wait.
    if (!mFolderSyncRunning || mWaitSeconds > 0 || !databaseIsIdle())
        return runFolderSyncTask(false);
    if (std::exchange(mIsLooking, true))
        return;
    const auto look = [folder = mFolderSyncNextFolderID] { return FolderSync::hasNews(folder); };
    lookPatiently(this, look, [this, number = mLook](bool hasNews) {
        if (number != mLook)
            return;
        mIsLooking = false;
        runFolderSyncTask(hasNews);
    });
}

void VXCoreSync::runFolderSyncTask(bool hasNews)
{
    // Asked again, because a search may have begun during the look. The folder then stays next in
    // line.
    if (!mFolderSyncRunning || !databaseIsIdle())
        return;
    if (mWaitSeconds > 0) {
        --mWaitSeconds;
        return;
    }
    const QString path = lsGetCatFolderPath(mFolderSyncNextFolderID);
    if (!path.isNull())
        tell(path.sliced(path.lastIndexOf('/') + 1));
    if (hasNews)
        syncOneFolder(mFolderSyncNextFolderID);
    mFolderSyncNextFolderID = folderAfter(mFolderSyncNextFolderID);
    if (mFolderSyncNextFolderID == 0)
        finishPass();
    else
        mWaitSeconds += 3;
}

void VXCoreSync::finishPass()
{
    if (isOn()) {
        mWaitSeconds = 20;
        tell(Text::SyncIsWaiting());
    } else {
        mFolderSyncRunning = false;
        tell(Text::SyncIsDone());
    }
    // Moving empties the member, so damaged catalogs are reported once and later passes don't
    // collect them.
    if (const auto damaged = std::move(mDamagedCatalogs))
        damaged->tell();
}

void VXCoreSync::takeInChanges()
{
    if (databaseIsIdle())
        FolderSync::followMoves();
}

bool VXCoreSync::takeInChangesOf(quint32 folder)
{
    if (!databaseIsIdle())
        return false;
    syncOneFolder(folder);
    return true;
}

void VXCoreSync::syncOneFolder(quint32 folder)
{
    constexpr size_t manyEntries = 500;
    if (FolderSync::run(folder, mDamagedCatalogs.get()) > manyEntries)
        mWaitSeconds = 5;
}

void VXCoreSync::removeCatalog(quint32 catalog)
{
    const std::lock_guard lock(mDeletionMutex);
    mCatIDsToDelete.push_back(catalog);
}

// Deleting may ask people a question, and more catalogs may be queued in the meantime.
void VXCoreSync::runDeletionTasks()
{
    if (!databaseIsIdle())
        return;
    std::vector<quint32> catalogs;
    {
        // Held for the swap alone, so other threads can go on queueing while people answer a
        // question. What they add waits for a later tick.
        const std::lock_guard lock(mDeletionMutex);
        catalogs.swap(mCatIDsToDelete);
    }
    for (quint32 id : catalogs) {
        const CatalogRef catalog = CatalogList::singleton().find(id);
        // A catalog that is no longer listed counts as done, so name() isn't reached with a null
        // one.
        if (const int error = catalog ? trashCatalog(id) : Result::Ok)
            ioErrorNameRef(Text::ToTrashCatalog, error, catalog->name());
    }
}

void VXCoreSync::addCatFolderIDForIconLookup(quint32 folder)
{
    mCatFolderIDsWithCustomIconsFromQLCache.push_back(folder);
}

void VXCoreSync::syncLoadCatFolderIcons()
{
    for (quint32 folder : std::exchange(mCatFolderIDsWithCustomIconsFromQLCache, {})) {
        const QString path = lsGetCatFolderPath(folder);
        const QImage icon = path.isNull() ? QImage() : readFolderIcon(path);
        // Without a readable icon the folder keeps the one it has, and nothing is announced.
        if (icon.isNull())
            continue;
        CatalogFolders::singleton().edit(folder, [&](dbCatFolderRecord &record) { record.icon = icon; });
        announce(Notify::CatalogDataChanged, dbGetCatFolderToken(folder));
    }
}
