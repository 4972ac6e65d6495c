#include "catalog/database/database.texts.h"
#include "catalog/database/databaseprivate.h"
#include "catalog/database/foldersync.h"
#include "catalog/database/quicklaunchcache.h"
#include "catalog/library/folderactions.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/results.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"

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

Result lsSaveAll(bool writeCache)
{
    lsSaveFolderInfos();
    const int result = lsSaveCatalogs();
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    if (writeCache && database && database->doneLoading() && unsavedCatalogs().empty())
        writeQuickLaunchCache().ignore("without it the next start only takes longer");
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
    std::erase_if(d->failing, [](quint32 id) { return !lsCatalogNeedsSave(id); });
    for (const CatalogRef &catalog : unsavedCatalogs())
        saveInBackground(catalog);
}

void VXCoreDatabase::saveInBackground(const CatalogRef &catalog)
{
    if (!d->saving.insert(catalog->id()).second)
        return; // the last time is not over yet
    const QPointer<VXCoreDatabase> self(this);
    CatalogStorage::saveInBackground(catalog, [self, catalog, path = catalog->path()](int result) {
        if (!self)
            return;
        self->d->saving.erase(catalog->id());
        if (result == Result::FileNotFound) // somebody else may have renamed or moved it
            FolderSync::followMoves();
        if (!CatalogList::singleton().find(catalog->id()))
            return;
        if (result && catalog->path() != path)
            self->saveInBackground(catalog);
        else
            self->saved(catalog, result);
    });
}

// People are told when saving begins to fail, not every minute.
void VXCoreDatabase::saved(const CatalogRef &catalog, int result)
{
    if (result == Result::Busy) // another computer is saving it
        return;
    if (!result) {
        d->failing.erase(catalog->id());
        return;
    }
    const bool known = !d->failing.empty();
    d->failing.insert(catalog->id());
    if (!known)
        ioErrorNameRef(Text::ToSaveCatalog, result, catalog->name());
}

// Another computer may be saving the same catalogue just now, or have given it another place.
static void saveBeforeLeaving()
{
    constexpr int longestWait = 5000; // milliseconds
    const QDeadlineTimer deadline(longestWait);
    while (lsSaveAll(false) != Result::Ok) {
        const bool sure = FolderSync::followMoves();
        const int result = lsSaveCatalogs();
        if (!result || (sure && result != Result::Busy) || deadline.hasExpired())
            return;
        QThread::msleep(50);
    }
}

bool VXCoreDatabase::mayLeave(const QString &leaveButton)
{
    saveBeforeLeaving();
    const std::vector<CatalogRef> unsaved = unsavedCatalogs();
    if (unsaved.empty())
        return true;
    QStringList names;
    for (const CatalogRef &catalog : unsaved)
        names << catalog->name();
    return TavRunAlertPanel(Text::UnsavedChangesWouldBeLost(), names.join('\n'), Text::Cancel(), leaveButton)
        != AlertAnswer::FirstButton;
}

bool VXCoreDatabase::mayQuit()
{
    return mayLeave(Text::Quit());
}
