#include "inspector/commands/removal.h"

#include "catalog/database/coresync.h"
#include "catalog/database/database.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemsasseen.h"
#include "catalog/entries/itemtrashing.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/bulkchange.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/leftalone.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "core/text/countedtext.h"
#include "inspector/commands/commands.texts.h"
#include "platform/files/files.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <numeric>
#include <ranges>

namespace {
constexpr CountedText removalOf = {Text::Removal, Text::RemovalOfItems};

void takeInFolder(VXCoreDatabase &database, quint32 folder)
{
    database.sync()->syncOneFolder(folder);
    for (const quint32 inside : CatalogFolders::singleton().inFolder(folder))
        takeInFolder(database, inside);
}

// Gives a catalog or catalog folder its former ID, by which other steps know it. The synchronization takes in
// everything else, such as links.
void takeInAs(const pmrToken &former, const QString &path)
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const std::optional<quint32> around = database->findCatFolderID(QFileInfo(path).path());
    if (!around)
        return;
    if (former.theClass == ItemClass::CatalogFolder) {
        const bool isFree = !CatalogFolders::singleton().find(former.catID);
        if (!database->findCatFolderID(path))
            database->addCatFolderPath(path, *around, true, isFree ? former.catID : 0);
        return;
    }
    const bool isListed = lsGetCatalogIDFromFilePath(path) || CatalogList::singleton().find(former.catID);
    CatalogRef catalog;
    if (isListed || feIsLink(path) || CatalogStorage::open(path, *around, &catalog, former.catID) != 0)
        return;
    CatalogList::singleton().add(catalog);
    announce(Notify::ItemAdded, former);
}

// Returns the item of a file that is back in the database folder, or null if there is none.
ItemRef takenIn(const pmrToken &former, const QString &path)
{
    if (FileTree *tree = FileTree::of(former.theClass)) {
        const pmrToken item = tree->takeIn(path);
        return item.isNull() ? nullptr : VextalItem::itemWithPMRToken(item);
    }
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const std::optional<quint32> around = database->findCatFolderID(QFileInfo(path).path());
    if (!around)
        return nullptr;
    database->sync()->syncOneFolder(*around);
    if (former.theClass == ItemClass::Catalog) {
        const quint32 catalog = lsGetCatalogIDFromFilePath(path);
        return catalog ? VextalItem::itemWithCatalog(catalog) : nullptr;
    }
    const std::optional<quint32> folder = database->findCatFolderID(path);
    if (!folder)
        return nullptr;
    takeInFolder(*database, *folder);
    return VextalItem::itemWithCatalogFolder(*folder);
}

// If some files can't be restored, because people have emptied the Trash or another file has taken the name,
// the others are. Returns the paths in the Trash of those that couldn't be restored. Sets `canTryAgain` if
// the reason may pass for some of them (see mayWorkLater()).
QSet<QString> putBackFiles(const QList<QList<TrashedItem>> &files, bool *canTryAgain)
{
    PanelProgress progress(
        {.title = Text::BringingItemsBack(), .total = quint64(files.size()), .stopButton = {}});
    qsizetype done = 0;
    QSet<QString> failed;
    Result why;
    QString first;
    for (const QList<TrashedItem> &file : files) {
        if (const Result error = putBackFromTrash(file)) {
            if (failed.isEmpty()) {
                why = error;
                first = file.first().path;
            }
            failed << file.first().inTrash;
            *canTryAgain |= mayWorkLater(error);
        }
        progress.setDone(quint64(++done));
    }
    if (!failed.isEmpty()) {
        constexpr CountedText stay = {Text::OneFileStaysInTrash, Text::FilesStayInTrash};
        displayMessageAndInformation(stay(failed.size()), first + "\n" + resultText(why));
    }
    return failed;
}
}

Result Removal::trash(quint32 catalog, quint32 item, const QString &path, std::vector<quint32> *items)
{
    TrashedFiles trashed;
    const Result error = trashFileOfItem(catalog, item, path, &trashed);
    if (!trashed.files.isEmpty())
        m_originals.push_back({catalog, ask<Volumes>()->mountedPath(catalog), trashed.files, trashed.items});
    std::ranges::copy(trashed.items, std::back_inserter(*items));
    return error;
}

