/*
 * Looks about once a second whether a catalog is still being saved, and then has the database take
 * in the changes of its folder. A map entry counts the vain looks for each catalog, and also keeps
 * a second series of looks from starting. The looks end when the changes are taken in, or when the
 * catalog's database or folder is no longer open.
 */
#include "catalog/database/unlistedcatalogs.h"

#include "catalog/database/coresync.h"
#include "catalog/database/database.h"
#include "catalog/database/database.texts.h"
#include "catalog/fileformat/sidefile.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/patientlook.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <map>
#include <tuple>

namespace {
struct Unlisted {
    QString path;
    QString database;
    quint32 folder; // gets a new ID when the database is loaded again

    bool operator<(const Unlisted &other) const
    {
        return std::tie(path, database, folder) < std::tie(other.path, other.database, other.folder);
    }
};

bool isStillOpen(const Unlisted &catalog)
{
    const CatalogFolders &folders = CatalogFolders::singleton();
    return catalog.database == folders.databasePath()
        && (catalog.folder == 0 || folders.find(catalog.folder));
}

// How often we have looked in vain.
std::map<Unlisted, int> &vainLooks()
{
    static std::map<Unlisted, int> looks;
    return looks;
}

constexpr int looksBeforeTelling = 3; // most saves take less than a second

void tellAboutUnlisted()
{
    QStringList names;
    // Names all the waiting catalogs that weren't named yet and lifts their counts to 4. They
    // can't reach exactly 3 again, so they don't cause another message.
    for (auto &[catalog, count] : vainLooks()) {
        if (count <= looksBeforeTelling)
            names << QFileInfo(catalog.path).completeBaseName();
        count = looksBeforeTelling + 1;
    }
    displayMessageAndInformation(
        Text::CatalogsAreBeingSaved(), Text::CatalogsReturnOnceSaved(names.join('\n')));
}

void lookForUnlisted(const Unlisted &catalog)
{
    constexpr double secondsBetweenLooks = 1;
    // Any result but Busy ends the waiting, even a failure.
    const auto isSaved = [path = catalog.path] { return SideFile::settle(path) != Result::Busy; };
    lookPatiently(qApp, isSaved, [catalog](bool isSaved) {
        const VXCoreDatabase *database = VXCoreDatabase::instance();
        // Taken out first, so that awaitUnlistedCatalog() can start anew for the same catalog
        // while the changes are taken in.
        auto entry = vainLooks().extract(catalog);
        if (!database || !isStillOpen(catalog))
            return;
        // If yet another save has begun, this awaits the catalog again.
        if (isSaved && database->sync()->takeInChangesOf(catalog.folder))
            return;
        // Only a look that finds the catalog still being saved counts. If it's saved but couldn't
        // be taken in, the looks go on with the same count.
        const int count = entry.mapped() += !isSaved;
        vainLooks().insert(std::move(entry));
        RunLoop::after(secondsBetweenLooks, qApp, [catalog] { lookForUnlisted(catalog); });
        if (!isSaved && count == looksBeforeTelling)
            tellAboutUnlisted();
    });
}
}

void awaitUnlistedCatalog(const QString &path, quint32 folder)
{
    const Unlisted catalog = {path, CatalogFolders::singleton().databasePath(), folder};
    if (vainLooks().try_emplace(catalog).second)
        lookForUnlisted(catalog);
}
