/*
 * Synchronizes the catalog folders one at a time, and also deletes queued catalogs and loads
 * folder icons. startForDatabaseFolder() sets up one timer for folders and one for deletions, and
 * neither does anything until the database has loaded or while a search runs. A pass takes the
 * folders by ID, starting at 0, until folderAfter() returns 0. Then finishPass() either plans
 * another pass or stops.
 */
#include "catalog/coresync.h"

#include "catalog/announce.h"
#include "catalog/catalogfolders.h"
#include "catalog/database.h"
#include "catalog/folderentries.h"
#include "catalog/foldersync.h"
#include "catalog/services.h"
#include "core/notifications.h"
#include "core/preferences.h"
#include "core/runloop.h"
#include "core/texts.h"

namespace {
const QString preference = "CoreSyncOn";
constexpr quint32 generalTexts = 1100;
enum Status : quint32 { Running = 192, Stopped = 193, Done = 514, DoneForNow = 515 };

void tell(const QString &status)
{
    Notifications::center().post(Notify::SyncStatus, status);
}

void tell(Status status)
{
    tell(StringFromTable(generalTexts, status));
}

bool isOn()
{
    return VXPrefsManager::singleton().prefGetBOOL(preference, false);
}

// As lsGetNextFolderID(), also for a folder that has just been removed.
quint32 folderAfter(quint32 id)
{
    // This needs all() to be sorted by ID. With folders 2, 5 and 9, 5 leads to 9 even if 5 was
    // just removed, and 9 leads to 0, the end of the pass.
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all()) {
        if (folder.id > id)
            return folder.id;
    }
    return 0;
}

bool databaseIsIdle()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    return database && database->doneLoading() && !catalogServices().findIsRunning();
}
}

VXCoreSync::VXCoreSync()
{
    UserDefaults::standard().observe(preference, this, [this] {
        // The comparison waits for a later turn of the run loop and uses the value at that time,
        // so a setting that was switched back in between doesn't restart the pass.
        RunLoop::after(0, this, [this] {
            if (isOn() != m_running)
                runFolderSync(isOn());
        });
    });
}

void VXCoreSync::startForDatabaseFolder()
{
    // Without deleting the old timers, a second call would leave two of each running.
    delete m_deletionTimer;
    m_deletionTimer = RunLoop::every(0.3, this, [this] { runDeletionTasks(); });
    // The first pass runs even if the preference is off. finishPass() then ends it.
    runFolderSync(true);
    delete m_folderTimer;
    m_folderTimer = RunLoop::every(1, this, [this] { runFolderSyncTask(); });
    syncLoadCatFolderIcons();
}

void VXCoreSync::runFolderSync(bool run)
{
    m_running = run;
    m_nextFolder = 0;
    m_waitSeconds = 0;
    tell(run ? Running : Stopped);
}

void VXCoreSync::runFolderSyncTask()
{
    if (!m_running || !databaseIsIdle())
        return;
    // Ticks while the database is busy don't get here, so they don't shorten the wait.
    if (m_waitSeconds > 0) {
        --m_waitSeconds;
        return;
    }
    // This may set the wait to 5 for a large folder, and the 3 added below make it 8, so the next
    // folder follows on the ninth idle tick.
    syncOneFolder(m_nextFolder);
    m_nextFolder = folderAfter(m_nextFolder);
    if (m_nextFolder == 0)
        finishPass();
    else
        m_waitSeconds += 3;
}

void VXCoreSync::finishPass()
{
    if (isOn()) {
        m_waitSeconds = 20;
        tell(DoneForNow);
    } else {
        m_running = false;
        tell(Done);
    }
}

void VXCoreSync::syncOneFolder(quint32 folder)
{
    constexpr size_t manyEntries = 500;
    const QString path = lsGetCatFolderPath(folder);
    // If there is no slash, lastIndexOf() gives -1 and the whole path is shown. A null path only
    // skips the message, not the synchronization.
    if (!path.isNull())
        tell(path.sliced(path.lastIndexOf('/') + 1));
    if (FolderSync::run(folder) > manyEntries)
        m_waitSeconds = 5;
}

void VXCoreSync::removeCatalog(quint32 catalog)
{
    const std::lock_guard lock(m_deletionMutex);
    m_catalogsToDelete.push_back(catalog);
}

// Deleting may ask people something, and meanwhile others may queue more.
void VXCoreSync::runDeletionTasks()
{
    if (!databaseIsIdle())
        return;
    std::vector<quint32> catalogs;
    {
        // The lock covers just the swap, so removeCatalog() needn't wait for deletions. As the
        // queue is empty afterwards, a run that starts meanwhile can't take the same entries.
        const std::lock_guard lock(m_deletionMutex);
        catalogs.swap(m_catalogsToDelete);
    }
    for (quint32 catalog : catalogs)
        killCatalog(catalog, true);
}

void VXCoreSync::addCatFolderIDForIconLookup(quint32 folder)
{
    m_foldersWithoutIcons.push_back(folder);
}

void VXCoreSync::syncLoadCatFolderIcons()
{
    // Emptying the list first lets folders be added during the loop without invalidating it. Those
    // wait for the next call.
    for (quint32 folder : std::exchange(m_foldersWithoutIcons, {})) {
        const QString path = lsGetCatFolderPath(folder);
        const QImage icon = path.isNull() ? QImage() : readFolderIcon(path);
        if (icon.isNull())
            continue;
        CatalogFolders::singleton().edit(folder, [&](dbCatFolderRecord &record) { record.icon = icon; });
        announce(Notify::CatalogDataChanged, dbGetCatFolderToken(folder));
    }
}
