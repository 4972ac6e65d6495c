/*
 * Moves one item into another folder of its catalog, first on disk and then in the catalog's
 * records. moveItemWithFile() does its checks and asks its questions before it touches a file;
 * then it makes room at the target, moves the file, updates the entry and lets the sidecars
 * follow. A sidecar that has its own entry and keeps its name goes through moveItemWithFile()
 * again, this time without sidecars, so the recursion ends there. A step that fails isn't rolled
 * back: the result and the message tell how far the move came.
 */
#include "catalog/entries/itemmoving.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemreads.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/entries/itemsasseen.h"
#include "catalog/entries/itemtrashing.h"
#include "catalog/entries/missingfiles.h"
#include "catalog/hooks/volumes.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/text/common.texts.h"

#include <QFileInfo>

namespace {
QString inFolder(const QString &folder, const QString &path)
{
    return folder + '/' + QFileInfo(path).fileName();
}

// The default way to make room for a moved file. The entries go after their files are in the
// trash, so a failed trashing leaves the catalog as it was.
Result trashWithEntries(const QString &path, quint32 catalog, quint32 entry)
{
    TrashedFiles replaced;
    Result error = trashFileOfItem(catalog, entry, path, &replaced);
    if (!error)
        error = settleInTrash(replaced.files);
    // The path is already free at this point, so a failure here is logged and the move can go on.
    if (!error && !replaced.items.empty())
        dbCatItemFilesAreGone(catalog, replaced.items)
            .logFailure("removing replaced items from their catalog");
    return error;
}

// The copy of a sidecar is already there, so its file becomes that of the moved item.
Result removeOnlyEntry(const QString & /*path*/, quint32 catalog, quint32 entry)
{
    return entry == noID ? Result(Result::Ok) : dbDeleteCatalogItems(catalog, {entry}, false);
}

// Also moves the sidecar's own entry, if the catalog has one.
Result moveSidecarTo(
    quint32 catalog, quint32 folder, const QString &sidecar, const QString &target, TrashReplaced trash)
{
    // With noID, the sidecar isn't listed in the catalog, and moving the file is all there is to
    // do.
    quint32 entry = dbFindCatItemByFinderPath(catalog, sidecar);
    const QString name = QFileInfo(target).fileName();
    if (entry != noID && name == QFileInfo(sidecar).fileName())
        return moveItemWithFile(catalog, entry, folder, false, nullptr, trash);
    // Don't rename it first: its old folder may already have another file with the new name.
    const bool joinsCopy = feFileExists(target);
    // joinsCopy has to be known before this call, because afterwards there is a file at the target
    // in either case.
    Result error = moveSidecar(sidecar, target);
    if (error || entry == noID)
        return error;
    // The entry of the copy goes first. Otherwise the folder would list two entries for the same
    // file.
    if (joinsCopy)
        error = removeOnlyEntry(target, catalog, dbFindCatItemByFinderPath(catalog, target));
    // Passing the address of `entry` lets the rename below use the ID that the item has after its
    // move.
    if (!error)
        error = dbMoveCatItemToNewFolder(catalog, entry, folder, &entry);
    return error ? error : dbCatItemFileWasRenamed(catalog, entry, name);
}
}

bool mayReplace(const QString &name)
{
    // Replacing needs the second button. Any other answer keeps the existing file.
    const Alert question = {Text::ItemNamedExists(name), {}, {Text::KeepExisting(), Text::Replace()}};
    return runAlert(question) == AlertAnswer::SecondButton;
}

bool canMoveItem(quint32 catalog, quint32 item, quint32 folder)
{
    const CatalogSnapshot snapshot(catalog);
    const ItemReader moved(snapshot, item), target(snapshot, folder);
    const bool isFolderOnDisk = folder == 0
        || (target.record().isFolder() && !target.hasFlag(ItemFlag::Archive | ItemFlag::ArchiveFile));
    if (refusalOfEdits(catalog) || !moved || !isFolderOnDisk
        || itemAttribute(moved, ItemAttribute::InsideArchive)
        || itemAttribute(moved, ItemAttribute::MetaItem))
        return false;
    // If the item is among the ancestors of the target folder, it would be moved into its own
    // contents. For example, item 5 can't go to folder 9 if 9 is somewhere below 5. The list
    // doesn't contain the folder itself, so that case is compared separately.
    const std::vector<quint32> around = snapshot.ancestors(folder);
    return item != folder && moved.parent() != folder && std::ranges::find(around, item) == around.end();
}