Result Removal::putBackLast()
{
    const Result error = putBackFromTrash(m_originals.back().files);
    if (!error)
        m_originals.pop_back();
    return error;
}

Result Removal::settle(quint32 catalog) const
{
    QList<TrashedItem> files;
    for (const TrashedOriginal &original : m_originals) {
        if (original.catalog == catalog)
            files << original.files;
    }
    return settleInTrash(files);
}

bool Removal::hasTrashed(const QString &path) const
{
    // On memory cards, catalogs can spell the name of a file differently.
    return std::ranges::any_of(m_originals, [&](const TrashedOriginal &original) {
        return std::ranges::any_of(original.files, [&](const TrashedItem &item) {
            return (path + '/').startsWith(item.path + '/', Qt::CaseInsensitive);
        });
    });
}

QMap<QString, pmrToken> Removal::contentsOf(quint32 folder)
{
    QMap<QString, pmrToken> inside;
    for (const CatalogRef &catalog : CatalogList::singleton().inFolder(folder))
        inside.insert(catalog->path(), dbGetCatalogToken(catalog->id()));
    for (const quint32 inner : CatalogFolders::singleton().inFolder(folder)) {
        const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(inner);
        if (!record || record->isAlias) // only the link to it goes to the Trash
            continue;
        inside.insert(lsGetCatFolderPath(inner), dbGetCatFolderToken(inner));
        inside.insert(contentsOf(inner));
    }
    return inside;
}

void Removal::addFile(const pmrToken &item, const TrashedItem &file, const QMap<QString, pmrToken> &inside)
{
    if (file.inTrash.isNull())
        return;
    m_libraryFiles.push_back({item, file, inside});
    countOne();
}

void Removal::offerToTakeBack(const QString &step) const
{
    offer(&UndoManager::registerUndo, step);
}

void Removal::offer(Register how, const QString &step) const
{
    constexpr qint64 bytesOfFile = 400;
    qint64 memory = std::ssize(m_originals) * bytesOfFile;
    for (const RemovedItems &items : m_items)
        memory += items.memory();
    if (!m_items.empty() || !m_originals.empty() || !m_libraryFiles.empty()) {
        (UndoManager::singleton().*how)(
            qApp, step.isNull() ? removalOf(m_count) : step, [removal = *this] { removal.takeBack(); },
            memory);
    }
}

static platform::FileId fileOf(const VextalItem &item)
{
    platform::FileId file;
    const int error = platform::fileId(fileSystemPath(item.currentPath(false)), &file);
    return error ? platform::FileId() : file;
}

static bool isAnotherFile(const platform::FileId &now, const platform::FileId &before)
{
    return now.inode && !now.sameFile(before) && (now.size != before.size || now.modified != before.modified);
}

// Returns the path of each item's folder, which people may have renamed or moved since the removal.
static QHash<quint32, QString> folderPathsNow(const RemovedItems &items)
{
    const quint32 catalog = items.catalog();
    QHash<quint32, QString> paths, byItem;
    for (const auto &[item, folder] : items.foldersNow().asKeyValueRange()) {
        if (!paths.contains(folder))
            paths.insert(folder, folder ? dbGetCatalogItemPath(catalog, folder) : catalogStartPath(catalog));
        byItem.insert(item, paths.value(folder));
    }
    return byItem;
}

QList<QList<TrashedItem>> Removal::originalsNow() const
{
    if (m_originals.empty())
        return {};
    QHash<quint32, QHash<quint32, QString>> folders; // by catalog and item
    for (const RemovedItems &items : m_items)
        folders[items.catalog()].insert(folderPathsNow(items));
    QHash<quint32, QString> mountPaths;
    QList<QList<TrashedItem>> now;
    for (const TrashedOriginal &original : m_originals) {
        if (!mountPaths.contains(original.catalog))
            mountPaths.insert(original.catalog, ask<Volumes>()->mountedPath(original.catalog));
        const QString before = original.mountPath + '/', mountPath = mountPaths.value(original.catalog);
        QList<TrashedItem> &files = now.emplace_back(original.files);
        if (original.mountPath.isNull() || mountPath.isNull())
            continue;
        for (TrashedItem &file : files) {
            for (QString *path : {&file.path, &file.inTrash}) {
                if (path->startsWith(before))
                    *path = mountPath + '/' + path->sliced(before.size());
            }
        }
        const QString folder = original.items.empty()
            ? QString()
            : folders.value(original.catalog).value(original.items.front());
        if (folder.isNull())
            continue;
        for (TrashedItem &file : files)
            file.path = QDir(folder).filePath(QFileInfo(file.path).fileName());
    }
    return now;
}

