/*
 * Provides the table of general commands on items: opening, updating, editing, new folders and
 * deleting. Small tests sort items into kinds, and the wrappers any and one turn these into
 * conditions on a whole request, which decide where a command applies and whether it is possible.
 * Describing functions then adapt titles, icons and checks to the selection. Since a condition
 * often needs just one fitting item, functions that run a command filter the selection again where
 * it may be mixed.
 */
#include "inspector/commands/hubcommands.h"

#include "catalog/entries/itemeditor.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/items/realitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/windows/autoupdatewindow.h"
#include "cataloging/windows/schedules.texts.h"
#include "controls/commands/itemmimedata.h"
#include "controls/commands/popupmenus.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/dialogs/namedialog.h"
#include "core/desktop/fileinfo.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/itemdeleting.h"
#include "inspector/commands/itemfiles.h"
#include "inspector/commands/librarycommands.h"
#include "inspector/commands/vextaldelegate.h"
#include "online/windows/clouds/cloudcommands.h"
#include "organize/copying/filecopymanager.h"
#include "search/duplicates/duplicateitems.h"
#include "typing/editeditems.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>

namespace {
using Request = const ItemRequest &;
using Item = const VextalItem &;

bool isFile(Item item)
{
    return RealItem(item).isItem();
}
bool isCatalog(Item item)
{
    return RealItem(item).isCatalog();
}
// A catalog folder with the ID 0 doesn't count, and isKept leaves out this ID as well. So neither
// lets it through to isStored, on which renaming and removing depend.
bool isInLibrary(Item item)
{
    return isCatalog(item) || (item.isCatalogFolder() && item.itemID() != 0);
}
// Used to offer a separate window. A file counts only if it is a folder.
bool holdsItems(Item item)
{
    return isInLibrary(item) || item.isAlbum() || (isFile(item) && item.isFolder());
}
bool isKept(Item item)
{
    return FileTree::of(item.itemClass()) && item.itemID() != 0;
}
bool isStored(Item item)
{
    return isFile(item) || isInLibrary(item) || isKept(item);
}
bool canBeLookedAt(Item item)
{
    return isFile(item) || item.isLooseFile();
}
bool isNamed(Item item)
{
    return isStored(item) || item.isRealFinderFoundItem();
}
// What the file manager found is left out, but duplicates count whatever isFoundItem says about
// them.
bool isHitInCatalog(Item item)
{
    return (item.isFoundItem() && !item.isRealFinderFoundItem())
        || dynamic_cast<const VextalItemDuplicate *>(&item);
}
// True for items that are shown outside of their folder, such as search results and items of an album or
// collection.
bool isGathered(Item item)
{
    // The parent is where the item is shown. If it belongs to no catalog, the item was gathered
    // from elsewhere. An item without a parent doesn't count.
    const ItemRef gathering = item.parent();
    return isFile(item) && gathering && !RealItem(*gathering).hasCatalog();
}
bool isHit(Item item)
{
    return item.isFoundItem();
}
bool canReveal(Item item)
{
    return item.canRevealInFinder();
}
// The disc of an audio CD has no folder.
bool hasVolume(Item item)
{
    return isCatalog(item) && !isCloudCatalog(item.catalogID()) && !item.isAudioCD();
}
bool canEject(Item item)
{
    return !ejectableVolume(item).isNull();
}
// Catalogs of audio CDs are never updated. Catalog folders are accepted, too.
bool isUpdated(Item item)
{
    return isCatalog(item) ? !item.isAudioCD() : item.isCatalogFolder();
}

// Edits of files wait until their catalog has been updated.
bool takesEdits(Item item)
{
    return item.isEditable() && (isFile(item) || !RealItem(item).isBeingUpdated());
}

// True even if people have turned off changes to files.
bool takesUpdate(Item item)
{
    const RealItem real(item);
    // The colons choose the function that takes the ID of a catalog. Without them, the function of
    // the same name above would hide it.
    return real.isItem() ? ::takesEdits(real.catID) : takesEdits(item);
}

bool takesLabel(Item item)
{
    // For items that the file manager found, neither allowsLabel nor takesEdits is asked.
    return (item.allowsLabel() && takesEdits(item)) || item.isRealFinderFoundItem();
}

bool isFolderOnDisk(Item item)
{
    const RealItem real(item);
    // A catalog needs a volume. Anything else must be a folder with its own file outside of the
    // clouds, and items marked as archives are left out even if they count as folders.
    return real.isCatalog() ? hasVolume(item)
                            : item.isFolder() && hasOwnFile(item) && !isInCloud(item)
            && !real.attribute(ItemAttribute::ArchiveFile);
}

bool allAreInLibrary(Request request)
{
    // This is also true for an empty selection, so a new folder can be made with nothing selected.
    return std::ranges::all_of(
        request.sample(), [](const ItemRef &item) { return catalogFolderFor(item).has_value(); });
}

void quickLook(Request request)
{
    // The controller is used only if the window's widget exists. Otherwise Quick Look is opened
    // without a view.
    const VextalWindowControllerProtocol *window =
        request.window.widget ? request.window.controller : nullptr;
    const VextalViewControllerProtocol *view = window ? window->theViewController() : nullptr;
    hub().toggleQuickLook(request.items, true, view ? view->actualView() : nullptr);
}

void rename(Request request)
{
    const ItemRef item = request.items.first();
    const EditedItems edited({item});
    // If an earlier new name still waits for an update of the catalog, the dialog starts with that
    // one and not with the name that the catalog still has.
    const QString name =
        shownName(EditedItems::waitingValue(item, &TypedChange::name).value_or(item->name()));
    NameDialog dialog(Text::Rename(), Text::NewNameFor(name), name);
    // The box is offered only where a file can be renamed along with the item. Without the box,
    // the null pointer below means that only the catalog changes.
    const QCheckBox *fileToo = hasOwnFile(*item) && !item->isOnBackblaze()
        ? dialog.addOption(item->isOnDropbox() ? Text::AlsoRenameInDropbox() : Text::AlsoRenameOnDisk(),
            Prefs::renameRealFile.get())
        : nullptr;
    if (dialog.exec() == QDialog::Accepted)
        renameAndTell(edited, dialog.name(), fileToo && fileToo->isChecked());
}

bool areCatalogs(std::span<const ItemRef> items)
{
    // An empty list must be ruled out, because all_of is true for it and the commands would then
    // speak of catalogs.
    return !items.empty() && std::ranges::all_of(items, [](const ItemRef &item) { return isCatalog(*item); });
}

// People who want to copy a whole disk must see that this copies only what the catalog says about it.
void describeSaveCopy(Request request, CommandState &state)
{
    if (areCatalogs(request.sample()))
        state.title = Text::MenuSaveCopyOfCatalog();
}

void saveCopy(Request request)
{
    ItemList items = request.items;
    QString folder;
    const auto chooseFolder = [&] {
        // The title depends only on the items that can be copied, so other selected items don't
        // prevent the wording for catalogs.
        const TextID title = areCatalogs(thoseThat(TavFileCopyManager::canCopy, items))
            ? Text::ChooseFolderForCatalogs
            : Text::ChooseFolderForCopies;
        folder = askForFolder(request.window.widget, title(), Text::Choose());
        // An empty path means that people canceled, which ends the whole command.
        return !folder.isEmpty();
    };
    if (!askAbout(items, chooseFolder))
        return;
    // Files in clouds are downloaded to the folder first, and only then taken off the list, since
    // the copy manager gets just the rest. If everything was in clouds, there is nothing left to
    // copy.
    downloadFromClouds(items, folder);
    items.removeIf([](const ItemRef &item) { return isInCloud(*item); });
    if (!items.isEmpty())
        TavFileCopyManager::singleton().copyFiles(items, folder);
}

void newFolderInLibrary(Request request)
{
    const ItemRef folder = newCatalogFolder(request.items);
    // Typing a name in place needs a new folder, a window and a window that offers this. Otherwise
    // the folder simply keeps the name it was created with.
    if (folder && request.window.widget && request.window.calls.renameInLibrary)
        request.window.calls.renameInLibrary(folder);
}

void reconnect(Request request)
{
    // The command is possible if one item has a volume and one takes edits, which may be two
    // different items. Here a single item must meet both conditions, and if none does, nothing
    // happens. Only the first one is reconnected.
    const auto first = std::ranges::find_if(
        request.items, [](const ItemRef &item) { return hasVolume(*item) && takesEdits(*item); });
    if (first != request.items.end())
        soReconnectCatalog((*first)->catalogID());
}

void describeLabel(Request request, CommandState &state)
{
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    // The tag is the number of the label, and 0 stands for none, which has no name or color in the
    // preferences.
    const int label = request.tag;
    state.title = label == 0 ? Text::None() : preferences.getLabelName(label);
    state.icon = label == 0 ? QIcon() : imageFromColor(preferences.labelColorForIndex(label));
    // One item with the label is enough for a check mark, so a selection with the labels 2 and 5
    // has both entries checked.
    state.checked = state.enabled && std::ranges::any_of(request.sample(), [label](const ItemRef &item) {
        return item->currentLabelIndex() == label;
    });
}

// This is always enabled, since the library can get a new folder whatever is selected.
void describeNewFolder(Request, CommandState &state)
{
    state.enabled = !CatalogFolders::singleton().databasePath().isNull();
}

// If nothing is selected, the catalog that is shown.
ItemList itemsToUpdate(Request request)
{
    // A selection always goes first. The window is asked only if nothing is selected, and its root
    // item counts only if it belongs to a catalog. Otherwise the list stays empty.
    const bool asksWindow = request.items.isEmpty() && request.window.widget && request.window.controller;
    const ItemRef root = asksWindow ? request.window.controller->rootItem() : nullptr;
    return root && RealItem(*root).hasCatalog() ? ItemList{root} : request.items;
}

// In the menu bar, the command updates the catalog of a selected file.
bool isUpdatedWithCatalog(Item item)
{
    return isFile(item) ? !item.isAudioTrack() : isUpdated(item);
}

void describeUpdate(Request request, CommandState &state)
{
    // Judges the items that the command would act on, so that with nothing selected the entry
    // follows the catalog that is shown. The tests that describe the same command in the table see
    // only the selection.
    const ItemRequest meant = {itemsToUpdate(request), request.window};
    state.enabled = any<isUpdatedWithCatalog>(meant) && any<takesUpdate>(meant);
}

void describeFolderUpdate(Request request, CommandState &state)
{
    const ItemRequest meant = {itemsToUpdate(request), request.window};
    state.enabled = any<isFolderOnDisk>(meant) && any<takesUpdate>(meant);
}

void updateFoldersAmong(Request request)
{
    ItemList folders = itemsToUpdate(request);
    // The command is enabled as soon as one item is a folder on disk, so the others must be sorted
    // out here.
    folders.removeIf([](const ItemRef &item) { return !isFolderOnDisk(*item); });
    updateFolders(folders);
}

void describeDeletionOfOriginals(Request request, CommandState &state)
{
    const auto isInStore = [](const ItemRef &item) { return isInCloud(*item); };
    // The title speaks of the store only if all items are there. A mixed selection keeps the
    // general title, and so does an empty one, for which all_of would be true.
    if (!request.items.isEmpty() && std::ranges::all_of(request.sample(), isInStore))
        state.title = Text::MenuDeleteInStore();
}

void describeDelete(Request request, CommandState &state)
{
    // The library goes before other kept items, and one catalog decides the title: a catalog
    // folder and a catalog together are named as a catalog. If only files are selected, the title
    // from the table stays.
    if (any<isInLibrary>(request))
        state.title = any<isCatalog>(request) ? Text::MenuMoveCatalogToTrash() : Text::MenuMoveToTrash();
    else if (any<isKept>(request))
        state.title = Text::MenuMoveToTrash();
}

// Entries without field names depend on the order of the fields: name, title, place, applies, run,
// isPossible, describe. A nullptr fills the place of isPossible where only a description follows.
// Entries that skip fields or need the later ones name them. Other code finds commands by their
// names, as the label menu does with "setLabel", so a name can't be changed here alone.
const ItemCommand commands[] = {
    {"openFiles", Text::MenuOpen, MenuPart::Opening, any<VXWorkspace::canOpen>,
        [](Request r) { hub().openItems(r.items); }},
    {.name = "openWith",
        .title = Text::MenuOpenWith,
        .place = MenuPart::Opening,
        .applies = any<VXWorkspace::canOpen>,
        .run = [](Request r) { VXWorkspace::openFilesWithSelectApp(r.items); },
        .fillSubmenu = fillOpenWithMenu},
    {"openInSeparateWindow", Text::MenuOpenInAnotherWindow, MenuPart::Opening,
        [](Request r) { return r.window.calls.openInSeparateWindow && one<holdsItems>(r); },
        [](Request r) {
            // An album is opened as it is. For anything else, the item is fetched by its real
            // token, so that a search result leads to the item it stands for.
            const ItemRef item = r.items.first();
            r.window.calls.openInSeparateWindow(
                item->isAlbum() ? item : VextalItem::itemWithPMRToken(item->realToken()));
        }},
    {"quickLookSelection", Text::MenuQuickLook, MenuPart::Opening, any<canBeLookedAt>, quickLook},
    {"vxRevealInFinder", Text::MenuShowInFileManager, MenuPart::Opening, one<canReveal>,
        [](Request r) { VXWorkspace::revealVXItemInFinder(*r.items.first()); }},
    {"showItemInCatalog", Text::MenuShowInCatalog, MenuPart::Opening,
        [](Request r) {
            // Hits and gathered items are shown away from their folder, so only for them does this
            // lead somewhere else.
            return r.window.calls.showItemInCatalog && (one<isHitInCatalog>(r) || one<isGathered>(r));
        },
        [](Request r) { r.window.calls.showItemInCatalog(r.items.first()); }},
    {"searchTheseItems", Text::MenuFindInSelection, MenuPart::Opening,
        [](Request r) { return r.window.calls.searchTheseItems && any<isInLibrary>(r); },
        [](Request r) { r.window.calls.searchTheseItems(r.items); }},

    {"updateCatalogsAction", Text::MenuUpdateCatalog, MenuPart::Catalogs, any<isUpdated>,
        [](Request r) { updateCatalogs(itemsToUpdate(r)); }, any<takesUpdate>, describeUpdate},
    {"updateFolder", Text::MenuUpdateFolder, MenuPart::Catalogs, any<isFolderOnDisk>, updateFoldersAmong,
        any<takesUpdate>, describeFolderUpdate},
    {"addCatalogForAutoUpdate", Text::MenuUpdateAutomatically, MenuPart::Catalogs,
        any<KVAutoUpdateController::canBeScheduled>,
        [](Request r) { KVAutoUpdateController::addCatalogForAutoUpdate(r.items); }},
    {"reconnectCatalog", Text::MenuReconnectCatalog, MenuPart::Catalogs, any<hasVolume>, reconnect,
        any<takesEdits>},
    {"ejectVolume", Text::MenuEject, MenuPart::Catalogs, one<canEject>,
        [](Request r) {
            feEjectVolume(ejectableVolume(*r.items.first()), true).ignore("it tells people itself");
        }},

    {.name = "setLabel",
        .title = Text::MenuLabel,
        .place = MenuPart::Editing,
        .applies = any<isNamed>,
        .run = [](Request r) { hub().setLabel(r.tag, r.items); },
        .isPossible = any<takesLabel>,
        .describe = describeLabel,
        .variants = labelVariants,
        .fillSubmenu = fillLabelMenu},
    {"renameItem", Text::MenuRename, MenuPart::Editing, one<isStored>, rename, one<takesEdits>},
    {"copy", Text::MenuCopyName, MenuPart::Editing, any<isNamed>,
        [](Request r) { QApplication::clipboard()->setText(namesOfItems(r.items)); }},
    {"saveCopyAs", Text::MenuSaveCopy, MenuPart::Editing, any<TavFileCopyManager::canCopy>, saveCopy, nullptr,
        describeSaveCopy},

    {"newFolderAction", Text::MenuNewCatalogFolder, MenuPart::NewFolders, allAreInLibrary, newFolderInLibrary,
        nullptr, describeNewFolder},
    {"newFolderOnDisk", Text::MenuNewFolderOnDisk, MenuPart::NewFolders, one<isFolderOnDisk>,
        [](Request r) { askForNewFolder(r.items.first()); }, one<takesUpdate>},

    {"deleteFromFoundItemsOnly", Text::MenuRemoveFromFoundItems, MenuPart::Deleting, any<isHit>,
        [](Request r) {
            hub().deleteAndKeepThePlace(r.window.controller, [&] { removeFromFoundItems(r.items); });
        }},
    {"delete", Text::MenuRemoveFromCatalog, MenuPart::Deleting, any<isStored>,
        [](Request r) {
            // False here and true in the next command make the difference between removing entries
            // only and deleting the originals, too.
            hub().deleteAndKeepThePlace(r.window.controller, [&] { hub().deleteItems(r.items, false); });
        },
        any<canDeleteItem>, describeDelete},
    {"deleteFromCatalogANDDisk", Text::MenuRemoveAndTrashOriginal, MenuPart::Deleting, any<hasOwnFile>,
        [](Request r) {
            hub().deleteAndKeepThePlace(r.window.controller, [&] { hub().deleteItems(r.items, true); });
        },
        any<canDeleteItem>, describeDeletionOfOriginals},
};
}

std::span<const ItemCommand> hubCommands()
{
    // The span points to a table that lives as long as the program, so callers may hold on to it.
    return commands;
}