Result moveItemWithFile(
    quint32 catalog, quint32 item, quint32 folder, bool withSidecars, Alert *why, TrashReplaced trash)
{
    const auto fail = [why](Result error, const QString &logged, const QString &message,
                          const QString &information = {}) {
        TavLog(logged);
        if (why)
            *why = {message, information};
        return error;
    };
    if (!canMoveItem(catalog, item, folder))
        return Result::BadParameter;
    // Taken before the first dialog can appear, so that stillHold() can later tell whether the
    // item or the folder has changed while people were answering.
    const ItemsAsSeen seen(catalog, {item, folder});
    const QString name = dbGetCatItemString(catalog, item, ItemString::Name);
    const auto failToFind = [&](const QString &path, const QString &logged, const QString &message) {
        const Result error = whyNotFound(path, catalog);
        return error == Result::FileNotFound ? fail(error, logged, message)
                                             : fail(error, logged, resultText(error), name);
    };
    const QString source = dbGetCatalogItemPath(catalog, item, PathOption::All);
    if (source.isNull() || !feFileExists(source)) {
        return failToFind(source, formatText("moveToNewFolder failed: item path %@\u00A0not found", {name}),
            Text::CannotMoveMissingItem(name));
    }
    // This needs no options, because the lookup of the source has already made the volume
    // available.
    const QString destination = folder ? dbGetCatalogItemPath(catalog, folder) : catalogStartPath(catalog);
    if (destination.isNull() || !fePathIsFolder(destination)) {
        return failToFind(destination, "moveToNewFolder failed: destination folder not found",
            Text::CannotMoveToMissingFolder(name));
    }
    if (!feCanWrite(destination)) {
        return fail(Result::NoWritePermission,
            "moveToNewFolder failed: destination folder write protected " + destination,
            Text::CannotMoveToProtectedFolder(name), destination);
    }
    const QString target = inFolder(destination, source);
    const bool joinsCopy = !withSidecars && sidecarHasCopy(source, target);
    const bool replaces = feFileExists(target);
    if (replaces
        && (fePathIsFolder(source) || fePathIsFolder(target))) { // a folder may hold thousands of photos
        return fail(Result::FileExistsAlready, "moveToNewFolder failed: there is already " + target,
            Text::CannotMoveTo(name, destination), Text::ItemNamedExists(QFileInfo(target).fileName()));
    }
    // The order matters: the first two conditions may wait for people, so stillHold() comes last
    // and covers that time too. A sidecar that joins its copy replaces nothing, so there is no
    // question for it.
    if ((replaces && !joinsCopy && !mayReplace(QFileInfo(target).fileName()))
        || !ask<Volumes>()->volumeIsCertain(catalog, true) || !seen.stillHold())
        return Result::Cancelled;
    // Checked before making room. If the source isn't the file that the catalog means, the file at
    // the target must not be lost for it.
    Result error = CatalogedFile(catalog, item).check(source);
    if (!error && replaces) {
        // When joining a copy, the file at the target stays and just its entry goes. Otherwise the
        // caller's function is used, or the trash if there is none.
        const TrashReplaced makeRoom = joinsCopy ? removeOnlyEntry : trash ? trash : trashWithEntries;
        error = makeRoom(target, catalog, dbFindCatItemByFinderPath(catalog, target));
    }
    if (!error && replaces && !seen.stillHold()) // a long save of the catalog has handled events
        return Result::Cancelled;
    auto sidecars = withSidecars ? SidecarsToMove(source, target) : SidecarsToMove();
    if (!error)
        error = joinsCopy ? moveSidecar(source, target) : feMoveItem(source, target);
    if (error) {
        const QString reason = resultText(error);
        return fail(error, formatText("movetoNewFolder failed for %@ with error %@", {name, reason}),
            Text::CannotMoveTo(name, destination), reason);
    }
    // The file is already in its new folder and isn't moved back if this fails, hence the separate
    // message. The sidecars then stay where they are.
    error = dbMoveCatItemToNewFolder(catalog, item, folder);
    if (error)
        return fail(error, "moveToNewFolder failed: the catalog does not follow " + target,
            Text::MovedOnDiskOnly(name), resultText(error));
    // By now the item itself has moved completely. SidecarLeftBehind therefore doesn't mean that
    // the move has to be repeated.
    const QStringList leftBehind = sidecars.follow([&](const QString &from, const QString &to) {
        return moveSidecarTo(catalog, folder, from, to, trash);
    });
    if (leftBehind.isEmpty())
        return Result::Ok;
    return fail(Result::SidecarLeftBehind, "moveToNewFolder left behind " + leftBehind.join(", "),
        resultText(Result::SidecarLeftBehind), leftBehind.join('\n'));
}
