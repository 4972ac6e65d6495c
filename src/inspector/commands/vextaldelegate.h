#pragma once

#include "catalog/items/itemref.h"
#include "controls/commands/itemcommands.h"

#include <QStringList>
#include <functional>
#include <memory>

class QMimeData;
class QWidget;
class VextalViewControllerProtocol;
class VextalWindowControllerProtocol;

// The item-command hub. Everything that people do with items goes through here, whichever view shows them. It
// asks questions and shows errors itself. Main thread only.
class VXVextalDelegate {
public:
    static VXVextalDelegate &sharedDelegate();

    // From now on and until it is deleted, the window offers all itemCommands(), which act on its active
    // selection. If a command should do more in this window, the window must offer it itself afterwards.
    void attachWindow(QWidget *widget, VextalWindowControllerProtocol *window, ItemWindowCalls calls);
    CommandState validateMenuItem(const QString &command, const ItemList &selection,
        VextalWindowControllerProtocol *window = nullptr, int tag = 0) const;
    bool runCommand(const QString &command, const ItemList &selection,
        VextalWindowControllerProtocol *window = nullptr, int tag = 0); // false if it is disabled

    // These empty the menu first. Its entries act on `items`, even if the selection changes.
    void prepareContextMenu(QMenu *menu, const ItemList &items, VextalWindowControllerProtocol *window);
    void prepareLabelsInItemMenu(QMenu *menu, const ItemList &items);
    void prepareOpenWithItemMenu(QMenu *menu, const ItemList &items);

    // Questions
    static bool canOpenOne(const VextalItem &item); // true for files that an application can open
    static bool selectionHasOnlineCatItem(const ItemList &items);
    static bool selectionItemHasGeotag(const ItemList &items);
    static QString itemNumberText(const VextalViewControllerProtocol &view); // "3 of 120 items, 2 selected"

    // Opens the files among the items with their applications. Tells people which disk to insert, once for
    // each catalog.
    void openItems(const ItemList &items);
    void setLabel(int label, const ItemList &items);
    // Asks first. Returns 0 if items were deleted, or -1 if people declined or nothing could be deleted. If
    // more than five items are deleted, this happens between Notify::StopUpdates and BulkChangeDone, which
    // carries Notify::ItemDeleted.
    int deleteItems(const ItemList &items, bool deleteOriginals);
    // Deletes the selected items of a window, and then selects the item that took their place, so that people
    // can continue there.
    void deleteAndKeepThePlace(
        const VextalWindowControllerProtocol *window, const std::function<void()> &deleteThem);
    // Selects the catalog if its file is in the database, or else copies it there.
    void addExternalCatalogFile(const QString &path, quint32 targetFolder);

    // The space bar opens and closes the panel. Otherwise, an open panel shows the new items and a closed one
    // stays closed. Keys that the panel doesn't need go to `view`.
    void toggleQuickLook(const ItemList &items, bool wasSpaceKey, QWidget *view);
    bool quickLookIsOpen() const;

    // For dragging. The caller owns the data and passes it to a QDrag with its dragActions(). Null if nothing
    // can be dragged. After a move, don't remove rows: notifications report the changes.
    QMimeData *writeItems(const ItemList &items);
    static Qt::DropActions dragActions(const QMimeData &data);
    static QStringList dropTypes(); // MIME formats that can be dropped
    // `target` is the item under the pointer, or else the root. Null means the database folder.
    Qt::DropAction validateDrop(const QMimeData &data, const ItemRef &target) const;
    bool acceptDrop(const QMimeData &data, const ItemRef &target); // does the work after the drag has ended

    // The view style and cell size that a root had last. Returns 0, or -1 if none are stored, or -2 if this
    // root doesn't store any.
    int getViewSettings(const VextalItem &root, int *viewStyle, int *viewSize);
    void storeViewSettings(const VextalItem &root, int viewStyle, int viewSize);

    void appWillQuit(); // closes the panel and deletes files that were made for drags

private:
    VXVextalDelegate();
    ~VXVextalDelegate();

    struct Private;
    std::unique_ptr<Private> d;
};

inline VXVextalDelegate &hub()
{
    return VXVextalDelegate::sharedDelegate();
}
