/*
 * Runs a separate window for one item and what it contains. The constructor sets up the views and
 * commands, then the root, and last the frame that was saved for that root. The window closes when
 * its root is dropped or the database is about to load. Closing saves the frame and deletes the
 * object a little later.
 */
#include "browser/contentwindowcontroller.h"

#include "browser/itemwindow/contentpane.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/commands.h"
#include "controls/commands/itemcommands.h"
#include "controls/iconview/iconview.h"
#include "controls/look/itemicons.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/text/safetexts.h"
#include "inspector/commands/vextaldelegate.h"

#include <QScreen>

// All windows of this kind share these settings. Only the frame is stored for each root.
static const ItemWindowPrefs contentWindowPrefs = {
    .viewStyle = Pref<VXViewStyle>{"kCWVS1"},
    .cellSize = Pref<int>{"kCWRS", 200, {QSRIconView::minimumCellWidth, QSRIconView::maximumCellWidth}},
    .showsInspector = Pref<bool>{"contentWindowInspectorState", true},
    .inspectorWidth = {Pref<int>{"CWInspectorWidth", 300}, 250, 900},
    .showsMap = Pref<bool>{"auxWindowMapState"},
    .mapHeight = Pref<int>{"CWMapHeight", 300, {160, 1400}},
};

static Pref<QString> frameOf(const VextalItem &root)
{
    return Pref<QString>("cntntWinFrm-" + root.persistentID());
}

VXContentWindowController::VXContentWindowController(const ItemRef &root, ItemWindowCalls calls)
    : ItemWindowController(contentWindowPrefs)
{
    resize(960, 640);
    constexpr int titleBar = 40;
    // True if either side is too long for the screen. With 660 pixels of available height, 620
    // remain below the title bar, which is less than 640.
    if (size().boundedTo(screen()->availableSize() - QSize(0, titleBar)) != size())
        enlargeWindowForScreen();
    setUp({});
    offerItemCommands(std::move(calls));
    offerExport();
    setNewRootItem(root);
    restoreFrame(frameOf(*root));
    itemView()->makeFirstResponder();
    // Close before the database reloads, while the root still has its name.
    Notifications::center().observe(Notify::DatabaseWillLoad, this, [this] { close(); });
}

ItemList VXContentWindowController::selectionForExport() const
{
    // With nothing selected, the root stands in for the selection, so the export commands then
    // apply to the whole item.
    const ItemList selection = activeSelection();
    return selection.isEmpty() && rootItem() ? ItemList{rootItem()} : selection;
}

void VXContentWindowController::offerExport()
{
    // Running and validating use the same list, so a command is enabled for exactly the items it
    // would export. The name is captured by value because it ends with the loop.
    for (const QString name : {"exportWebGallery", "exportAction"}) {
        Commands::offer(
            this, name, [this, name](int) { hub().runCommand(name, selectionForExport(), this); },
            [this, name](int) { return hub().validateMenuItem(name, selectionForExport(), this); });
    }
}

void VXContentWindowController::showHeading()
{
    contentPane()->setHeader({}, {});
    if (!rootItem())
        return;
    setWindowTitle(shownName(rootItem()->name()));
    setWindowIcon(iconForItem(*rootItem()));
}

// Albums, smart folders and so on belong to the library of the main window.
void VXContentWindowController::contentViewItemsDoubleClicked(const ItemList &items)
{
    ItemList opened = items;
    // Works on a copy. If only such items were double-clicked, the base class gets an empty list.
    opened.removeIf([](const ItemRef &item) { return FileTree::of(itemBehind(item)->itemClass()); });
    ItemWindowController::contentViewItemsDoubleClicked(opened);
}

void VXContentWindowController::dropRoot()
{
    ItemWindowController::dropRoot();
    // Closing leads to closeEvent(), which saves the frame. The root may be gone by then, so
    // saveWindowMetrics() has to check for it.
    close();
}

void VXContentWindowController::saveWindowMetrics() const
{
    // Without an ID, the key would be just "cntntWinFrm-", and all such items would share one
    // frame.
    if (rootItem() && !rootItem()->persistentID().isEmpty())
        saveFrame(frameOf(*rootItem()));
}

void VXContentWindowController::closeEvent(QCloseEvent *event)
{
    saveWindowMetrics();
    ItemWindowController::closeEvent(event);
    // Deleted later, because it may have a dialog open when its root is deleted.
    RunLoop::after(0, this, [this] { deleteLater(); });
}
