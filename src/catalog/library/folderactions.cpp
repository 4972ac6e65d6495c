/*
 * Creates, renames, moves and trashes catalog folders and writes their information files. These
 * operations change the disk first and the list of CatalogFolders only after that succeeded, so a
 * failed step on the disk leaves the folder's record at its old place and name. The usual path is
 * to wait for a server that hangs, look up the record, check the request, hold the catalogs below
 * the folder, change the disk and then edit the record. Errors travel as Result or as errno
 * values, and zero means success.
 */
#include "catalog/library/folderactions.h"

#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogmoves.h"
#include "catalog/library/catalognames.h"
#include "catalog/library/folderentries.h"
#include "catalog/library/folderinformation.h"
#include "catalog/library/library.texts.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/base/results.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/files/trash.h"
#include "platform/files/hangingservers.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <cerrno>
#include <sys/stat.h>

namespace {
CatalogFolders &folders()
{
    return CatalogFolders::singleton();
}

// The path of the folder's own entry. For a link, this is the link, not its target.
QString entryPath(const dbCatFolderRecord &folder)
{
    if (!folder.isAlias)
        return lsGetCatFolderPath(folder.id);
    const QString parent = lsGetCatFolderPath(folder.parent);
    return parent.isNull() ? QString() : parent + '/' + folder.aliasFileName;
}

// Climbs from `folder` to its parents until it meets `outer`, so a folder counts as inside itself.
// The climb ends at 0 before comparing, so the answer for an `outer` of 0 is false.
bool isInside(quint32 folder, quint32 outer)
{
    constexpr int deepest = 4096; // in case the folders form a loop
    for (int depth = 0; folder != 0 && depth < deepest; ++depth) {
        if (folder == outer)
            return true;
        const std::optional<dbCatFolderRecord> record = folders().find(folder);
        folder = record ? record->parent : 0;
    }
    return false;
}

// Gathers the catalogs of the folder itself and then, by recursion, those of its subfolders.
std::vector<CatalogRef> catalogsBelow(quint32 folder)
{
    std::vector<CatalogRef> catalogs = CatalogList::singleton().inFolder(folder);
    for (quint32 inside : folders().inFolder(folder))
        std::ranges::move(catalogsBelow(inside), std::back_inserter(catalogs));
    return catalogs;
}

// While this object exists, no catalog in the folder is read or saved by this program, so the folder can be
// renamed or moved.
class FolderHold {
public:
    explicit FolderHold(quint32 folder)
        : m_catalogs(catalogsBelow(folder))
    {
        for (const CatalogRef &catalog : m_catalogs)
            m_locks.push_back(CatalogStorage::lockFile(*catalog));
    }

private:
    // The locks are declared after the catalogs, so they are released first, while the references
    // to the catalogs still exist.
    std::vector<CatalogRef> m_catalogs;
    std::vector<CatalogStorage::FileLock> m_locks;
};

// Moves the folder's own entry to the full path `to`. For a link only the link moves, and its
// target stays where it is.
int moveFolder(const dbCatFolderRecord &folder, quint32 target, const QString &to)
{
    const FolderHold hold(folder.id);
    const QString from = entryPath(folder);
    const int error =
        folder.isAlias ? moveLink(from, to, lsGetCatFolderPath(folder.id)) : feMoveItem(from, to);
    if (error)
        return error;
    // The last part of `to` may differ from the old name if a clash was resolved: "/db/A/Trip 2"
    // gives "Trip 2". For a link this is the name of the link file, while `name` stays that of the
    // target.
    folders().edit(folder.id, [&](dbCatFolderRecord &record) {
        (record.isAlias ? record.aliasFileName : record.name) = to.sliced(to.lastIndexOf('/') + 1);
        record.parent = target;
        // Makes lsSaveFolderInfos write the information file again at the next save.
        record.infoSaved = false;
    });
    return Result::Ok;
}

// Makes the folder on the disk and fills in only `name` and `file` of the record. The caller adds
// the rest and puts the record into the list.
Result makeFolder(quint32 parent, const QString &name, dbCatFolderRecord *folder)
{
    const QString parentPath = lsGetCatFolderPath(parent);
    if (parentPath.isNull())
        return Result::NoCatalogFolder;
    if (!awaitHangingServer(parentPath))
        return ETIMEDOUT;
    folder->name = feGetUniqueFolderName(parentPath, safeFileName(name));
    if (isDatabaseInformation(folder->name))
        return Result::BadParameter;
    // Asked again directly before the change, because the server may have begun to hang since the
    // wait above.
    const QByteArray path = fileSystemPath(parentPath + '/' + folder->name);
    if (!platform::mayChange(path))
        return ETIMEDOUT;
    if (::mkdir(path.constData(), ACCESSPERMS) != 0)
        return fileResult(errno);
    platform::fileId(path, &folder->file);
    return Result::Ok;
}

// Returns Busy before anything is moved if a catalog is being updated, though catalogs earlier in
// the loop may already have been saved. A failed save is only logged and doesn't stop the move.
int trashFolder(const dbCatFolderRecord &folder, TrashedItem *trashed)
{
    for (const CatalogRef &catalog : catalogsBelow(folder.id)) {
        if (lsCatalogIsBusy(catalog->id(), CatalogUse::Update))
            return Result::Busy;
        CatalogStorage::save(*catalog).logFailure(
            "saving a catalog for the Trash"); // people may want it back
    }
    // Must come after the saving above, because no catalog below the folder can be saved while the
    // hold exists.
    const FolderHold hold(folder.id);
    return moveToTrash(entryPath(folder), trashed);
}
}

