/*
 * Works out what a drag would do on an item, and hands back the kind of action with a closure that
 * carries it out later. dropOn packs the drag and its target into one request and offers it to a
 * fixed row of handlers until one answers. The handlers here only test, so nothing is moved or
 * imported until the caller runs the closure, which tests the items again where they may differ.
 * Files from outside are cataloged or imported, catalogs and catalog folders change their place in
 * the library, and items within a catalog move on disk after a question.
 */
#include "inspector/commands/drophandlers.h"

#include "catalog/changes/itemjob.h"
#include "catalog/database/catalogidentity.h"
#include "catalog/entries/itemmoving.h"
#include "catalog/items/realitem.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalognames.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderdata.h"
#include "catalog/storage/catalogfolders.h"
#include "controls/commands/itemmimedata.h"
#include "controls/dialogs/placewriting.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "importers/importmanager.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemmoves.h"
#include "inspector/commands/librarycommands.h"
#include "inspector/commands/worddrops.h"

#include <QCoreApplication>
#include <QUrl>

namespace {
// This runs each time the pointer moves.
constexpr qsizetype mostLookedAt = 100;

bool isCatalogFile(const QString &path)
{
    return path.endsWith(catalogFileExtension(true), Qt::CaseInsensitive)
        || path.endsWith(catalogFileExtension(false), Qt::CaseInsensitive);
}

bool libraryTakes(const QUrl &url)
{
    const QString path = url.toLocalFile();
    return !path.isEmpty()
        && (fePathIsFolder(path) || isCatalogFile(path) || VXImportManager::singleton().canImportFile(path));
}

std::optional<Drop> dropOfFiles(const QList<QUrl> &urls, quint32 folder, const AddCatalogFile &addCatalogFile)
{
    // One usable file among the first 100 is enough to accept the drop. Of 250 files where only
    // the 150th can be imported, none is taken, because the search ends before it.
    if (!std::ranges::any_of(urls.first(qMin(urls.size(), mostLookedAt)), libraryTakes))
        return {};
    return Drop{Qt::CopyAction, [=] {
                    for (const QUrl &url : urls) {
                        const QString path = url.toLocalFile();
                        // The drop was accepted because of a single file, so each one is tested
                        // here, and this time beyond the first 100.
                        if (!libraryTakes(url))
                            continue;
                        // The folder test comes first, so a folder whose name ends like a catalog
                        // file is still cataloged as a folder.
                        if (fePathIsFolder(path))
                            VXImportManager::singleton().addPathForCataloging(path, folder);
                        else if (isCatalogFile(path))
                            addCatalogFile(path, folder);
                        else
                            VXImportManager::singleton().importFile(path, folder);
                    }
                }};
}

bool movesInLibrary(const VextalItem &item, quint32 folder)
{
    if (!item.isCatalog() && !(item.isCatalogFolder() && item.itemID() != 0))
        return false;
    // Climbs from the target to the top, which has ID 0, so that a folder can't end up inside
    // itself. If folder 5 lies in folder 3, dropping 3 on 5 visits 5, then 3, and is refused.
    // Catalogs contain no catalog folders and skip the loop.
    for (quint32 at = folder; item.isCatalogFolder() && at != 0; at = dbGetCatFolderParentToken(at).catID) {
        if (at == item.itemID())
            return false;
    }
    // A drop on the folder that already holds the item would change nothing, so it isn't offered.
    return item.parentToken().catID != folder;
}

void moveInLibrary(const ItemList &items, quint32 folder)
{
    std::map<quint32, ItemList> byFormerFolder;
    runOnItems(items, {Text::Move, Text::ToMoveItem, ItemJob::Files::Untouched, ItemJob::Thread::Main},
        [&](const VextalItem &item, const QString &) {
            if (item.isCatalog())
                findCatalogFileAgain(item.itemID());
            // Has to be read before the move, because undo sends the item back to this folder.
            const quint32 formerFolder = item.parentToken().catID;
            const Result result = item.isCatalog()
                ? lsMoveCatalog(item.itemID(), folder, NameClash::NewName)
                : lsMoveCatFolder(item.itemID(), folder, NameClash::NewName);
            if (result.tookEffect())
                byFormerFolder[formerFolder] << VextalItem::itemWithPMRToken(item.token());
            return result;
        });
    // Undo calls this same function once for each former folder, so moving back registers a step
    // of its own.
    offerToMoveBack(qApp, byFormerFolder, moveInLibrary);
}

std::optional<Drop> dropInLibrary(ItemList items, quint32 folder)
{
    // Unsuitable items are left out silently, and the others still move. Only a list without any
    // suitable item refuses the drop.
    items.removeIf([folder](const ItemRef &item) { return !movesInLibrary(*item, folder); });
    if (items.isEmpty())
        return {};
    return Drop{Qt::MoveAction, [=] { moveInLibrary(items, folder); }};
}

bool movesOnDisk(const VextalItem &item, const RealItem &target)
{
    // Items move only within their own catalog. Folder ID 0 stands for the top level of the
    // catalog, when the target is the catalog itself.
    const RealItem real(item);
    return real.isItem() && real.catID == target.catID
        && canMoveItem(real.catID, real.catItemID, target.isItem() ? target.catItemID : 0);
}

// Asks first, because people could otherwise move files on disk by accident.
bool peopleAgree(quint32 catalog, const std::vector<quint32> &items, const VextalItem &target)
{
    // Needs at least one item. A single item is named in the question, while several are only
    // counted.
    const QString first = dbGetCatItemString(catalog, items.front(), ItemString::Name);
    const QString question = items.size() == 1
        ? Text::MoveItemQuestion(first, target.name())
        : Text::MoveItemsQuestion(quint64(items.size()), target.name());
    return confirm(question, Text::ThisChangesTheDisk(), Text::Move, Stakes::Low);
}

void moveOnDisk(const ItemList &dragged, const ItemRef &target)
{
    const RealItem real(*target);
    const quint32 catalog = real.catID;
    std::vector<quint32> items;
    // The drop was offered if any of the first items could move, so each item has to pass the test
    // again here.
    for (const ItemRef &item : dragged) {
        if (movesOnDisk(*item, real))
            items.push_back(RealItem(*item).catItemID);
    }
    items = CatalogSnapshot(catalog).outermost(items);
    // The test for an empty list must stay first, since the question reads the first element.
    if (items.empty()
        || !askAbout(dragged + ItemList{target}, [&] { return peopleAgree(catalog, items, *target); }))
        return;
    ItemList moved;
    for (quint32 item : items)
        moved << VextalItem::itemWithCatItem(catalog, item);
    moveToFolder(moved, target);
}

std::optional<Drop> dropOnDisk(const ItemMimeData &dragged, const ItemRef &target)
{
    const ItemList items = dragged.items();
    const RealItem real(*target);
    const auto moves = [&](const ItemRef &item) { return movesOnDisk(*item, real); };
    // With an empty list any_of is false, so first() is reached only if there is an item. The
    // first item alone decides whether the files count as online.
    if (!real.hasCatalog() || !std::ranges::any_of(items.mid(0, mostLookedAt), moves)
        || !items.first()->isOnlineNow())
        return {};
    // Remembers the state of the dragged items at the time of the offer. If that no longer holds
    // when the closure runs, nothing moves.
    return Drop{Qt::MoveAction, [=, seen = dragged.asSeen()] {
                    if (seen.stillHold())
                        moveOnDisk(items, target);
                }};
}

std::optional<Drop> dropWords(const DropRequest &request)
{
    return isDragOfWords(request.data) ? dropOfWords(request.data, request.target) : std::nullopt;
}

std::optional<Drop> dropPlace(const DropRequest &request)
{
    const QString text = QString::fromUtf8(request.data.data(GeotagText::placeType));
    const std::optional<GeotagText> place = GeotagText::read(text);
    const ItemRef &target = request.target;
    // The target is tested for null before the later conditions look into it.
    if (!place || !target || !RealItem(*target).isItem() || !target->isEditable() || !target->canXMP())
        return {};
    return Drop{Qt::CopyAction, [=] { pasteLocationInto({target}, *place); }};
}

std::optional<Drop> dropItemsOnDisk(const DropRequest &request)
{
    // The first item speaks for the whole drag, so the list must not be empty.
    const bool areFiles = request.dragged && RealItem(*request.dragged->items().first()).isItem();
    return areFiles && request.target ? dropOnDisk(*request.dragged, request.target) : std::nullopt;
}

std::optional<Drop> dropOnLibrary(const DropRequest &request)
{
    const std::optional<quint32> folder = catalogFolderFor(request.target);
    if (!folder || dbGetCatFolderLocked(*folder))
        return {};
    // Items dragged from within the program change their place in the library. Anything else is
    // treated as a list of files, which may be empty and then gives no drop.
    return request.dragged ? dropInLibrary(request.dragged->items(), *folder)
                           : dropOfFiles(request.data.urls(), *folder, request.addCatalogFile);
}

// The first handler that returns something handles the drop.
using DropHandler = std::optional<Drop> (*)(const DropRequest &);
// The order matters. Dragged items are tried on disk before the library, and those that don't fit
// there fall through to dropOnLibrary, which accepts only catalogs and catalog folders.
constexpr DropHandler handlers[] = {
    dropWords, dropPlace, dropOnAlbum, dropInFileTree, dropItemsOnDisk, dropOnLibrary};
}

std::optional<Drop> dropOn(const QMimeData &data, const ItemRef &target, const AddCatalogFile &addCatalogFile)
{
    const DropRequest request = {data, ItemMimeData::of(data), target, addCatalogFile};
    for (const DropHandler handler : handlers) {
        if (std::optional<Drop> drop = handler(request))
            return drop;
    }
    return {};
}

bool isDragOfValues(const QMimeData &data)
{
    return isDragOfWords(data) || data.hasFormat(GeotagText::placeType);
}
