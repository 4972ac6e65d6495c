// Measures the time to open a database with 5,000 catalogs in 50 folders.
#include "catalog/database/database.h"
#include "catalog/database/quicklaunchcache.h"
#include "catalog/storage/catalogstorage.h"
#include "core/text/strings.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <cstdio>

namespace {
constexpr int catalogCount = 5000;
constexpr int rounds = 7;

// Opening a catalog reads only the beginning and the end of its file, so the items are left as a hole. The
// catalog's own fields are realistic.
void makeCatalog(const QString &folder, const QByteArray &name)
{
    const CatalogFields fields = {{CatalogField::Name, name}, {CatalogField::VolumeName, name},
        {CatalogField::Uuid, PMRStringCreateUUID().toUtf8()}, {CatalogField::Icon, QByteArray(4000, 'i')},
        {CatalogField::Settings, QByteArray(600, 's')}, {CatalogField::Statistics, QByteArray(96, '\0')},
        {CatalogField::ContentSize, QByteArray(16, '\0')}};
    const QByteArray chain = encodeCatalogFields(fields, false);
    CatalogHeader header;
    header.block.mNumberOfFiles = 20'000;
    header.mSizeOfItemNames = 1'000'000;
    // The sizes must be set before the header is encoded and before extrasStart is asked for the
    // place of the fields.
    header.mSizeOfCatExtras = quint32(chain.size());
    QDir().mkpath(folder);
    QFile file(folder + '/' + name + ".tavrolind7");
    if (!file.open(QFile::WriteOnly) || file.write(header.encode()) < 0
        || !file.seek(qint64(header.extrasStart())) || file.write(chain) < 0)
        qFatal("no room for the catalogs");
}

double secondsToOpen(const QString &path, bool fromCache)
{
    // These lists outlive the database of the previous round and would still hold its catalogs.
    CatalogList::singleton().clear();
    CatalogFolders::singleton().clear();
    if (!fromCache)
        removeQuickLaunchCacheFile();
    QElapsedTimer timer;
    timer.start();
    VXCoreDatabase database;
    database.initWithPath(path, true).logFailure("initWithPath");
    // Opening from the cache is finished when initWithPath returns; a scan goes on in the event
    // loop. This tells the two apart for the check below.
    const bool scanned = !database.doneLoading();
    while (!database.doneLoading())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    const double seconds = double(timer.nsecsElapsed()) / 1e9;
    if (scanned == fromCache || database.numCatalogs() != catalogCount)
        qFatal("not opened as it should be");
    // Comes after the time is taken, so saving doesn't count.
    lsSaveAll(true).logFailure("lsSaveAll");
    return seconds;
}

void measure(const char *way, const QString &path, bool fromCache, double target)
{
    std::vector<double> times;
    for (int i = 0; i < rounds; ++i)
        times.push_back(secondsToOpen(path, fromCache));
    std::sort(times.begin(), times.end());
    // With seven sorted times, times[3] has three before it and three after it.
    std::printf(
        "%-28s best %.3f s, median %.3f s (target %.1f s)\n", way, times.front(), times[rounds / 2], target);
}
}

int main(int argc, char **argv)
{
    const QTemporaryDir home;
    for (const char *name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(name, home.path().toUtf8());
    QCoreApplication application(argc, argv);
    const QString path = home.filePath("database");
    // Odd numbers go directly into the database folder and even ones into shelves: 250 goes into
    // Shelf 2. That gives 2,500 catalogs at the top and 50 in each of 50 shelves.
    for (int i = 0; i < catalogCount; ++i)
        makeCatalog(
            i % 2 ? path : path + "/Shelf " + QString::number(i / 100), "Disk " + QByteArray::number(i));
    measure("by a full scan", path, false, 0.5);
    measure("from the quick-launch cache", path, true, 0.3);
}
