#include "catalog/database/catalogidentity.h"
#include "catalog/database/damage.texts.h"
#include "catalog/database/database.texts.h"
#include "catalog/database/databaseprivate.h"
#include "catalog/database/foldersync.h"
#include "catalog/database/quicklaunchcache.h"
#include "catalog/hooks/albums.h"
#include "catalog/library/folderactions.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "catalog/storage/givencatalog.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/serverwork.h"
#include "core/text/common.texts.h"
#include "platform/files/hangingservers.h"
#include "platform/files/patientquestions.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QThread>
#include <algorithm>
#include <cerrno>

// Long enough for a server that is only slow.
static constexpr std::chrono::milliseconds patienceForQuitting = std::chrono::seconds(3);

static std::vector<CatalogRef> unsavedCatalogs()
{
    std::vector<CatalogRef> unsaved;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (catalog->needsSave())
            unsaved.push_back(catalog);
    }
    return unsaved;
}

Result lsSaveAll(bool writeCache)
{
    lsSaveFolderInfos();
    const int result = lsSaveCatalogs();
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    if (writeCache && database && database->doneLoading() && unsavedCatalogs().empty())
        writeQuickLaunchCache().ignore("without it, the next start just takes longer");
    else
        removeQuickLaunchCacheFile();
    return result;
}

void VXCoreDatabase::saveChangedCatalogs()
{
    if (d->loaded)
        saveInBackground(unsavedCatalogs());
}

// Saves soon after edits, because the power may fail or the display server may crash.
void VXCoreDatabase::saveRecentEdits()
{
    std::vector<CatalogRef> due = d->loaded ? unsavedCatalogs() : std::vector<CatalogRef>();
    std::erase_if(due, [](const CatalogRef &catalog) { return !CatalogStorage::isQuickSaveDue(*catalog); });
    if (!due.empty())
        saveInBackground(due);
}

static bool isNew(const CatalogRef &catalog)
{
    return catalog->file().inode == 0;
}

void VXCoreDatabase::saveInBackground(const std::vector<CatalogRef> &catalogs)
{
    removeQuickLaunchCacheFile();
    ask<Albums>()->saveNow();
    lsSaveFolderInfos();
    std::erase_if(d->failing, [](quint32 id) { return !lsCatalogNeedsSave(id); });
    for (const CatalogRef &catalog : catalogs)
        saveInBackground(catalog);
}

void VXCoreDatabase::saveInBackground(const CatalogRef &catalog)
{
    if (!d->saving.insert(catalog->id()).second)
        return; // it is still being saved
    const QPointer<VXCoreDatabase> self(this);
    const bool wasNew = isNew(catalog);
    CatalogStorage::saveInBackground(catalog, [=, path = catalog->path()](int result) {
        if (!self)
            return;
        self->d->saving.erase(catalog->id());
        if (wasNew && !result) // what had to wait for its file can be done now
            announce(Notify::CatalogDataChanged, dbGetCatalogToken(catalog->id()));
        // Wait until no question is open, because this may show a message and change the catalog's place. By
        // then, the disk may be back.
        RunLoop::after(0, self, [=, hadToWait = RunLoop::isModal()] {
            if (result && hadToWait)
                self->saveInBackground(catalog);
            else
                self->saved(catalog, path, result);
        });
    });
}

static QString whenChangesAreSaved(int result)
{
    switch (result) {
    case Result::CatalogRemoved:
        return Text::SavingNeedsBackup();
    case Result::NewerVersion:
        return Text::SavingNeedsNewerVersion();
    default:
        return Text::WhenChangesAreSaved(resultText(result));
    }
}

// Tells people when saving starts to fail, not every minute.
void VXCoreDatabase::saved(const CatalogRef &catalog, const QString &path, int result)
{
    if (result == Result::FileNotFound) // somebody else may have renamed or moved it
        FolderSync::followMoves();
    if (CatalogList::singleton().find(catalog->id()) != catalog)
        return;
    if (result && catalog->path() != path)
        return saveInBackground(catalog);
    const bool isLinked = !catalog->field(CatalogField::FullPath).isEmpty(); // its disk may only be away
    if (result == Result::FileNotFound && !isLinked && isCatalogFileGone(*catalog)) {
        // Removes it once it has certainly been deleted, and tells people what wasn't saved.
        d->sync.takeInChangesOf(catalog->block().mCatFolderID);
        return;
    }
    // Another computer is saving this catalog. That's normal, unless it never ends.
    constexpr int patientSaves = 3;
    if (result != Result::Busy)
        d->keptWaiting.erase(catalog->id());
    else if (++d->keptWaiting[catalog->id()] <= patientSaves)
        return;
    if (!result) {
        d->failing.erase(catalog->id());
        return;
    }
    const bool known = !d->failing.empty();
    if (d->failing.insert(catalog->id()).second)
        TavForceLog(formatText("catalog could not be saved (%i): %@", {result, catalog->name()}));
    if (!known)
        displayMessageAndInformation(Text::ChangesNotSavedYet(catalog->name()), whenChangesAreSaved(result));
}

