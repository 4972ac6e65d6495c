/*
 * Keeps a constant table of commands for selected items, from which menus are filled and in which
 * a command can be looked up by name. An entry ties together its tests, its action and, where
 * needed, a function that adjusts the title or the checkmark. ItemCommand::state() runs the tests
 * first and the adjustment last, so the adjustment has the final word on whether the command is
 * enabled. The tests look at a sample of the selection, while the actions get the whole of it.
 */
#include "inspector/commands/itemcommands.h"

#include "catalog/items/realitem.h"
#include "catalog/storage/catalogfolders.h"
#include "cataloging/volumes/reconnecting.h"
#include "controls/commands/popupmenus.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/dialogs/namedialog.h"
#include "core/desktop/fileinfo.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemdeleting.h"
#include "inspector/commands/itemdrags.h"
#include "inspector/commands/itemfiles.h"
#include "inspector/commands/librarycommands.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QFileDialog>

namespace {
using Request = const ItemRequest &;
using Item = const VextalItem &;

// A menu opens at once, also with a million items selected: the first ones speak for all. A command passes
// over the items that it cannot take.
std::span<const ItemRef> sample(Request request)
{
    // With 5000 items selected, the tests see the first 1000. If the one item that fits is at
    // position 1001, the command stays disabled. The span points into the list of the request and
    // must not outlive it.
    constexpr qsizetype most = 1000;
    return {request.items.constData(), size_t(qMin(request.items.size(), most))};
}

// The test is a template argument, so any<isFile> is a plain function whose address fits into the
// table. False if nothing is selected.
template <bool (*test)(Item)>
bool any(Request request)
{
    return std::ranges::any_of(sample(request), [](const ItemRef &item) { return test(*item); });
}

template <bool (*test)(Item)>
bool one(Request request)
{
    return request.items.size() == 1 && test(*request.items.first());
}

bool isFile(Item item)
{
    return RealItem(item).isItem();
}
bool isCatalog(Item item)
{
    return RealItem(item).isCatalog();
}
// A catalog folder with the ID 0 is left out, so by this test it can't be renamed, labelled or
// deleted.
bool isInLibrary(Item item)
{
    return isCatalog(item) || (item.isCatalogFolder() && item.itemID() != 0);
}
bool isStored(Item item)
{
    return isFile(item) || isInLibrary(item);
}
bool isHit(Item item)
{
    return item.isFoundItem();
}
bool canReveal(Item item)
{
    return item.canRevealInFinder();
}
bool holdsItems(Item item)
{
    return isInLibrary(item) || item.isFolder();
}
bool hasOwnFile(Item item)
{
    return isFile(item) && !item.fileIsInsideArchive();
}
// Also filters the list in saveCopy(), so that the menu and the copying agree.
bool canBeCopied(Item item)
{
    return isCatalog(item) || (hasOwnFile(item) && !item.isMetaCatalogItem());
}
bool canEject(Item item)
{
    return !ejectableVolume(item).isNull();
}
// Unlike in isInLibrary(), a catalog folder with the ID 0 counts here.
bool isUpdated(Item item)
{
    return isCatalog(item) ? !item.isAudioCD() : item.isCatalogFolder();
}

// The lock is looked up only if there is a catalog. An item without one depends on isEditable()
// alone.
bool takesEdits(Item item)
{
    const RealItem real(item);
    return item.isEditable() && !(real.hasCatalog() && dbIsCatalogLockedForUpdate(real.catID));
}

// A catalog passes unless it is an audio CD. Anything else must be a folder with its own file, and
// not an archive.
bool isFolderOnDisk(Item item)
{
    const RealItem real(item);
    return real.isCatalog()
        ? !item.isAudioCD()
        : item.isFolder() && hasOwnFile(item) && !real.attribute(ItemAttribute::ArchiveFile);
}

// True also for an empty selection, so a new folder can be made with nothing selected.
bool allAreInLibrary(Request request)
{
    return std::ranges::all_of(
        sample(request), [](const ItemRef &item) { return catalogFolderFor(item).has_value(); });
}

void quickLook(Request request)
{
    // The controller is a plain pointer that doesn't notice when its window is gone, so the
    // QPointer to the widget decides whether it may be used. Without a window, the hub gets null
    // for the view.
    const VextalWindowControllerProtocol *window =
        request.window.widget ? request.window.controller : nullptr;
    const VextalViewControllerProtocol *view = window ? window->theViewController() : nullptr;
    hub().toggleQuickLook(request.items, true, view ? view->actualView() : nullptr);
}

void rename(Request request)
{
    const ItemRef item = request.items.first();
    const QString prompt = Text::NewNameFor(item->name());
    VXPrefsManager &preferences = VXPrefsManager::singleton();
    NameDialog dialog(Text::Rename(), prompt, item->name());
    // The checkbox exists only for an item with its own file. Otherwise the pointer stays null,
    // and the stored preference isn't overwritten by a choice that people never saw.
    const QCheckBox *fileToo = hasOwnFile(*item)
        ? dialog.addOption(Text::AlsoRenameOnDisk(), preferences.prefGetBOOL("RenameRealFile"))
        : nullptr;
    if (!askAbout(request.items, dialog))
        return;
    if (fileToo)
        preferences.prefSetBOOL(fileToo->isChecked(), "RenameRealFile");
    // renameTo() gets the name alone, so the choice about the file is stored before this call.
    item->renameTo(dialog.name());
}

void saveCopy(Request request)
{
    ItemList items = request.items;
    // Filters the whole list and not the sample, since one fitting item is enough to enable the
    // command.
    items.removeIf([](const ItemRef &item) { return !canBeCopied(*item); });
    QString folder;
    const auto chooseFolder = [&] {
        folder = QFileDialog::getExistingDirectory(request.window.widget, Text::ChooseFolderForCopies(),
            VXPrefsManager::singleton().usersDocumentsFolder());
        return !folder.isEmpty();
    };
    if (askAbout(items, chooseFolder))
        VXWorkspace::copyFiles(items, folder);
}

void newFolderInLibrary(Request request)
{
    const ItemRef folder = newCatalogFolder(request.items);
    // The folder is null if none was made. Its name can be edited at once only where the window
    // still exists and offers that.
    if (folder && request.window.widget && request.window.calls.renameInLibrary)
        request.window.calls.renameInLibrary(folder);
}

void reconnect(Request request)
{
    const auto first =
        std::ranges::find_if(request.items, [](const ItemRef &item) { return isCatalog(*item); });
    // There is no check for the end of the list, so any<isCatalog> from the table has to hold
    // before this runs. Of several catalogs, the first one is reconnected.
    soReconnectCatalog((*first)->catalogID());
}

void describeLabel(Request request, CommandState &state)
{
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    // The tag is the index of the label, and 0 stands for no label.
    const int label = request.tag;
    state.title = label == 0 ? Text::None() : preferences.getLabelName(label);
    state.icon = label == 0 ? QIcon() : imageFromColor(preferences.labelColorForIndex(label));
    // One item is enough for a checkmark: if labels 2 and 5 occur in the selection, both entries
    // are checked. A disabled entry isn't checked.
    state.checked = state.enabled && std::ranges::any_of(sample(request), [label](const ItemRef &item) {
        return item->currentLabelIndex() == label;
    });
}

// The library is always there to take a new folder, whatever is selected beside it.
void describeNewFolder(Request, CommandState &state)
{
    state.enabled = !CatalogFolders::singleton().databasePath().isNull();
}

// From the menu bar, a file stands for its catalogue.
void describeUpdate(Request request, CommandState &state)
{
    state.enabled |= any<isFile>(request) && any<takesEdits>(request);
}

void describeDelete(Request request, CommandState &state)
{
    if (any<isInLibrary>(request))
        state.title = Text::MenuMoveToTrash();
}

// The order is that of the context menu, and the numbers from 0 to 4 are its groups. any<> lets a
// command take part of a mixed selection, while one<> suits actions that use items.first() and
// would ignore the others. The lambdas capture nothing, since the table holds plain function
// pointers. Names must differ, because itemCommandNamed() returns the first match.
const ItemCommand commands[] = {
    {"openFiles", Text::MenuOpen, 0, any<VXWorkspace::canOpen>, nullptr,
        [](Request r) { hub().openItems(r.items); }},
    {"openWith", Text::MenuOpenWith, 0, any<VXWorkspace::canOpen>, nullptr,
        [](Request r) { VXWorkspace::openFilesWithSelectApp(r.items); }, nullptr, fillOpenWithMenu},
    {"quickLookSelection", Text::MenuQuickLook, 0, any<isFile>, nullptr, quickLook},
    {"vxRevealInFinder", Text::MenuShowInFileManager, 0, one<canReveal>, nullptr,
        [](Request r) { VXWorkspace::revealVXItemInFinder(*r.items.first()); }},
    {"showItemInCatalog", Text::MenuShowInCatalog, 0,
        [](Request r) { return r.window.calls.showItemInCatalog && one<isHit>(r); }, nullptr,
        [](Request r) { r.window.calls.showItemInCatalog(r.items.first()); }},
    {"searchTheseItems", Text::MenuFindInSelection, 0,
        [](Request r) { return r.window.calls.searchTheseItems && any<holdsItems>(r); }, nullptr,
        [](Request r) { r.window.calls.searchTheseItems(r.items); }},

    {"updateCatalogsAction", Text::MenuUpdateCatalog, 1, any<isUpdated>, any<takesEdits>,
        [](Request r) { updateCatalogs(r.items); }, describeUpdate},
    {"reconnectCatalog", Text::MenuReconnectCatalog, 1, any<isCatalog>, any<takesEdits>, reconnect},
    {"ejectVolume", Text::MenuEject, 1, one<canEject>, nullptr,
        [](Request r) { feEjectVolume(ejectableVolume(*r.items.first()), true); }},

    {"setLabel", Text::MenuLabel, 2, any<isStored>, any<takesEdits>,
        [](Request r) { hub().setLabel(r.tag, r.items); }, describeLabel, fillLabelMenu},
    {"renameItem", Text::MenuRename, 2, one<isStored>, one<takesEdits>, rename},
    {"copy", Text::MenuCopyName, 2, any<isStored>, nullptr,
        [](Request r) { QApplication::clipboard()->setText(namesOfItems(r.items)); }},
    {"saveCopyAs", Text::MenuSaveCopy, 2, any<canBeCopied>, nullptr, saveCopy},

    {"newFolderAction", Text::MenuNewCatalogFolder, 3, allAreInLibrary, nullptr, newFolderInLibrary,
        describeNewFolder},
    {"newFolderOnDisk", Text::MenuNewFolderOnDisk, 3, one<isFolderOnDisk>, one<takesEdits>,
        [](Request r) { askForNewFolder(r.items.first()); }},

    {"deleteFromFoundItemsOnly", Text::MenuRemoveFromFoundItems, 4, any<isHit>, nullptr,
        [](Request r) { removeFromFoundItems(r.items); }},
    {"delete", Text::MenuRemoveFromCatalog, 4, any<isStored>, any<canDeleteItem>,
        [](Request r) { hub().deleteItems(r.items, false); }, describeDelete},
    {"deleteFromCatalogANDDisk", Text::MenuRemoveAndTrashOriginal, 4, any<hasOwnFile>, any<canDeleteItem>,
        [](Request r) { hub().deleteItems(r.items, true); }},
};
}

CommandState ItemCommand::state(const ItemRequest &request) const
{
    const ManyItemReads reads;
    // isPossible isn't asked if the command doesn't apply, and null counts as yes. describe comes
    // afterward, so it can read the result, as describeLabel() does, or replace it, as
    // describeNewFolder() does.
    CommandState state = {applies(request) && (!isPossible || isPossible(request))};
    if (describe)
        describe(request, state);
    return state;
}

std::span<const ItemCommand> itemCommands()
{
    return commands;
}

const ItemCommand *itemCommandNamed(const QString &name)
{
    const auto found =
        std::ranges::find_if(commands, [&](const ItemCommand &command) { return name == command.name; });
    // The pointer leads into the constant table, so it stays valid and nobody has to delete it.
    return found == std::end(commands) ? nullptr : found;
}
