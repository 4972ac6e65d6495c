#include "catalog/storage/catalogprivate.h"
#include "catalog/storage/catalogstorage.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/contents/readagain.h"
#include "catalog/contents/updatemark.h"
#include "catalog/fileformat/catalogmerge.h"
#include "catalog/fileformat/keptedits.h"
#include "catalog/hooks/albums.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/folderplace.h"
#include "catalog/versions/itemfinder.h"
#include "core/base/bulkchange.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/values/dates.h"
#include "platform/files/hangingservers.h"

#include <QDateTime>
#include <QDir>
#include <QSet>
#include <QThread>
#include <QThreadPool>
#include <algorithm>

namespace {
constexpr int secondsBetweenTries = 5;

QString folderOfKeptEdits()
{
    return tavLogAppSupportFolderPath() + "/Unsaved Changes";
}

std::optional<KeptEdits> readKeptEdits(const QString &path)
{
    constexpr quint64 largest = quint64(8) << 30;
    QByteArray content;
    if (const Result error = feLoadFile(path, &content, largest)) {
        error.logFailure("reading changes kept on this computer");
        return {};
    }
    std::optional<KeptEdits> kept = KeptEdits::decode(content);
    if (!kept)
        TavForceLog(formatText("changes kept on this computer can't be read: %@", {path}));
    return kept;
}

// A folder may have been moved or renamed since. A copy of it has another file number or date of creation.
bool isSameFolderNow(const platform::FileId &then, const platform::FileId &now)
{
    return then.birth != 0 && then.birth == now.birth && then.inode == now.inode;
}

// A backup disk with the same name is mounted where the original was. But if the folder is newer than the
// edits, it has replaced the original. Some file systems also date their top folder when they are mounted.
bool isBackupInSamePlace(
    const platform::FileId &original, const EditTimes &editTimes, const platform::FileId &database)
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    return original.birth != 0 && database.birth != 0 && original.birth != database.birth
        && database.birth / nanoseconds < editTimes.last;
}

bool isOfOpenDatabase(const KeptEdits &kept)
{
    const CatalogFolders &folders = CatalogFolders::singleton();
    const platform::FileId file = folders.databaseFile();
    return isSameFolderNow(kept.databaseFile, file)
        || (kept.database == folders.databasePath()
            && !isBackupInSamePlace(kept.databaseFile, kept.editTimes, file));
}

// The catalog may have been renamed or moved. If there are several copies of it, only the one in its old
// place can be meant.
Result findCatalog(const KeptEdits &kept, CatalogRef *catalog)
{
    const CatalogList &list = CatalogList::singleton();
    const QString path = CatalogFolders::singleton().databasePath() + kept.file;
    const CatalogRef inPlace = list.findByPath(path);
    if (inPlace && CatalogStorage::isSameAs(*inPlace, kept.before)) {
        *catalog = inPlace;
        return Result::Ok;
    }
    const QByteArray uuid = kept.before.fields.value(CatalogField::Uuid);
    const std::vector<CatalogRef> copies =
        uuid.isEmpty() ? std::vector<CatalogRef>() : list.allByUuid(QString::fromUtf8(uuid));
    if (copies.size() == 1) {
        *catalog = copies.front();
        return Result::Ok;
    }
    if (!copies.empty())
        return Result::Failed;
    if (inPlace)
        return Result::FileNotFound;
    // If the server was away when the program started, its catalogs may not be in the list yet. The edits
    // have to wait until then, because albums couldn't follow them now.
    CatalogRef unlisted;
    if (const int error = CatalogStorage::open(path, 0, &unlisted))
        return error;
    return CatalogStorage::isSameAs(*unlisted, kept.before) ? Result::Busy : Result::FileNotFound;
}

// Returns 0 for the top of the database if the folder of the new catalog is gone, and nothing if it isn't in
// the list yet.
std::optional<quint32> folderFor(const KeptEdits &kept)
{
    const QString database = CatalogFolders::singleton().databasePath();
    const QString path = database + kept.file.first(kept.file.lastIndexOf('/'));
    const std::vector<dbCatFolderRecord> folders = CatalogFolders::singleton().all();
    auto found = std::ranges::find_if(
        folders, [&](const auto &folder) { return isSameFolderNow(*kept.folderOfNew, folder.file); });
    if (found == folders.end())
        found = std::ranges::find_if(
            folders, [&](const auto &folder) { return lsGetCatFolderPath(folder.id) == path; });
    if (found != folders.end())
        return found->id;
    return path == database || !feMayLeadToFolder(path) ? std::optional<quint32>(0) : std::nullopt;
}

