/*
 * Looks for the file of a catalog again and again until it can be read or the catalog has left the
 * list. awaitFile() moves to the main thread, where a set of IDs allows one search per catalog
 * without a lock, and lookForFile() schedules itself anew after each failed look.
 */
#include "catalog/storage/awaitedfiles.h"

#include "catalog/fileformat/othersaves.h"
#include "catalog/fileformat/sidefile.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/patientlook.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"

#include <QCoreApplication>
#include <QSet>

static QSet<quint32> &awaitedCatalogs() // main thread
{
    static QSet<quint32> catalogs;
    return catalogs;
}

static bool isReadable(const QString &path)
{
    return feFileExists(path) && readOnceSaved(path, [&] { return SideFile::settle(path); }) != Result::Busy;
}

static void lookForFile(const CatalogRef &catalog, bool wasUnreadable)
{
    constexpr double secondsBetweenLooks = 3;
    const auto look = [catalog] { return isReadable(catalog->path()); };
    lookPatiently(qApp, look, [=](bool isThere) {
        // Comparing the catalogs also ends the search if another one now has this ID.
        if (!isThere && CatalogList::singleton().find(catalog->id()) == catalog)
            return RunLoop::after(secondsBetweenLooks, qApp, [=] { lookForFile(catalog, true); });
        awaitedCatalogs().remove(catalog->id());
        // If the first look succeeds and the error wasn't Busy, nothing has returned, so nothing
        // is posted.
        if (isThere && wasUnreadable)
            announce(Notify::CatalogFileReturned, dbGetCatalogToken(catalog->id()));
    });
}

void awaitFile(const CatalogRef &catalog, int result)
{
    const auto await = [=] {
        if (awaitedCatalogs().contains(catalog->id()))
            return;
        awaitedCatalogs().insert(catalog->id());
        lookForFile(catalog, result == Result::Busy);
    };
    RunLoop::onMain(await, false);
}
