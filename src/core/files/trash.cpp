/*
 * Moves files to the Trash with their sidecars, and back again, undoing the earlier steps when a
 * later one fails. moveToTrash() records where an item went and its file ID. putBackFromTrash()
 * uses that record to tell the item from another one that has taken its name in the Trash, or to
 * see that it is back already. trashWithSidecars() relies on putBackFromTrash() for its own
 * undoing.
 */
#include "core/files/trash.h"

#include "core/files/fileengine.h"
#include "core/files/filesinfolder.h"
#include "core/files/sidecars.h"
#include "platform/files/files.h"

#include <QSet>
#include <cerrno>

// The file itself always stays in the list, as its first item; only sidecars can be dropped.
static QStringList withSidecarsOfItsOwn(const QString &path)
{
    QStringList items = QStringList(path) + sidecarsOf(path);
    items.removeIf([&](const QString &item) {
        return item != path && (isUsedByAnother(item, path) || mayBeForMissingPhoto(item, path));
    });
    return items;
}

Result trashWithSidecars(const QString &path, QList<TrashedItem> *trashed)
{
    QList<TrashedItem> done;
    const QStringList items = withSidecarsOfItsOwn(path);
    const FilesInFolder::OwnChange change(items);
    for (const QString &item : items) {
        TrashedItem moved;
        const Result error = moveToTrash(item, &moved);
        // Some exFAT disks still list photo.XMP for a moment after photo.xmp has gone with another photo.
        if (error == Result::NoSuchFile && item != path)
            continue;
        // `trashed` is still untouched here, so the caller gets no entries for items that were put
        // back.
        if (error) {
            putBackFromTrash(done).logFailure(
                "restoring a file whose sidecar couldn't be moved to the Trash");
            return error;
        }
        done.append(moved);
    }
    if (trashed)
        *trashed += done;
    return Result::Ok;
}

Result deleteWithSidecars(const QString &path)
{
    const QStringList items = withSidecarsOfItsOwn(path);
    const FilesInFolder::OwnChange change(items);
    // The photo goes first, so if it can't be deleted, its sidecars are still there. After that, a
    // sidecar that can't be deleted is only logged.
    if (const Result error = feDeleteFileAtPath(path))
        return error;
    for (const QString &sidecar : items.sliced(1))
        feDeleteFileAtPath(sidecar).logFailure("deleting the sidecar of a deleted photo");
    return Result::Ok;
}

Result flushTrash(const QList<TrashedItem> &trashed)
{
    // Sets, so a folder that many items share is flushed once.
    QSet<QByteArray> inTrash, before;
    for (const TrashedItem &item : trashed) {
        inTrash << platform::folderOf(fileSystemPath(item.inTrash));
        before << platform::folderOf(fileSystemPath(item.path));
    }
    // The Trash folders come first, so the new entries are flushed before the removal of the old
    // ones.
    for (const QByteArray &folder : std::as_const(inTrash)) {
        if (const int error = platform::flushFolder(folder))
            return error == ENOENT ? int(Result::MediumMissing) : fileResult(error);
    }
    for (const QByteArray &folder : std::as_const(before)) {
        const int error = platform::flushFolder(folder);
        if (error && error != ENOENT) // it may have gone to the Trash, too
            return fileResult(error);
    }
    return Result::Ok;
}

Result moveToTrash(const QString &path, TrashedItem *trashed)
{
    QString inTrash;
    const Result error = feMovePathToTrash(path, &inTrash);
    if (error || !trashed)
        return error;
    *trashed = {path, inTrash};
    if (platform::fileId(fileSystemPath(inTrash), &trashed->file))
        trashed->file = {}; // so we don't know it if people restore it themselves
    return Result::Ok;
}

// A folder's size and date change with its content, so its identity and time of birth are enough.
// A file is compared by size and date instead.
static bool isThatItem(const platform::FileId &file, const TrashedItem &item)
{
    // People may have restored a part of a folder.
    const bool isThatFolder = file.isFolder() && file.sameFile(item.file) && file.birth == item.file.birth;
    return isThatFolder
        || (file.size == item.file.size && platform::isDateAsLeft(file.modified, item.file.modified));
}

static bool isBackAlready(const TrashedItem &item)
{
    platform::FileId there;
    return item.file.modified && !platform::fileId(fileSystemPath(item.path), &there)
        && isThatItem(there, item);
}

// People may have emptied the Trash and then moved another item with the same name there.
static bool isAnotherInTrash(const TrashedItem &item)
{
    platform::FileId there;
    return item.file.modified && !platform::fileId(fileSystemPath(item.inTrash), &there)
        && !isThatItem(there, item);
}

Result putBackFromTrash(const QList<TrashedItem> &trashed)
{
    for (auto item = trashed.begin(); item != trashed.end(); ++item) {
        // Another item under this name is treated as if nothing were there, so it isn't moved.
        // Then only isBackAlready() can save the whole call from failing.
        const int error = isAnotherInTrash(*item)
            ? ENOENT
            : platform::putBackFromTrash(fileSystemPath(item->inTrash), fileSystemPath(item->path));
        if (!error || (error == ENOENT && isBackAlready(*item)))
            continue;
        // The copy ends before the item that failed, which was not moved.
        for (const TrashedItem &back : QList(trashed.begin(), item))
            feMovePathToTrash(back.path).logFailure("returning an item to the Trash");
        return desktopResult(error);
    }
    return Result::Ok;
}