void Removal::takeBack() const
{
    QSet<quint32> catalogs; // those with files in the Trash
    for (const TrashedOriginal &original : m_originals)
        catalogs << original.catalog;
    if (!bringMediaOrKeepStep(catalogs))
        return;
    const QList<QList<TrashedItem>> originals = originalsNow();
    Removal rest(m_redo);
    rest.m_isRest = true;
    const std::vector<RemovedItems> items = takeBackOriginals(originals, &rest);
    ItemList back =
        takeBackLibraryFiles(&rest); // first, because the items belong in these catalogs and albums
    // After a message, people can make room for the files and try again. If they try again and still no file
    // can be restored, the files stay in the Trash, so that the next Undo goes on to earlier steps. But while
    // the disk is full or write-protected, the step stays, because their comments would be lost with it.
    if (m_isRest && !rest.m_canTryAgain && rest.m_originals.size() == m_originals.size()
        && rest.m_libraryFiles.size() == m_libraryFiles.size())
        rest = Removal(m_redo);
    back += takeBackItems(items, &rest);
    rest.offer(&UndoManager::registerRest);
    if (back.isEmpty())
        return;
    const RememberedItems remembered(back);
    QSet<QString> trashed; // hasTrashed() searches the whole list each time
    for (const QList<TrashedItem> &group : originals) {
        for (const TrashedItem &file : group)
            trashed << file.path;
    }
    // New files may take the names of these. Redo leaves them alone.
    QList<platform::FileId> files;
    for (const ItemRef &item : back) {
        const bool hasFile = !trashed.isEmpty() && trashed.contains(item->currentPath(false));
        files << (hasFile ? fileOf(*item) : platform::FileId());
    }
    UndoManager::singleton().registerUndo(
        qApp, removalOf(back.size()),
        [catalogs, remembered, files, redo = m_redo] {
            if (!bringMediaOrKeepStep(catalogs))
                return;
            UndoManager::singleton().keepStepIfNothingChanges();
            ItemList items = remembered.find();
            for (qsizetype i = 0; i < items.size(); ++i) {
                if (items[i] && files[i].inode && isAnotherFile(fileOf(*items[i]), files[i]))
                    items[i] = nullptr;
            }
            tellLeftAlone(items.removeAll(nullptr));
            redo(items);
        },
        remembered.memory() + files.size() * qsizetype(sizeof(platform::FileId)));
}

// If a file isn't in the Trash, people may have emptied it, or a copy of the right disk is connected. So they
// can try again once.
bool Removal::mayBeRestoredLater(const TrashedItem &file) const
{
    return !m_isRest || feFileExists(file.inTrash);
}

// Returns the items that can be restored now. Those whose files stay in the Trash can't: other files may have
// their names.
std::vector<RemovedItems> Removal::takeBackOriginals(
    const QList<QList<TrashedItem>> &files, Removal *rest) const
{
    const QSet<QString> failed = putBackFiles(files, &rest->m_canTryAgain);
    QHash<quint32, QSet<quint32>> inTrash; // by catalog
    for (qsizetype i = 0; i < files.size(); ++i) {
        const TrashedItem &file = files[i].first();
        if (!failed.contains(file.inTrash) || !mayBeRestoredLater(file))
            continue;
        const TrashedOriginal &original = m_originals[size_t(i)];
        rest->m_originals.push_back(original);
        rest->countOne();
        inTrash[original.catalog].unite({original.items.begin(), original.items.end()});
    }
    if (inTrash.isEmpty())
        return m_items;
    std::vector<RemovedItems> now;
    for (const RemovedItems &items : m_items) {
        const QSet<quint32> waiting = inTrash.value(items.catalog());
        for (const bool waits : {false, true}) {
            const RemovedItems some =
                items.only([&](quint32 item) { return waiting.contains(item) == waits; });
            if (some.count() > 0)
                (waits ? rest->m_items : now).push_back(some);
        }
    }
    return now;
}

