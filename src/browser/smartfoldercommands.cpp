/*
 * Defines the menu commands for editing, duplicating and adding smart folders and their groups.
 * Each row of the table joins a condition with a handler. The handlers that add something pass
 * their result to tellOrRename(), which reports an error or lets people rename the new item in the
 * library. Handlers use manager() and mainWindow() without checking them, so the conditions and
 * describeNew() have to do that.
 */
#include "browser/smartfoldercommands.h"

#include "browser/browser.texts.h"
#include "browser/mainwindowcontroller.h"
#include "catalog/items/vextalitem.h"
#include "core/feedback/alerts.h"
#include "search/query/findqueryxml.h"
#include "search/smartfolders/smartfoldersmanager.h"

namespace {
using SmartRequest = const ItemRequest &;

VXSmartFoldersManager *manager()
{
    return VXSmartFoldersManager::sharedManager();
}

VXMainWindowController *mainWindow(SmartRequest request)
{
    // Gives null if the window is gone or is of another class.
    return dynamic_cast<VXMainWindowController *>(request.window.widget.data());
}

bool isSmartFolder(const VextalItem &item)
{
    return item.isSmartFolder();
}

bool isAmongSmartFolders(const VextalItem &item)
{
    // The first check matters because without a manager, a comparison with a null tree could
    // succeed.
    return manager() && FileTree::of(item.itemClass()) == manager();
}

// Next to the selected smart folder, or in the selected group. If nothing is selected, what the window shows
// counts.
quint32 groupForNew(SmartRequest request)
{
    // Can be null, in which case an empty selection leads to 0.
    const VXMainWindowController *window = mainWindow(request);
    const ItemRef selected = request.items.isEmpty() && window ? window->rootItem() : request.items.value(0);
    // Several selected items don't name one place, so they give 0, as do items from elsewhere in
    // the library.
    if (request.items.size() > 1 || !selected || !isAmongSmartFolders(*selected))
        return 0;
    // For a smart folder in group 7 this is 7, its parent, and for group 7 itself it is also 7.
    return selected->isSmartFolder() ? selected->parentToken().catID : selected->itemID();
}

void tellOrRename(SmartRequest request, Result error, const pmrToken &added)
{
    // `added` is meaningful only without an error, so it isn't touched before this check.
    if (error)
        ioError(Text::ToCreateSmartFolder, error);
    else if (request.window.widget && request.window.calls.renameInLibrary)
        request.window.calls.renameInLibrary(VextalItem::itemWithPMRToken(added));
}

void newSmartFolder(SmartRequest request)
{
    pmrToken added;
    const QString photos = findQueryAsXMLString(findDefaultQuery());
    const Result error = manager()->addSmartFolder({}, photos, groupForNew(request), &added);
    // The editor is opened before tellOrRename() starts the renaming.
    if (!error)
        mainWindow(request)->editSmartFolder(VextalItem::itemWithPMRToken(added));
    tellOrRename(request, error, added);
}

void newGroup(SmartRequest request)
{
    pmrToken added;
    const Result error = manager()->addGroup({}, groupForNew(request), &added);
    tellOrRename(request, error, added);
}

void duplicate(SmartRequest request)
{
    pmrToken added;
    const Result error = manager()->duplicateSmartFolder(request.items.first()->token(), &added);
    tellOrRename(request, error, added);
}

// These are always enabled, since a new smart folder can be added whatever is selected.
void describeNew(SmartRequest request, CommandState &state)
{
    state.enabled = manager() && mainWindow(request);
}

// Editing needs the main window, so its condition tests for that before the handler uses it.
// Duplicating works without one, since tellOrRename() checks the window itself.
const ItemCommand smartFolderRows[] = {
    {"editSmartFolder", Text::MenuEditSmartFolder, MenuPart::Editing,
        [](SmartRequest r) { return mainWindow(r) && one<isSmartFolder>(r); },
        [](SmartRequest r) { mainWindow(r)->editSmartFolder(r.items.first()); }},
    {"duplicateSmartFolder", Text::MenuDuplicateSmartFolder, MenuPart::Editing, one<isSmartFolder>,
        duplicate},
    {"newSmartFolderAction", Text::MenuNewSmartFolder, MenuPart::NewFolders, one<isAmongSmartFolders>,
        newSmartFolder, nullptr, describeNew},
    {"newSmartFolderGroupAction", Text::MenuNewSmartFolderGroup, MenuPart::NewFolders,
        one<isAmongSmartFolders>, newGroup, nullptr, describeNew},
};
}

std::span<const ItemCommand> smartFolderCommands()
{
    // The span refers to the static table, so it stays valid after the return.
    return smartFolderRows;
}