// Whether nobody has saved this copy of the catalog since the edits were made. It may be an older backup.
bool isUnchangedCopy(const KeptEdits &kept, Catalog &catalog)
{
    ItemData items; // loading them also reads the saveMark
    if (CatalogStorage::reload(catalog) != 0 || catalog.load(&items) != 0)
        return false;
    const QByteArray mark = CatalogStorage::saveMark(catalog);
    return catalog.block().mCatalogModified < kept.before.block.mCatalogModified
        || (!mark.isEmpty() && (mark == kept.editedSave || mark == kept.startedSave));
}

NewerByItem newerOf(const KeptEdits &kept, const Catalog &catalog, const CatalogContents &theirs)
{
    if (catalog.needsSave())
        return [](quint32) { return Newer::Theirs; };
    return CatalogStorage::saveMark(catalog) == kept.startedSave
        ? mineIsNewer
        : newerByDate(theirs.block, catalog.file(), kept.editTimes);
}

// Album files call items by their names, so albums have to find them before the merge. Returns false if their
// server hangs again.
bool letAlbumsFindItems(quint32 catalog, const Albums::References &references)
{
    bool answers = false;
    const auto find = [&] {
        answers = platform::mayAskFor(fileSystemPath(CatalogFolders::singleton().databasePath()));
        if (answers)
            ask<Albums>()->itemsWillMerge(catalog, references);
    };
    return RunLoop::onMain(find, true) && answers;
}

struct TreeChanges {
    QHash<quint32, quint32> renumbered; // new IDs by the old ones
    std::vector<quint32> deleted, moved, renamed; // an item with a new ID is deleted and moved
};

TreeChanges changesBetween(const ItemData &before, const ItemData &now)
{
    QSet<quint32> changed;
    const auto note = [&](quint32 item) {
        changed.insert(item);
        return true;
    };
    memWalkDifferences(before.items, now.items, note);
    memWalkDifferences(before.fields, now.fields, note);
    QHash<quint32, quint32> newIDs; // of moved items, by the ID under which their blocks are stored
    for (const quint32 item : std::as_const(changed)) {
        if (!before.record(item))
            newIDs.insert(blocksOfItem(now, item), item);
    }
    TreeChanges changes;
    for (const quint32 item : std::as_const(changed)) {
        const ItemRecord *was = before.record(item), *is = now.record(item);
        if (was && !is) {
            const quint32 blocks = blocksOfItem(before, item);
            if (const quint32 newID = newIDs.value(blocks ? blocks : item)) {
                changes.renumbered.insert(item, newID);
                changes.moved.push_back(newID);
            }
            changes.deleted.push_back(item);
        } else if (was && was->parent != is->parent) {
            changes.moved.push_back(item);
        } else if (was && itemNameOnDisk(before, item) != itemNameOnDisk(now, item)) {
            changes.renamed.push_back(item);
        }
    }
    return changes;
}

// Albums drop what they can't find once they hear of a deletion, so they hear of everything in one event.
void tellOfMerge(quint32 catalog, const TreeChanges &changes)
{
    constexpr size_t mostOneByOne = 5;
    const auto &[renumbered, deleted, moved, renamed] = changes;
    const BulkChange bulk(deleted.size() + moved.size() + renamed.size() > mostOneByOne);
    Notifications::center().post(Notify::ItemsRenumbered, {catalog, renumbered});
    for (const quint32 item : deleted)
        announce(Notify::ItemDeleted, dbGetCatItemToken(catalog, item));
    for (const quint32 item : moved)
        announce(Notify::ItemMoved, dbGetCatItemToken(catalog, item));
    for (const quint32 item : renamed)
        announce(Notify::ItemRenamed, dbGetCatItemToken(catalog, item));
    ask<Albums>()->itemsHaveMerged(catalog);
}

