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

// The item-command hub: all that people do with items goes through here, whichever view shows them. It asks
// its own questions and shows its own errors. Main thread only.
class VXVextalDelegate {
public:
    static VXVextalDelegate &sharedDelegate();

    // The window offers all itemCommands() on its active selection from now on, until it is gone. To do more
    // for one of them, it offers that name itself afterwards.
    void attachWindow(QWidget *widget, VextalWindowControllerProtocol *window, ItemWindowCalls calls);
    CommandState validateMenuItem(const QString &command, const ItemList &selection,
        VextalWindowControllerProtocol *window = nullptr, int tag = 0) const;
    bool runCommand(const QString &command, const ItemList &selection,
        VextalWindowControllerProtocol *window = nullptr, int tag = 0); // false when it is disabled

    // These empty the menu first; its items act on `items`, whatever is selected by then.
    void prepareContextMenu(QMenu *menu, const ItemList &items, VextalWindowControllerProtocol *window);
    void prepareLabelsInItemMenu(QMenu *menu, const ItemList &items);
    void prepareOpenWithItemMenu(QMenu *menu, const ItemList &items);

    // Questions
    static bool canOpenOne(const VextalItem &item); // a file, which an application can open
    static bool selectionHasOnlineCatItem(const ItemList &items);
    static bool selectionItemHasGeotag(const ItemList &items);
    static QString itemNumberText(const VextalViewControllerProtocol &view); // "3 of 120 items, 2 selected"

    // The files among the items, with their applications. People are told which medium to insert, once for
    // each catalogue.
    void openItems(const ItemList &items);
    void setLabel(int label, const ItemList &items);
    // Asks first. 0 when done, -1 when people did not want it or nothing could be deleted. Deleting more than
    // five items stands between Notify::StopUpdates and BulkChangeDone, which carries Notify::ItemDeleted.
    int deleteItems(const ItemList &items, bool deleteOriginals);
    // For whoever deletes what is selected in a window: selects what then has its place, so that people can go
    // on from there.
    void deleteAndKeepThePlace(
        const VextalWindowControllerProtocol *window, const std::function<void()> &deleteThem);
    // Selects a catalogue file that is in the database, and copies any other one in.
    void addExternalCatalogFile(const QString &path, quint32 targetFolder);

    // The space key opens and closes the panel; without it, an open panel follows the items and a closed one
    // stays closed. Keys that the panel does not need go to `view`.
    void toggleQuickLook(const ItemList &items, bool wasSpaceKey, QWidget *view);
    bool quickLookIsOpen() const;

    // Dragging. The data belongs to the caller, for a QDrag with its dragActions(); null when
    // nothing can be dragged. Remove no rows after a move: the notifications tell what happened.
    QMimeData *writeItems(const ItemList &items);
    static Qt::DropActions dragActions(const QMimeData &data);
    static QStringList dropTypes(); // MIME formats
    // `target` is the item under the pointer, else the root; null stands for the database folder.
    Qt::DropAction validateDrop(const QMimeData &data, const ItemRef &target) const;
    bool acceptDrop(const QMimeData &data, const ItemRef &target); // does the work after the drag has ended

    // Style and cell size that a root had last: 0, -1 when none are stored, -2 for a root that keeps none.
    int getViewSettings(const VextalItem &root, int *viewStyle, int *viewSize);
    void storeViewSettings(const VextalItem &root, int viewStyle, int viewSize);

    void appWillQuit(); // closes the panel, and removes the files made for drags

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