// Another computer may be saving the same catalog, or may have moved it. Returns whether trying again may
// help.
static bool saveWhatCanBeSaved()
{
    bool isBusy = false;
    std::vector<std::pair<CatalogRef, QString>> missed;
    for (const CatalogRef &catalog : unsavedCatalogs()) {
        const Result result = CatalogStorage::save(*catalog);
        isBusy = isBusy || result == Result::Busy;
        if (result == Result::FileNotFound)
            missed.emplace_back(catalog, catalog->path());
    }
    if (missed.empty())
        return isBusy;
    const bool sure = FolderSync::followMoves();
    const auto hasMoved = [](const auto &one) { return one.first->path() != one.second; };
    return isBusy || !sure || std::ranges::any_of(missed, hasMoved);
}

// If a server begins to hang after this, saving waits for it. Links can lead to other servers than the
// database's, and those that are already hanging are left out.
static void beginToSave()
{
    platform::mayChange(fileSystemPath(CatalogFolders::singleton().databasePath()));
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all()) {
        if (folder.isAlias)
            platform::mayChange(fileSystemPath(lsGetCatFolderPath(folder.id)));
    }
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (!catalog->field(CatalogField::FullPath).isEmpty())
            platform::mayChange(fileSystemPath(catalog->path()));
    }
}

static void saveBeforeLeaving()
{
    constexpr int longestWait = 5000; // milliseconds
    beginToSave();
    ask<Albums>()->saveNow();
    if (lsSaveAll(false) == Result::Ok)
        return;
    const QDeadlineTimer deadline(longestWait);
    while (saveWhatCanBeSaved() && !deadline.hasExpired())
        QThread::msleep(20);
}

// If the server hangs, the share is gone or the disk is full, edits stay on this computer until the database
// is opened again. Returns the catalogs for which that isn't possible. A catalog on another server may be
// saved, but not the albums with its items.
static std::vector<CatalogRef> keepUnsaved(std::vector<CatalogRef> unsaved, bool answers)
{
    for (const quint32 id : ask<Albums>()->catalogsToFollow()) {
        const CatalogRef catalog = CatalogList::singleton().find(id);
        if (catalog && !catalog->needsSave() && !CatalogStorage::keepEdits(*catalog))
            TavForceLog(formatText("albums may lose items of this catalog: %@", {catalog->name()}));
    }
    const bool isAway = !unsaved.empty() && (!answers || placeOf(0) != FolderPlace::There);
    std::erase_if(unsaved, [&](const CatalogRef &catalog) {
        // If somebody has deleted the catalog, its edits have nowhere to return to. A catalog behind a link
        // is on another server.
        const bool isDeleted = !isAway && !isNew(catalog)
            && platform::mayAskFor(fileSystemPath(catalog->path())) && !feFileExists(catalog->path());
        return !isDeleted && CatalogStorage::keepEdits(*catalog);
    });
    return unsaved;
}

// Everything but the thumbnails of new catalogs can be kept on this computer. So only those are worth a long
// wait, and only if people can stop it.
static std::chrono::milliseconds patienceForLeaving()
{
    return std::ranges::any_of(unsavedCatalogs(), isNew) ? patienceForSleepingDisk : patienceForQuitting;
}

static bool keepOrLogUnsaved(bool answers, Result result)
{
    const std::vector<CatalogRef> lost = keepUnsaved(unsavedCatalogs(), answers);
    for (const CatalogRef &catalog : lost)
        TavForceLog(formatText("changes could not be saved (%i): %@", {int(result), catalog->name()}));
    return lost.empty();
}

bool VXCoreDatabase::mayLeave(const QString &leaveButton)
{
    const bool answers = awaitServer(CatalogFolders::singleton().databasePath(), patienceForLeaving());
    if (answers)
        saveBeforeLeaving();
    const std::vector<CatalogRef> unsaved = unsavedCatalogs(), lost = keepUnsaved(unsaved, answers);
    const QString message = lost.empty() ? Text::ChangesStayHere()
        : answers                        ? Text::UnsavedChangesWouldBeLost()
                                         : Text::DatabaseDoesNotAnswer();
    QStringList names;
    for (const CatalogRef &catalog : lost.empty() ? unsaved : lost)
        names << catalog->name();
    if (lost.empty() && std::ranges::any_of(unsaved, isNew))
        names << QString() << Text::ThumbnailsDoNotStay();
    if (answers && std::ranges::any_of(unsaved, [](const auto &one) { return hasDamagedFile(*one); }))
        names << QString() << Text::DamagedCatalogsNeedBackup();
    const bool leaves = unsaved.empty()
        || TavRunAlertPanel(message, names.join('\n'), Text::Cancel(), leaveButton)
            != AlertAnswer::FirstButton;
    d->isGivenUp = leaves && !answers;
    return leaves;
}

bool VXCoreDatabase::mayQuit()
{
    return mayLeave(Text::Quit());
}

bool VXCoreDatabase::saveForQuitting()
{
    Result result = fileResult(ETIMEDOUT);
    const QByteArray folder = fileSystemPath(CatalogFolders::singleton().databasePath());
    const bool answers =
        !d->isGivenUp && (folder.isNull() || platform::isAnswering(folder, patienceForQuitting));
    if (answers) {
        saveBeforeLeaving();
        result = lsSaveAll(true);
    } else {
        removeQuickLaunchCacheFile();
    }
    return keepOrLogUnsaved(answers, result);
}

void VXCoreDatabase::saveLastEdits()
{
    if (d->isGivenUp || unsavedCatalogs().empty())
        return;
    saveBeforeLeaving();
    keepOrLogUnsaved(true, lsSaveAll(false));
}