// New items are left out, because the catalog's file doesn't have them yet.
Albums::References referencesInAlbums(quint32 catalog, const ItemData &before, const ItemData &now)
{
    const TreeChanges changes = changesBetween(before, now);
    QSet<quint32> changed(changes.moved.begin(), changes.moved.end());
    changed.unite({changes.renamed.begin(), changes.renamed.end()});
    QHash<quint32, quint32> oldIDs;
    for (const auto &[item, newID] : changes.renumbered.asKeyValueRange())
        oldIDs.insert(newID, item);
    Albums::References references = ask<Albums>()->referencesTo(catalog, changed);
    for (quint32 &item : references)
        item = oldIDs.value(item, item);
    references.removeIf([&](const auto &reference) {
        return now.record(reference.value()) && !before.record(reference.value());
    });
    return references;
}

// Returns the IDs that the items have now. Albums drop items that were deleted before the edits were kept.
// After an update by others, albums find their items by the names on the disk, which were new already.
Albums::References currentReferences(const KeptEdits &kept, const CatalogContents &now)
{
    if (kept.albumReferences.isEmpty() || UpdateMark::of(kept.before) != UpdateMark::of(now))
        return {};
    ItemFinder items(kept.before.data, now.data, false);
    Albums::References references;
    for (const auto &[reference, item] : kept.albumReferences.asKeyValueRange()) {
        // If the items weren't in memory, they had no edits to keep, and their IDs are still the same.
        const quint32 found = kept.before.itemsLoaded ? items.find(item) : item;
        if (found || !kept.before.data.record(item))
            references.insert(reference, found);
    }
    return references;
}

Result merge(const KeptEdits &kept, Catalog &catalog, LostEdits *lost)
{
    for (;;) {
        CatalogContents theirs;
        std::shared_ptr<const ChildrenIndex> children;
        int error = CatalogStorage::reload(catalog); // others may have saved it while the server was away
        if (!error)
            error = catalog.load(&theirs, &children);
        if (error)
            return error;
        if (!letAlbumsFindItems(catalog.id(), currentReferences(kept, theirs)))
            return Result::Busy;
        // Merging takes a while, so this doesn't lock the catalog.
        *lost = {};
        CatalogContents merged =
            mergeCatalogs(kept.before, kept.now, theirs, lost, newerOf(kept, catalog, theirs));
        merged.block.mCatID = theirs.block.mCatID;
        merged.block.mCatFolderID = theirs.block.mCatFolderID;
        const TreeChanges changes = changesBetween(theirs.data, merged.data);
        const auto replace = [&](Catalog::Edit &edit) {
            if (edit.block != theirs.block || edit.fields != theirs.fields
                || !edit.data.isCopyOf(theirs.data))
                return int(Result::ChangedMeanwhile);
            edit.block = merged.block;
            edit.fields = merged.fields;
            edit.data = merged.data;
            edit.treeChanged = true;
            return int(Result::Ok);
        };
        Result result = Result::Busy; // if the program is ending
        const auto replaceAndTell = [&] {
            // If memory was short, the catalog would have to be read here, where nobody may wait for a
            // server.
            result = catalog.isLoaded() ? catalog.edit(replace) : Result(Result::ChangedMeanwhile);
            if (!result)
                tellOfMerge(catalog.id(), changes);
        };
        RunLoop::onMain(replaceAndTell, true);
        if (result != Result::ChangedMeanwhile)
            return result;
    }
}
}

std::optional<KeptEdits> lastKeptOf(const QString &catalogFile, QString *path)
{
    const QDir folder(folderOfKeptEdits());
    for (const QString &name : folder.entryList(QDir::Files, QDir::Name | QDir::Reversed)) {
        *path = folder.filePath(name);
        std::optional<KeptEdits> kept = readKeptEdits(*path);
        if (kept && isOfOpenDatabase(*kept)
            && CatalogFolders::singleton().databasePath() + kept->file == catalogFile)
            return kept;
    }
    return {};
}

