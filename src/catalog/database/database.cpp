#include "catalog/database/database.h"

#include "catalog/database/database.texts.h"
#include "catalog/database/databaseprivate.h"
#include "catalog/database/databasescan.h"
#include "catalog/database/quicklaunchcache.h"
#include "catalog/hooks/searches.h"
#include "catalog/hooks/sharedsettings.h"
#include "catalog/hooks/typedtexts.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"

#include <QPointer>
#include <thread>

static VXCoreDatabase *theDatabase = nullptr;

VXCoreDatabase *VXCoreDatabase::instance()
{
    return theDatabase;
}

VXCoreDatabase::VXCoreDatabase()
    : d(new Private)
{
    constexpr double secondsBetweenSaves = 60;
    theDatabase = this;
    lsSetupMemoryQuota();
    // These timers also run during questions and long jobs. That's safe, because edits are never half done,
    // and a catalog is locked while it is being rewritten.
    RunLoop::every(
        secondsBetweenSaves, this, [this] { saveChangedCatalogs(); }, RunLoop::During::Always);
    RunLoop::every(
        1, this, [this] { saveRecentEdits(); }, RunLoop::During::Always);
    Notifications::center().observe(Notify::MountsChanged, this, [this] { followDisk(); });
}

VXCoreDatabase::~VXCoreDatabase()
{
    stopScan();
    d->asOpenDatabase.reset();
    theDatabase = nullptr;
}

static void post(const Notification<> &notification)
{
    Notifications::center().post(notification);
}

static platform::FileId folderAt(const QString &path)
{
    platform::FileId file;
    platform::fileId(fileSystemPath(path), &file, true);
    return file;
}

// The cache stores the database folder's path within its volume, so it doesn't match the empty folder that an
// unmounted share leaves behind. If the folder exists but has none of the cached contents, it was created
// again, and the cache is useless. If it is missing, it may come back, so people see what was in it. An empty
// cache is never used: maybe the folder couldn't be read, and people should hear of that at every start.
static bool openFromCache(const QString &path)
{
    CatalogFolders::singleton().setDatabase(path, {});
    if (readQuickLaunchCache() != 0)
        return false;
    const bool isEmpty = CatalogList::singleton().all().empty() && CatalogFolders::singleton().all().empty();
    if (!isEmpty && (placeOf(0) == FolderPlace::There || !folderAt(path).isFolder()))
        return true;
    CatalogFolders::singleton().clear();
    CatalogList::singleton().clear();
    return false;
}

Result VXCoreDatabase::initWithPath(const QString &path, bool sendStartNotification)
{
    stopScan();
    d->isGivenUp = false;
    d->asOpenDatabase.emplace(*this);
    if (sendStartNotification) {
        post(Notify::DatabaseWillLoad);
        post(Notify::DatabaseCleared);
    }
    if (openFromCache(path)) {
        for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all())
            d->sync.addCatFolderIDForIconLookup(folder.id);
        doneLoadingDatabaseFolder();
        d->sync.tellAboutDamagedCatalogs();
    } else {
        CatalogFolders::singleton().setDatabase(path, folderAt(path));
        startScan(path);
    }
    ask<SharedSettings>()->load(path);
    return Result::Ok;
}

void VXCoreDatabase::startScan(const QString &path)
{
    const int number = ++d->scan;
    d->scanning = true;
    d->stopScan = std::make_shared<std::atomic<bool>>(false);
    const QPointer<VXCoreDatabase> self(this);
    std::packaged_task<void()> task([self, path, number, stop = d->stopScan] {
        const auto scan = std::make_shared<DatabaseScan>(path);
        if (!scan->performScanFolder(*stop))
            return;
        const auto finish = [self, scan, number] {
            if (self)
                self->finishScan(number, *scan);
        };
        RunLoop::onMain(finish, false);
    });
    d->scanEnd = task.get_future();
    std::thread(std::move(task)).detach();
}

// If the server hangs, the scan ends by itself later.
void VXCoreDatabase::stopScan()
{
    constexpr auto patience = std::chrono::seconds(1);
    ++d->scan;
    d->scanning = false;
    if (!d->scanEnd.valid())
        return;
    *d->stopScan = true;
    d->scanEnd.wait_for(patience);
}

void VXCoreDatabase::finishScan(int number, const DatabaseScan &scan)
{
    if (number != d->scan)
        return;
    d->scanning = false;
    scan.fillLists();
    doneLoadingDatabaseFolder();
    scan.unread().tell();
}

void VXCoreDatabase::doneLoadingDatabaseFolder()
{
    d->loaded = true;
    d->toldLocked.clear();
    post(Notify::DatabaseLoaded);
    restoreUnsavedEdits();
    d->sync.startForDatabaseFolder();
}

// Catalogs come first, because only then do the items have the names that they had when people typed.
void VXCoreDatabase::restoreUnsavedEdits()
{
    d->mergedInto = CatalogFolders::singleton().databaseFile();
    const QPointer<VXCoreDatabase> self(this);
    CatalogStorage::mergeKeptEdits([self](const QStringList &locked) {
        if (!self)
            return;
        RunLoop::after(0, self, [] { ask<TypedTexts>()->restore(); });
        if (std::exchange(self->d->toldLocked, locked) != locked && !locked.isEmpty())
            displayMessageAndInformation(Text::KeptChangesAreLocked(), locked.join('\n'));
    });
}

// People may exchange the disk for its backup, and later the other way around. Others ask for a missing
// folder as soon as they hear of it, so this has to come first.
void VXCoreDatabase::followDisk()
{
    if (!d->loaded)
        return;
    if (!feMayLeadToFolder(CatalogFolders::singleton().databasePath()))
        post(Notify::DatabaseDiskRemoved);
    else if (placeOf(0) == FolderPlace::There
        && !isSameFolder(CatalogFolders::singleton().databaseFile(), d->mergedInto))
        restoreUnsavedEdits();
}

Result VXCoreDatabase::changePathTo(const QString &path)
{
    if (catalogingProcessCount() > 0) {
        displayMessage(Text::DatabaseIsBusy());
        return Result::Failed;
    }
    if (!awaitServer(path) || !mayLeave(Text::Continue()))
        return Result::Cancelled;
    ask<Searches>()->stopFinds();
    d->sync.runFolderSync(false);
    stopScan();
    post(Notify::DatabaseWillLoad); // windows write what people were still typing
    saveLastEdits();
    d->loaded = false;
    CatalogFolders::singleton().clear();
    CatalogList::singleton().clear();
    post(Notify::DatabaseCleared);
    UndoManager::singleton().removeAllActions(); // even if it's the same folder, everything gets new IDs
    return initWithPath(path, false);
}

Result VXCoreDatabase::reloadDatabaseFolder()
{
    if (!d->loaded)
        return Result::Missing;
    const QString path = CatalogFolders::singleton().databasePath();
    return changePathTo(path.isNull() ? VXPrefsManager::singleton().prefGetDatabaseFolderPath() : path);
}

int VXCoreDatabase::numCatalogs() const
{
    return int(CatalogList::singleton().all().size());
}

int VXCoreDatabase::numCatalogFolders() const
{
    return int(CatalogFolders::singleton().all().size());
}

bool VXCoreDatabase::doneLoading() const
{
    return d->loaded;
}

VXCoreSync *VXCoreDatabase::sync() const
{
    return &d->sync;
}
