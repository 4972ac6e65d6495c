/*
 * Saves the folder infos and the changed catalogs, either at once, as before leaving the database,
 * or in the background. The background saves share two sets of IDs, the catalogs being saved and
 * those that failed, and saved() updates both when a save ends. The quick launch cache is written
 * only if nothing is left unsaved and otherwise removed, because it would no longer match the
 * catalogs.
 */
#include "catalog/catalogstorage.h"
#include "catalog/databaseprivate.h"
#include "catalog/quicklaunchcache.h"
#include "core/alerts.h"
#include "core/results.h"
#include "core/texts.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QThread>
#include <cerrno>

static std::vector<CatalogRef> unsavedCatalogs()
{
    std::vector<CatalogRef> unsaved;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (catalog->needsSave())
            unsaved.push_back(catalog);
    }
    return unsaved;
}

int lsSaveAll(bool writeCache)
{
    lsSaveFolderInfos();
    const int result = lsSaveCatalogs();
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    if (writeCache && database && database->doneLoading() && unsavedCatalogs().empty())
        writeQuickLaunchCache();
    else
        removeQuickLaunchCacheFile();
    return result;
}

void VXCoreDatabase::saveChangedCatalogs()
{
    if (!d->loaded)
        return;
    removeQuickLaunchCacheFile();
    lsSaveFolderInfos();
    for (const CatalogRef &catalog : unsavedCatalogs()) {
        // If the catalog still needs saving after the running save, the next call finds it again.
        if (!d->saving.insert(catalog->id()).second)
            continue; // the last time is not over yet
        const QPointer<VXCoreDatabase> self(this);
        CatalogStorage::saveInBackground(catalog, [self, catalog](int result) {
            if (self)
                self->saved(catalog, result);
        });
    }
}

// People are told when saving begins to fail, not every minute.
void VXCoreDatabase::saved(const CatalogRef &catalog, int result)
{
    constexpr quint32 savingText = 1;
    // This comes before the early returns, because otherwise the catalog would never be saved in
    // the background again.
    d->saving.erase(catalog->id());
    if (result == EBUSY) // another computer is saving it
        return;
    if (!result) {
        d->failing.erase(catalog->id());
        return;
    }
    // Has to be asked before the insertion. If A fails, people are told; if B fails while A is
    // still in the set, they aren't. Once both are saved, the next failure is told again.
    const bool known = !d->failing.empty();
    d->failing.insert(catalog->id());
    if (!known)
        ioErrorNameRef(savingText, result, catalog->name());
}

bool VXCoreDatabase::mayLeave(const QString &leaveButton)
{
    constexpr int longestWait = 5000; // milliseconds, for another computer that is saving the same catalogue
    const QDeadlineTimer deadline(longestWait);
    // Saves at least once. Only EBUSY is worth another try; other errors go straight to the
    // question below.
    while (lsSaveAll(false) == EBUSY && !deadline.hasExpired())
        QThread::msleep(50);
    const std::vector<CatalogRef> unsaved = unsavedCatalogs();
    if (unsaved.empty())
        return true;
    QStringList names;
    for (const CatalogRef &catalog : unsaved)
        names << catalog->name();
    constexpr int stay = 1000; // the first button
    return TavRunAlertPanel(
               StringFromTable(1004, 18), names.join('\n'), StringFromTable(1100, 2), leaveButton)
        != stay;
}

bool VXCoreDatabase::mayQuit()
{
    return mayLeave(StringFromTable(1100, 507));
}