// If others have saved the catalog since, what they wrote is newer. Clocks and time zones differ, and servers
// may show old file dates, so both dates must be clearly earlier than our edit. If in doubt, the texts that
// everybody sees stay, and ours go to the log, where the person who wrote them can find them.
NewerByItem newerByDate(const dbmemCatBlock &theirs, const platform::FileId &file, const EditTimes &editTimes)
{
    constexpr qint64 clocksDifferBy = 5 * 60;
    constexpr qint64 nanoseconds = 1'000'000'000;
    const QDateTime saved = convMacDateTimeToCFDateRef(theirs.mCatalogModified);
    const qint64 latest = std::max(unixTimeFromCivil(saved), file.modified / nanoseconds);
    return [=](quint32 item) {
        return latest + clocksDifferBy > editTimes.of(item) ? Newer::Theirs : Newer::Mine;
    };
}

bool CatalogStorage::keepEdits(const Catalog &catalog)
{
    return keepEditsFor(CatalogFolders::singleton().databaseFile(), catalog);
}

bool CatalogStorage::keepEditsFor(const platform::FileId &databaseFile, const Catalog &catalog)
{
    Catalog::Private &d = of(catalog);
    const std::optional<dbCatFolderRecord> folder =
        CatalogFolders::singleton().find(catalog.block().mCatFolderID);
    const QString database = CatalogFolders::singleton().databasePath(), path = catalog.path();
    KeptEdits kept;
    kept.database = database;
    kept.databaseFile = databaseFile;
    kept.file = path.sliced(path.startsWith(database) ? database.size() : 0);
    quint64 edits;
    {
        const std::lock_guard lock(d.mutex);
        const bool isNew = !d.stored.exists();
        if (isNew ? !d.now.itemsLoaded || path.isNull()
                  : d.isDamaged() || d.now.itemsLoaded != d.stored.contents.itemsLoaded)
            return false;
        kept.before = isNew ? d.firstContents.value_or(d.now) : d.stored.contents;
        if (isNew)
            kept.folderOfNew = folder ? folder->file : platform::FileId();
        kept.now = d.now;
        kept.startedSave = d.startedSave;
        kept.editedSave = d.stored.saveMark;
        kept.editTimes = d.editTimes;
        // If everything is saved, the file is for albums, and stays until the next edit is saved.
        edits = qMax(d.edits, d.savedEdits + 1);
    }
    if (RunLoop::isMainThread()) // otherwise, albums find the items only if they know their present names
        kept.albumReferences = referencesInAlbums(catalog.id(), kept.before.data, kept.now.data);
    // The name begins with the time, so that these edits don't replace newer ones.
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
    for (const auto &[path, count] : earlier) {
        if (path != file) // edits kept twice within a millisecond have the same name
            feDeleteFileAtPath(path).logFailure("deleting older kept changes");
    }
    forgetSavedEdits(d); // a save may have finished meanwhile
    return true;
}

