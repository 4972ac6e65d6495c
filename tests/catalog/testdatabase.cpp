/*
 * Runs a real database on a temporary folder, so that tests can change its files from outside and
 * see what the program makes of it. The constructor only prepares the folder: open loads it, sync
 * looks for changes, and quit saves and closes. The lists of catalogues and folders are global, so
 * open and the destructor empty them, or one test would see the entries of another. Announcements
 * records notifications as text for comparison.
 */
#include "testdatabase.h"

#include "catalog/database/coresync.h"
#include "catalog/database/quicklaunchcache.h"
#include "catalog/storage/token.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"

#include <QDir>
#include <QThreadPool>
#include <QUuid>
#include <QtEndian>

TestDatabase::TestDatabase()
{
    // Removed before and after each test, so none starts with what another left in the cache.
    removeQuickLaunchCacheFile();
    makeFolder("");
}

TestDatabase::~TestDatabase()
{
    database.reset();
    CatalogList::singleton().clear();
    CatalogFolders::singleton().clear();
    CatalogFolders::singleton().setDatabase({}, {});
    removeQuickLaunchCacheFile();
}

QString TestDatabase::path(const QString &name) const
{
    // Cleaning drops the trailing slash that an empty name would leave.
    return QDir::cleanPath(m_disk.filePath("database/" + name));
}

void TestDatabase::makeFolder(const QString &name) const
{
    QDir().mkpath(path(name));
}

void TestDatabase::make(const QString &name) const
{
    // A name without a folder gives ".", which is the database folder itself.
    makeFolder(QFileInfo(name).path());
    dbmemCatBlock block;
    block.mCatID = CatalogList::singleton().takeNextID();
    // The catalogue is saved but not put into the list, so an open database has to discover the
    // file by itself. "x/My.Disk.ext" is named "My.Disk", as only the last suffix is cut off.
    const auto catalog = std::make_shared<Catalog>(block,
        CatalogFields{{CatalogField::Name, QFileInfo(name).completeBaseName().toUtf8()},
            {CatalogField::Uuid, QUuid::createUuid().toByteArray()},
            {CatalogField::FullPath, path(name).toUtf8()}});
    CatalogStorage::saveNew(catalog, sampleItems({{"readme.txt", 1}}), nullptr);
}

void TestDatabase::open()
{
    database.reset();
    CatalogList::singleton().clear();
    CatalogFolders::singleton().clear();
    database = std::make_unique<VXCoreDatabase>();
    database->initWithPath(path(), true);
    // Keeps handling events in slices of 5 ms while it waits. There is no time limit.
    while (!database->doneLoading())
        RunLoop::runFor(0.005);
}

void TestDatabase::quit()
{
    database->mayQuit();
    // Saving needs the database still open. The lists stay filled until open or the destructor
    // clears them.
    lsSaveAll(true);
    database.reset();
}

void TestDatabase::sync() const
{
    quint32 folder = 0;
    // Folder 0, the top level, is both the start and the end mark, so the loop tests at its end:
    // the top level is synced even when there are no other folders.
    do {
        database->sync()->syncOneFolder(folder);
        folder = lsGetNextFolderID(folder);
    } while (folder != 0);
    // Background work has to finish first, so that the run loop can then deliver what it posted.
    QThreadPool::globalInstance()->waitForDone();
    RunLoop::runFor(0);
}

QStringList TestDatabase::contents() const
{
    QStringList lines;
    const auto add = [&](const QString &itemPath, quint32 id) {
        // Relative paths keep the expected lines free of the temporary folder's name.
        lines << QDir(path()).relativeFilePath(itemPath) + " #" + QString::number(id);
    };
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all())
        add(lsGetCatFolderPath(folder.id), folder.id);
    for (const CatalogRef &catalog : CatalogList::singleton().all())
        add(lsGetCatalogPathMayReturnAliasFile(catalog->id()), catalog->id());
    lines.sort();
    return lines;
}

quint32 TestDatabase::id(const QString &name) const
{
    return lsGetCatalogIDFromFilePath(path(name));
}

Announcements::Announcements()
{
    using namespace Notify;
    for (const QString &name :
        {ItemRenamed, ItemDeleted, ItemMoved, ItemAdded, LabelChanged, CatalogDataChanged}) {
        Notifications::center().observe(name, &m_observer, [this, name](const std::any &object) {
            const auto token = std::any_cast<pmrToken>(object);
            // The class is a number made of four letters, the first in the highest byte.
            // Big-endian order puts that byte first in memory, so 0x63434154 reads as "cCAT".
            const quint32 letters = qToBigEndian(token.theClass);
            m_heard << name + ' ' + QString::fromLatin1(reinterpret_cast<const char *>(&letters), 4) + ' '
                    + QString::number(token.catID);
        });
    }
}

QStringList Announcements::taken()
{
    // Empties the list as it returns it, so each call gives only what came since the one before.
    return std::exchange(m_heard, {});
}
