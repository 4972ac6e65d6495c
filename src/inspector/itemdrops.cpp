/*
 * Decides whether a drag may be dropped on a target and, if so, returns the drop action together
 * with the function that carries it out. dropOn() sends items of a catalog to a move on disk,
 * catalogs and their folders to a move in the library, and files from elsewhere to cataloging or
 * import. An empty result refuses the drop. The checks run before the drop and change nothing; the
 * work is done when the returned function is called, which therefore holds copies of all it needs.
 */
#include "inspector/itemdrags.h"

#include "catalog/catalogfolders.h"
#include "catalog/catalognames.h"
#include "catalog/folderdata.h"
#include "catalog/itemaccess.h"
#include "catalog/itemmoving.h"
#include "core/alerts.h"
#include "core/fileengine.h"
#include "core/format.h"
#include "core/texts.h"
#include "importers/importmanager.h"
#include "inspector/bulkchange.h"
#include "inspector/librarycommands.h"

#include <QUrl>

namespace {
constexpr quint32 movingText = 41;

bool isCatalogFile(const QString &path)
{
    return path.endsWith(catalogFileExtension(true), Qt::CaseInsensitive)
        || path.endsWith(catalogFileExtension(false), Qt::CaseInsensitive);
}

std::optional<Drop> dropOfFiles(const QList<QUrl> &urls, quint32 folder, const AddCatalogFile &addCatalogFile)
{
    QStringList paths;
    for (const QUrl &url : urls) {
        const QString path = url.toLocalFile();
        // A URL that isn't a local file gives an empty path. Paths that nothing here can take are
        // left out, so a mixed drag still works for the others.
        if (!path.isEmpty()
            && (fePathIsFolder(path) || isCatalogFile(path)
                || VXImportManager::singleton().canImportFile(path)))
            paths << path;
    }
    if (paths.isEmpty())
        return {};
    return Drop{Qt::CopyAction, [=] {
                    for (const QString &path : paths) {
                        if (fePathIsFolder(path))
                            VXImportManager::singleton().addPathForCataloging(path, folder);
                        else if (isCatalogFile(path))
                            addCatalogFile(path, folder);
                        else
                            VXImportManager::singleton().importFile(path, folder);
                    }
                }};
}

// A folder must not end up inside itself, so the loop climbs from the target to the top level,
// which is 0. If folder 5 is dragged to 9, whose parent is 7, whose parent is 5, it visits 9, 7
// and 5 and refuses. Catalogs skip the loop. What already lies in the target folder doesn't move
// either.
bool movesInLibrary(const VextalItem &item, quint32 folder)
{
    if (!item.isCatalog() && !(item.isCatalogFolder() && item.itemID() != 0))
        return false;
    for (quint32 at = folder; item.isCatalogFolder() && at != 0; at = dbGetCatFolderParentToken(at).catID) {
        if (at == item.itemID())
            return false;
    }
    return item.parentToken().catID != folder;
}

std::optional<Drop> dropInLibrary(ItemList items, quint32 folder)
{
    items.removeIf([folder](const ItemRef &item) { return !movesInLibrary(*item, folder); });
    if (items.isEmpty())
        return {};
    return Drop{Qt::MoveAction, [=] {
                    for (const ItemRef &item : items) {
                        const int error = item->isCatalog()
                            ? lsMoveCatalog(item->itemID(), folder, NameClash::NewName)
                            : lsMoveCatFolder(item->itemID(), folder, NameClash::NewName);
                        // The first failure ends the move; items that were moved before it stay in
                        // their new place.
                        if (error)
                            return ioErrorNameRef(movingText, error, item->name());
                    }
                }};
}

// Items move only within their own catalog. A target that has a catalog but is no item in it
// counts as destination 0, here and in moveOnDisk().
bool movesOnDisk(const VextalItem &item, const RealItem &target)
{
    const RealItem real(item);
    return real.isItem() && real.catID == target.catID
        && canMoveItem(real.catID, real.catItemID, target.isItem() ? target.catItemID : 0);
}

// A slip of the hand would rearrange people's disk, so they are asked.
void moveOnDisk(ItemList items, const ItemRef &target)
{
    constexpr int move = 1000, mostOneByOne = 5;
    const RealItem real(*target);
    // Filters the whole list, since dropOnDisk() has looked only at its beginning. The question
    // then counts only the items that will really move.
    items.removeIf([&](const ItemRef &item) { return !movesOnDisk(*item, real); });
    if (items.isEmpty())
        return;
    const QString question = items.size() == 1
        ? formatText(StringFromTable(1100, 4140), {items.first()->name(), target->name()})
        : formatText(StringFromTable(1100, 4141), {items.size(), target->name()});
    if (runAlert(
            {question, StringFromTable(1100, 4142), {StringFromTable(1100, 4143), StringFromTable(1100, 2)}})
        != move)
        return;
    // Lives until the function returns, so it spans the whole loop. Its flag is false for up to 5
    // items and true from 6 on.
    const BulkChange bulk(Notify::ItemMoved, items.size() > mostOneByOne);
    for (const ItemRef &item : items)
        item->moveToNewFolder(
            real.isItem() ? real.catItemID : 0, true); // passes over a sidecar that has gone ahead
}

std::optional<Drop> dropOnDisk(const ItemList &items, const ItemRef &target)
{
    constexpr qsizetype mostLookedAt = 100; // this is asked with every move of the pointer
    const RealItem real(*target);
    const auto moves = [&](const ItemRef &item) { return movesOnDisk(*item, real); };
    // The search for a movable item comes before first(), because it fails for an empty list.
    if (!real.hasCatalog() || !std::ranges::any_of(items.mid(0, mostLookedAt), moves)
        || !items.first()->isOnlineNow())
        return {};
    return Drop{Qt::MoveAction, [=] { moveOnDisk(items, target); }};
}
}

std::optional<Drop> dropOn(const QMimeData &data, const ItemRef &target, const AddCatalogFile &addCatalogFile)
{
    const ItemMimeData *dragged = ItemMimeData::of(data);
    // The first item decides for the whole drag. Items of a catalog are never passed on to the
    // library functions below, even if the move on disk is refused.
    if (dragged && RealItem(*dragged->items().first()).isItem())
        return target ? dropOnDisk(dragged->items(), target) : std::nullopt;
    const std::optional<quint32> folder = catalogFolderFor(target);
    if (!folder || dbGetCatFolderLocked(*folder))
        return {};
    return dragged ? dropInLibrary(dragged->items(), *folder)
                   : dropOfFiles(data.urls(), *folder, addCatalogFile);
}