// People may have cataloged a disk again after they deleted its catalog. They can't undo that, so the file of
// the old catalog gets another name.
static QString freePathFor(const pmrToken &item, const QString &path)
{
    const QFileInfo file(path);
    return item.theClass == ItemClass::Catalog && feFileExists(path)
        ? file.path() + '/' + feGetUniqueFileName(file.path(), file.completeBaseName(), file.suffix())
        : path;
}

// Folders were removed last, so they are restored first.
ItemList Removal::takeBackLibraryFiles(Removal *rest) const
{
    ItemList back;
    std::vector<LibraryFile> removed(m_libraryFiles.rbegin(), m_libraryFiles.rend());
    QList<QList<TrashedItem>> files;
    for (LibraryFile &one : removed) {
        one.file.path = freePathFor(one.item, one.file.path);
        files << QList{one.file};
    }
    const QSet<QString> failed = putBackFiles(files, &rest->m_canTryAgain);
    std::vector<const LibraryFile *> restored;
    for (const LibraryFile &one : removed) {
        if (!failed.contains(one.file.inTrash)) // otherwise, something else may have taken its place
            restored.push_back(&one);
    }
    for (const LibraryFile &one : m_libraryFiles) {
        if (failed.contains(one.file.inTrash) && mayBeRestoredLater(one.file))
            rest->addFile(one.item, one.file, one.inside);
    }
    for (const LibraryFile *one : restored) { // all of them before the first synchronization
        if (FileTree *tree = FileTree::of(one->item.theClass)) {
            tree->expect(one->file.path, one->item.catID);
            continue;
        }
        takeInAs(one->item, one->file.path);
        for (const auto &[path, token] : one->inside.asKeyValueRange())
            takeInAs(token, path);
    }
    for (const LibraryFile *one : restored) {
        if (const ItemRef item = takenIn(one->item, one->file.path))
            back << item;
    }
    return back;
}

ItemList Removal::takeBackItems(const std::vector<RemovedItems> &removed, Removal *rest) const
{
    constexpr qsizetype mostOneByOne = 5;
    qsizetype count = std::transform_reduce(removed.begin(), removed.end(), qsizetype(0), std::plus(),
        [](const RemovedItems &items) { return items.count(); });
    const BulkChange bulk(count > mostOneByOne);
    PanelProgress progress({.title = Text::BringingItemsBack(), .stopButton = {}});
    progress.setIndeterminate(true);
    std::vector<std::pair<const RemovedItems *, RemovedItems::Restored>> unsaved;
    // Backward, because each knows its places in albums after the ones before it were removed.
    for (const RemovedItems &items : removed | std::views::reverse) {
        RemovedItems::Restored restored;
        const Result error = items.bringBack(&restored);
        if (!error)
            unsaved.emplace_back(&items, std::move(restored));
        // The whole catalog was deleted. It may be one of those that stay in the Trash for now.
        const bool isCatalogGone = error == Result::NotFound;
        if (!error || (isCatalogGone && rest->m_libraryFiles.empty()))
            continue;
        if (dbIsCatalogLockedForUpdate(items.catalog()))
            tellCatalogIsBeingUpdated(dbGetCatalogString(items.catalog(), CatalogString::Name));
        else if (!isCatalogGone)
            ioError(Text::ToBringItemsBack, error);
        rest->m_items.insert(rest->m_items.begin(), items);
        rest->m_count += items.count();
        count -= items.count();
    }
    // Save only when everything is restored, because people can quit during a long save.
    RememberedItems saved;
    ItemList back;
    for (const auto &[items, restored] : unsaved) {
        {
            const ManyItemReads reads;
            for (const ItemRef &item : std::as_const(back)) // the next save may take long
                saved.add(item);
        }
        back = items->saveRestored(restored);
    }
    back = saved.find() + back;
    back.removeAll(nullptr);
    tellLeftAlone(count - back.size());
    return back;
}