void CatalogStorage::keepForOriginal(const Catalog &catalog)
{
    Catalog::Private &d = of(catalog);
    if (!catalog.needsSave() || placeOf(0) != FolderPlace::There)
        return;
    const platform::FileId database = CatalogFolders::singleton().databaseFile();
    std::unique_lock lock(d.mutex);
    const platform::FileId original = std::exchange(d.editedDatabase, database);
    if (!isBackupInSamePlace(original, d.editTimes, database))
        return;
    lock.unlock();
    keepEditsFor(original, catalog);
    lock.lock();
    d.keptEdits.clear(); // saving these edits in the backup must not delete them here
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

void CatalogStorage::forgetEdits(const Catalog &catalog)
{
    Catalog::Private &d = of(catalog);
    {
        const std::lock_guard lock(d.mutex);
        d.savedEdits = d.edits;
    }
    forgetSavedEdits(d);
}

// Adds a new catalog that was never saved to the list.
Result CatalogStorage::addKept(const KeptEdits &kept, CatalogRef *catalog)
{
    ItemData data = kept.now.data;
    if (const int error = forgetBlocks(data))
        return error;
    Result result = Result::Cancelled;
    const auto add = [&] {
        const std::optional<quint32> folder = folderFor(kept);
        if (!folder || !isOfOpenDatabase(kept)) {
            result = Result::Busy;
            return;
        }
        dbmemCatBlock block = kept.now.block;
        block.mCatID = CatalogList::singleton().takeNextID();
        block.mCatFolderID = *folder;
        *catalog = std::make_shared<Catalog>(block, kept.now.fields);
        (*catalog)->setPlace(*folder, kept.file.sliced(kept.file.lastIndexOf('/') + 1));
        fill(**catalog, data, nullptr);
        CatalogList::singleton().add(*catalog);
        announce(Notify::ItemAdded, dbGetCatalogToken(block.mCatID));
        result = Result::Ok;
    };
    RunLoop::onMain(add, true); // where people can't open another database meanwhile
    return result;
}

bool CatalogStorage::hasEditsOf(const Catalog &catalog, const QString &keptFile)
{
    const Catalog::Private &d = of(catalog);
    const std::lock_guard lock(d.mutex);
    return std::ranges::any_of(d.keptEdits, [&](const auto &file) { return file.path == keptFile; });
}

// Returns false if the catalog is in use, and adds it to `busy`. Older edits of the same catalog then have to
// wait, too. People may have copied the database to another place, so a copy gets the edits as well, but only
// once. Their file stays for the original, whose disk may only be away.
bool CatalogStorage::mergeKeptFile(const QString &path, QStringList *busy, QStringList *locked)
{
    const std::optional<KeptEdits> kept = readKeptEdits(path);
    if (!kept)
        return true;
    if (busy->contains(kept->file))
        return false;
    CatalogRef catalog;
    Result result = findCatalog(*kept, &catalog);
    if (!result && hasEditsOf(*catalog, path))
        return true;
    const bool isOriginal = isOfOpenDatabase(*kept);
    if (!isOriginal && result != Result::Busy && (result || !isUnchangedCopy(*kept, *catalog)))
        return true;
    LostEdits lost;
    if (!result)
        result = merge(*kept, *catalog, &lost);
    else if (result == Result::FileNotFound && kept->folderOfNew)
        result = addKept(*kept, &catalog);
    if (result == Result::Busy || result == Result::UpdateOvertaken) {
        *busy << kept->file;
        return false;
    }
    if (isOriginal && result == Result::WritePermission && !locked->contains(catalog->name()))
        *locked << catalog->name();
    if (result) {
        TavForceLog(formatText("changes kept on this computer can't be merged yet (%i): %@%@",
            {int(result), kept->database, kept->file}));
        return true;
    }
    Catalog::Private &d = of(*catalog);
    if (isOriginal) {
        reportLostEdits(*catalog, lost);
        const std::lock_guard lock(d.mutex);
        d.keptEdits.push_back({path, d.edits});
    }
    RunLoop::onMain([] { ask<Albums>()->saveNow(); }, true); // albums come first; see there
    save(*catalog).ignore("it's tried again every minute, and people are told then");
    forgetSavedEdits(d); // if the catalog had them already, there was nothing to save
    announce(Notify::CatalogDataChanged, dbGetCatalogToken(catalog->id()));
    return true;
}

void CatalogStorage::passKeptEditsOn(const Catalog &replaced)
{
    Catalog::Private &d = of(replaced);
    std::vector<Catalog::Private::KeptFile> kept;
    {
        const std::lock_guard lock(d.mutex);
        kept = std::exchange(d.keptEdits, {});
    }
    QStringList busy, locked;
    for (const auto &[path, edits] : kept)
        mergeKeptFile(path, &busy, &locked);
}

void CatalogStorage::mergeKeptEdits(const std::function<void(const QStringList &locked)> &finish)
{
    static QThreadPool *const merger = [] {
        auto *pool = new QThreadPool; // never deleted, so that quitting doesn't wait for it
        pool->setMaxThreadCount(1);
        return pool;
    }();
    const QDir folder(folderOfKeptEdits());
    merger->start([=, database = CatalogFolders::singleton().databasePath()] {
        // The newest come first, since older edits don't replace what was saved later.
        QStringList files = folder.entryList(QDir::Files, QDir::Name | QDir::Reversed), locked;
        while (!files.isEmpty() && CatalogFolders::singleton().databasePath() == database) {
            QStringList busy;
            // People may start the program before the server is back.
            if (placeOf(0) == FolderPlace::There)
                files.removeIf([&](const QString &name) {
                    return mergeKeptFile(folder.filePath(name), &busy, &locked);
                });
            if (!files.isEmpty())
                QThread::sleep(secondsBetweenTries);
        }
        const auto end = [=] {
            if (CatalogFolders::singleton().databasePath() == database)
                finish(locked);
        };
        RunLoop::onMain(end, false);
    });
}
