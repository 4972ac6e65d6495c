/*
 * Moves items with their files into another folder of the same catalog, and makes such moves
 * undoable. moveToFolder notes each moved item with its former folder and registers a step. Undo
 * runs moveBack, which groups the items by former folder and calls moveToFolder again, so moving
 * back uses the same path. Items that fail for now return to the caller, and moveBack offers them
 * as a further step. The second offerToMoveBack serves moves that have a function of their own.
 */
#include "inspector/commands/itemmoves.h"

#include "catalog/changes/itemjob.h"
#include "catalog/changes/remembereditems.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itemmoving.h"
#include "catalog/entries/itempaths.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/realitem.h"
#include "core/base/notificationnames.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/leftalone.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/text/common.texts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemdeleting.h"

#include <QCoreApplication>
#include <QSet>

namespace {
// The moved items of a catalog, and the folders that they came from.
struct Moved {
    quint32 catalog;
    // Both lists run in parallel: the item at position i came from the folder at position i. They
    // must be added to and filtered together.
    RememberedItems items, folders;

    // `how` selects the method of the undo manager: one for a new step, another for what is left
    // of a step.
    void offerToMoveBack(decltype(&UndoManager::registerUndo) how) const;
};

ItemRef childNamed(const VextalItem &folder, const QString &name)
{
    const RealItem real(folder);
    // Folder ID 0 searches the top level of the catalog.
    const quint32 id = dbFindItemInFolder(real.catID, real.isItem() ? real.catItemID : 0, name);
    return id == noID ? nullptr : VextalItem::itemWithCatItem(real.catID, id);
}

QString newPath(const VextalItem &item, const VextalItem &folder)
{
    const RealItem real(folder);
    // Null if the folder can't be reached now, and then the result is null too instead of a path
    // like "/name".
    const QString path = real.isItem() ? folder.realFinderPath() : catalogStartPath(real.catID);
    return path.isNull() ? QString() : path + '/' + item.fileName();
}

// Undo never replaces a file.
void moveBack(const Moved &moved)
{
    if (!bringMediaOrKeepStep({moved.catalog}))
        return;
    UndoManager::singleton().keepStepIfNothingChanges();
    const ItemList items = moved.items.find(), folders = moved.folders.find();
    std::map<quint32, std::pair<ItemRef, ItemList>> byFolder;
    qsizetype leftAlone = 0;
    for (qsizetype i = 0; i < items.size(); ++i) {
        // An item stays where it is if it or its folder is gone, or if its name is taken in the
        // catalog or on disk. The tests for null must come first, because the others look into
        // both.
        if (!items[i] || !folders[i] || childNamed(*folders[i], items[i]->name())
            || feFileExists(newPath(*items[i], *folders[i]))) {
            ++leftAlone;
            continue;
        }
        // Collects the items by folder, so that each folder needs only one call of moveToFolder.
        auto &[folder, inside] = byFolder[folders[i]->itemSubID()];
        folder = folders[i];
        inside << items[i];
    }
    QList<qsizetype> rest;
    for (const auto &[id, back] : byFolder) {
        // Turns the items that failed for now back into positions, which select the same pairs
        // from both lists. If only the second of three failed, rest is {1} and the new step holds
        // that item and its folder.
        for (const ItemRef &item : moveToFolder(back.second, back.first))
            rest << items.indexOf(item);
    }
    Moved{moved.catalog, moved.items.only(rest), moved.folders.only(rest)}.offerToMoveBack(
        &UndoManager::registerRest);
    tellLeftAlone(leftAlone);
}

void Moved::offerToMoveBack(decltype(&UndoManager::registerUndo) how) const
{
    // Copies the whole struct into the step, because the original is a local variable of the
    // caller. Without items there is no step.
    if (items.count() > 0)
        (UndoManager::singleton().*how)(
            qApp, items.nameOfStep(Text::Move()), [moved = *this] { moveBack(moved); },
            items.memory() + folders.memory());
}
}

ItemList moveToFolder(const ItemList &items, const ItemRef &folder)
{
    const RealItem target(*folder);
    const quint32 folderID = target.isItem() ? target.catItemID : 0;
    const ItemJob job = {
        Text::Move, Text::ToMoveItem, ItemJob::Files::Changed, ItemJob::Thread::Main, Notify::ItemMoved};
    const bool isAlone = items.size() == 1;
    Alert why; // the reason for a single item; for several, the job collects them
    Moved moved = {target.catID};
    ItemList failedForNow;
    // Photos take their sidecars along, so selected sidecars come last.
    ItemList ordered = items;
    // Stable, so apart from the sidecars the items keep their order.
    std::ranges::stable_partition(
        ordered, [](const ItemRef &item) { return !isSidecar(item->fileName().toUtf8()); });
    QSet<QString> handled; // paths of files, with and without their extensions
    runOnItems(ordered, job, [&](VextalItem &item, const QString &path) -> Result {
        const quint32 id = RealItem(item).catItemID;
        // The folder and the name are read before the move, since both are needed afterwards to
        // find the item and to undo.
        const ItemRef formerFolder = item.parentInScope();
        const QString name = item.name();
        const QString stem = path.first(extensionStart(path));
        // A selected sidecar stays if its photo has stayed, or if the other photo of a pair still needs it.
        const bool isStillNeeded =
            isSidecar(path.toUtf8()) && handled.contains(stem) && isUsedByAnother(path, path);
        // Must come after the test above, or each sidecar would find its own stem. "a.jpg" adds
        // "a.jpg" and "a", so both "a.jpg.xmp" and "a.xmp" are recognized. Photos that stay are
        // added too.
        handled << path << stem;
        if (isStillNeeded || !canMoveItem(target.catID, id, folderID))
            return Result::Ok;
        const Result result =
            moveItemWithFile(target.catID, id, folderID, true, isAlone ? &why : nullptr, trashReplaced);
        // Looks the item up by name in its new folder, and undo remembers what is found there. If
        // nothing is found, the item gets no undo.
        if (const ItemRef there = result.tookEffect() ? childNamed(*folder, name) : nullptr) {
            moved.items.add(there);
            moved.folders.add(formerFolder);
        }
        if (mayWorkLater(result))
            failedForNow << item.shared_from_this();
        // A single item reports its reason through the alert below, so the job is told that all
        // went well and doesn't report it twice. Cancelling isn't reported as an error either.
        return isAlone || result == Result::Cancelled ? Result::Ok : result;
    });
    if (!why.message.isEmpty())
        runAlert(why);
    moved.offerToMoveBack(&UndoManager::registerUndo);
    return failedForNow;
}

void offerToMoveBack(QObject *context, const std::map<quint32, ItemList> &byFormerFolder, const MoveTo &move)
{
    ItemList all;
    for (const auto &[folder, items] : byFormerFolder)
        all += items;
    if (all.isEmpty())
        return;
    // The step keeps copies of the map and of the function. With item A from folder 0 and items B
    // and C from folder 7, undo calls `move` twice, once for each folder.
    UndoManager::singleton().registerUndo(
        context, RememberedItems(all).nameOfStep(Text::Move()), [byFormerFolder, move] {
            for (const auto &[folder, items] : byFormerFolder)
                move(items, folder);
        });
}