bool awaitCatFolder(quint32 id)
{
    const std::optional<dbCatFolderRecord> folder = folders().find(id);
    const bool isLinked = folder && folder->isAlias; // the link may be on another server than the folder
    return (!isLinked || awaitHangingServer(lsGetCatFolderPath(folder->parent)))
        && awaitHangingServer(lsGetCatFolderPath(id));
}

quint32 lsCreateNewCatalogFolder(quint32 parent, const QString &name, Result *error)
{
    dbCatFolderRecord folder;
    // Only a null name gets the default text. An empty name that isn't null is passed on as it is.
    const Result result = makeFolder(parent, name.isNull() ? Text::NewFolder() : name, &folder);
    if (error)
        *error = result;
    if (result)
        return 0;
    folder.created = folder.modified = KVGetDateTime();
    folder.parent = parent;
    const quint32 id = folders().add(folder);
    announce(Notify::ItemAdded, dbGetCatFolderToken(id));
    return id;
}

bool lsCountForeignItems(const QString &path, QString *found)
{
    // Judges a file by its own name and path only. A file with an ordinary name inside a folder
    // like ".x" is therefore still foreign.
    const auto isOurs = [](const QFileInfo &file) {
        const QString name = file.fileName();
        return name == FolderInformation::fileName() || name.startsWith('.')
            || name.compare("folder.png", Qt::CaseInsensitive) == 0
            || lsGetCatalogIDFromFilePath(file.filePath()) != 0;
    };
    const auto tell = [found](const QString &item) {
        if (found)
            *found = item;
        return true;
    };
    // If we can't read a folder, it may contain anything.
    const auto isClosed = [](const QString &folder) { return !QFileInfo(folder).isReadable(); };
    if (!platform::mayAskFor(fileSystemPath(path)) || isClosed(path))
        return tell(path);
    // Hidden makes the iterator also enter folders whose names start with a dot, so that foreign
    // files in them are found.
    QDirIterator items(
        path, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (items.hasNext()) {
        items.next();
        const QFileInfo item = items.fileInfo();
        if (item.isSymLink())
            continue;
        // A folder counts only if it can't be read. The files in a readable one are visited by the
        // iterator itself.
        if (item.isDir() ? isClosed(item.filePath()) : !isOurs(item))
            return tell(item.filePath());
    }
    return false;
}

// The catalog hasn't been saved yet or is being updated, so it exists only in memory. Move it to the database
// folder.
static void keepWithoutFolder(const CatalogRef &catalog)
{
    const QFileInfo file(lsGetCatFileNameCFString(catalog->id()));
    // The name must be unique, because the database folder may already have a catalog file called
    // the same.
    catalog->setPlace(0, feGetUniqueFileName(lsGetCatFolderPath(0), file.completeBaseName(), file.suffix()));
    announce(Notify::ItemMoved, dbGetCatalogToken(catalog->id()));
}

// Works from the inside out: first the catalogs, then the subfolders, and the folder itself last.
// Listeners thus hear of a deleted subfolder before its parent.
void lsRemoveCatFolderData(quint32 id)
{
    for (const CatalogRef &catalog : CatalogList::singleton().inFolder(id)) {
        if (catalog->file().inode == 0 || lsCatalogIsBusy(catalog->id(), CatalogUse::Update))
            keepWithoutFolder(catalog);
        else if (killCatalog(catalog->id(), false))
            CatalogStorage::reportUnsavedEdits(*catalog);
    }
    for (quint32 inside : folders().inFolder(id))
        lsRemoveCatFolderData(inside);
    folders().remove(id);
    announce(Notify::ItemDeleted, dbGetCatFolderToken(id));
}

// The database folder, ID 0, is left alone and reported as success. The lists change only after
// the move to the Trash succeeded.
Result lsKillCatFolder(quint32 id, TrashedItem *trashed)
{
    if (id == 0)
        return Result::Ok;
    if (!awaitCatFolder(id))
        return ETIMEDOUT;
    const std::optional<dbCatFolderRecord> folder = folders().find(id);
    if (!folder)
        return Result::NotFound;
    // For a link this examines the folder behind it, although only the link goes to the Trash.
    if (lsCountForeignItems(lsGetCatFolderPath(id)))
        return Result::Failed;
    const int error = trashFolder(*folder, trashed);
    if (!error)
        lsRemoveCatFolderData(id);
    return error;
}

// Doesn't wait for a hanging server itself. dbSetCatalogFolderName does that before it calls this.
Result lsRenameCatFolder(quint32 id, const QString &newName)
{
    const std::optional<dbCatFolderRecord> folder = folders().find(id);
    const QString path = lsGetCatFolderPath(id);
    if (!folder || path.isNull())
        return Result::NotFound;
    const QString name = safeFileName(newName);
    if (name == folder->name)
        return Result::Ok;
    if (isDatabaseInformation(name)) // a folder with this name would never be shown again
        return Result::FileExistsAlready;
    const FolderHold hold(id);
    // Keeps the path up to its last slash: "/db/Old" and the name "New" give "/db/New". For a
    // link, `path` is the target, so the folder behind the link is renamed.
    const QString newPath = path.first(path.lastIndexOf('/') + 1) + name;
    const int error =
        folder->isAlias ? renameBehindLink(entryPath(*folder), path, newPath) : feMoveItem(path, newPath);
    if (error)
        return error;
    folders().edit(id, [&](dbCatFolderRecord &record) {
        record.name = name;
        record.infoSaved = false;
        if (record.isAlias)
            record.aliasTarget = newPath;
    });
    return Result::Ok;
}

Result lsMoveCatFolder(quint32 id, quint32 target, NameClash clash)
{
    if (!awaitCatFolder(id) || !awaitCatFolder(target))
        return ETIMEDOUT;
    const std::optional<dbCatFolderRecord> folder = folders().find(id);
    const QString targetPath = lsGetCatFolderPath(target);
    // Moving a folder to itself or to the parent it already has is no error. Checking this first
    // also keeps the folder from clashing with its own name below.
    if (!folder || targetPath.isNull() || id == target || folder->parent == target)
        return Result::Ok;
    // If 9 lies in 7 and 7 lies in 5, moving 5 into 9 climbs 9, 7, 5 and is refused. Otherwise the
    // folder would end up in its own subfolder.
    if (isInside(target, id))
        return Result::BadParameter;
    const QString from = entryPath(*folder);
    QString name = from.sliced(from.lastIndexOf('/') + 1);
    if (feFileExists(targetPath + '/' + name)) {
        if (clash != NameClash::NewName)
            return Result::FileExists;
        name = feGetUniqueFolderName(targetPath, name);
    }
    if (const int error = moveFolder(*folder, target, targetPath + '/' + name))
        return error;
    announce(Notify::ItemMoved, dbGetCatFolderToken(id));
    return Result::Ok;
}

// Does nothing while `infoSaved` is set, so whoever changes the label or comment must clear that
// flag first.
Result lsSaveCatFolderInfos(quint32 id)
{
    const std::optional<dbCatFolderRecord> folder = folders().find(id);
    if (!folder)
        return Result::NotFound;
    if (folder->infoSaved)
        return Result::Ok;
    const QString path = lsGetCatFolderPath(id);
    const QString file = path + '/' + FolderInformation::fileName();
    const FolderInformation information = {folder->label, folder->infoExtraByte, folder->comment, id};
    const int error = path.isNull() ? Result::NoPath : feSaveFileItself(file, information.encode(), true);
    // Don't try again what isn't allowed, until the information changes.
    const bool isRefused = error == Result::AccessDenied || error == Result::WritePermission;
    // After a refusal the record returns to what the file says. With label 3 in the list and 1 in
    // the file, the label becomes 1 again. After other errors the new values stay and `infoSaved`
    // remains false, so lsSaveFolderInfos tries again.
    folders().edit(id, [&](dbCatFolderRecord &record) {
        record.infoSaved = !error || isRefused;
        if (isRefused) {
            record.label = record.labelInFile;
            record.comment = record.commentInFile;
        }
        if (error)
            return;
        // Remembers what was just written, so that takeFolderInformation doesn't mistake it for a
        // change by others.
        record.labelInFile = information.label;
        record.commentInFile = information.comment;
        record.infoFileDate = feGetFileModificationDate(file);
    });
    return error;
}

void lsSaveFolderInfos()
{
    for (const dbCatFolderRecord &folder : folders().all()) {
        // If the server hangs or the share is gone, the next save tries again.
        if (!folder.infoSaved && platform::mayChange(fileSystemPath(lsGetCatFolderPath(folder.id)))
            && placeOf(folder.id) == FolderPlace::There) {
            // Others may have changed the file.
            syncCheckFolderInfoFile(folder.id);
            // Looks the record up again by its ID, so it writes the values after the check above
            // and not those in `folder`.
            lsSaveCatFolderInfos(folder.id).logFailure("saving the information of a catalog folder");
        }
    }
}
