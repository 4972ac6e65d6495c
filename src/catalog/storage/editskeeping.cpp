#include "catalog/storage/catalogprivate.h"
#include "catalog/storage/catalogstorage.h"

#include "catalog/fileformat/catalogmerge.h"
#include "catalog/fileformat/keptedits.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/folderplace.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"

#include <QDateTime>
#include <QDir>
#include <QThread>
#include <QThreadPool>

namespace {
constexpr int secondsBetweenTries = 5;

QString folderOfKeptEdits()
{
    return tavLogAppSupportFolderPath() + "/Unsaved Changes";
}

// The catalog may have been renamed or moved. If there are several copies of it, only the one in its old
// place can be meant.
CatalogRef catalogOf(const KeptEdits &kept)
{
    const CatalogList &list = CatalogList::singleton();
    const QString path = kept.database + kept.file;
    const CatalogRef inPlace = list.findByPath(path);
    if (inPlace && CatalogStorage::isSameAs(*inPlace, kept.before))
        return inPlace;
    const QByteArray uuid = kept.before.fields.value(CatalogField::Uuid);
    const std::vector<CatalogRef> copies =
        uuid.isEmpty() ? std::vector<CatalogRef>() : list.allByUuid(QString::fromUtf8(uuid));
    if (inPlace || !copies.empty())
        return copies.size() == 1 ? copies.front() : nullptr;
    // If the server was away when the program started, its catalogs may not be in the list yet.
    CatalogRef unlisted;
    if (CatalogStorage::open(path, 0, &unlisted) != 0 || !CatalogStorage::isSameAs(*unlisted, kept.before))
        return nullptr;
    unlisted->setPlace(0, path.sliced(path.lastIndexOf('/') + 1), path);
    return unlisted;
}

Result merge(const KeptEdits &kept, Catalog &catalog)
{
    for (;;) {
        CatalogContents theirs;
        std::shared_ptr<const ChildrenIndex> children;
        if (const int error = catalog.load(&theirs, &children))
            return error;
        // Merging takes a while, so this doesn't lock the catalog.
        QStringList lost;
        CatalogContents merged = mergeCatalogs(kept.before, kept.now, theirs, &lost);
        merged.block.mCatID = theirs.block.mCatID;
        merged.block.mCatFolderID = theirs.block.mCatFolderID;
        const Result result = catalog.edit([&](Catalog::Edit &edit) {
            if (edit.block != theirs.block || edit.fields != theirs.fields
                || !edit.data.isCopyOf(theirs.data))
                return int(Result::ChangedMeanwhile);
            edit.block = merged.block;
            edit.fields = merged.fields;
            edit.data = merged.data;
            edit.treeChanged = true;
            return int(Result::Ok);
        });
        if (result == Result::ChangedMeanwhile)
            continue;
        if (!result)
            CatalogStorage::logLostEdits(catalog, lost);
        return result;
    }
}
}

bool CatalogStorage::keepEdits(const Catalog &catalog)
{
    Catalog::Private &d = of(catalog);
    const QString database = CatalogFolders::singleton().databasePath(), path = catalog.path();
    KeptEdits kept;
    kept.database = database;
    kept.file = path.sliced(path.startsWith(database) ? database.size() : 0);
    quint64 edits;
    {
        const std::lock_guard lock(d.mutex);
        const bool isInFile = d.stored.exists() && !d.newBlocks;
        if (!isInFile || !d.isWritable() || d.now.itemsLoaded != d.stored.contents.itemsLoaded)
            return false;
        if (d.edits == d.savedEdits)
            return true;
        kept.before = d.stored.contents;
        kept.now = d.now;
        edits = d.edits;
    }
    // The name begins with the time, because edits must be merged in the order in which people made them.
    const QString file = formatText("%@/%@ %i",
        {folderOfKeptEdits(), QString::number(QDateTime::currentMSecsSinceEpoch()), int(catalog.id())});
    QDir().mkpath(folderOfKeptEdits());
    if (const Result error = feSaveFile(file, kept.encode())) {
        error.logFailure("keeping unsaved changes on this computer");
        return false;
    }
    std::vector<Catalog::Private::KeptFile> earlier; // the new file contains their edits, too
    {
        const std::lock_guard lock(d.mutex);
        earlier = std::exchange(d.keptEdits, {{file, edits}});
    }
    for (const auto &[path, count] : earlier)
        feDeleteFileAtPath(path).logFailure("deleting older kept changes");
    forgetSavedEdits(d); // a save may have finished meanwhile
    return true;
}

void CatalogStorage::forgetSavedEdits(Catalog::Private &d)
{
    std::vector<Catalog::Private::KeptFile> saved;
    {
        const std::lock_guard lock(d.mutex);
        const auto unsaved = std::ranges::stable_partition(
            d.keptEdits, [&](const auto &file) { return file.edits <= d.savedEdits; });
        saved.assign(d.keptEdits.begin(), unsaved.begin());
        d.keptEdits.erase(d.keptEdits.begin(), unsaved.begin());
    }
    for (const auto &[path, count] : saved)
        feDeleteFileAtPath(path).logFailure("deleting kept changes that are saved now");
}

void CatalogStorage::mergeKeptFile(const QString &path)
{
    constexpr quint64 largest = quint64(8) << 30;
    QByteArray content;
    if (const Result error = feLoadFile(path, &content, largest))
        return error.logFailure("reading changes kept on this computer");
    const std::optional<KeptEdits> kept = KeptEdits::decode(content);
    if (!kept)
        TavForceLog(formatText("changes kept on this computer can't be read: %@", {path}));
    if (!kept || kept->database != CatalogFolders::singleton().databasePath())
        return;
    const CatalogRef catalog = catalogOf(*kept);
    Result result = catalog ? merge(*kept, *catalog) : Result(Result::FileNotFound);
    while (result == Result::Busy || result == Result::UpdateOvertaken) {
        QThread::sleep(secondsBetweenTries);
        result = merge(*kept, *catalog);
    }
    if (result) {
        TavForceLog(formatText("changes kept on this computer can't be merged yet (%i): %@%@",
            {int(result), kept->database, kept->file}));
        return;
    }
    Catalog::Private &d = of(*catalog);
    {
        const std::lock_guard lock(d.mutex);
        d.keptEdits.push_back({path, d.edits});
    }
    save(*catalog).ignore("it's tried again every minute, and people are told then");
    forgetSavedEdits(d); // if the catalog had them already, there was nothing to save
    announce(Notify::CatalogDataChanged, dbGetCatalogToken(catalog->id()));
}

void CatalogStorage::mergeKeptEdits()
{
    static QThreadPool *const merger = [] {
        auto *pool = new QThreadPool; // never deleted, so that quitting doesn't wait for it
        pool->setMaxThreadCount(1);
        return pool;
    }();
    merger->start([database = CatalogFolders::singleton().databasePath()] {
        const QDir folder(folderOfKeptEdits());
        const QStringList files = folder.entryList(QDir::Files, QDir::Name);
        // People may start the program before the server is back.
        while (!files.isEmpty() && placeOf(0) != FolderPlace::There
            && CatalogFolders::singleton().databasePath() == database)
            QThread::sleep(secondsBetweenTries);
        for (const QString &name : files)
            mergeKeptFile(folder.filePath(name));
    });
}
