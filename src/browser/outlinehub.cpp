/*
 * Connects an outline's callbacks for dragging, dropping and context menus to the one shared
 * VXVextalDelegate. The callbacks keep the model by reference and the window as a plain pointer,
 * so both must live as long as the outline can call them.
 */
#include "browser/outlinehub.h"

#include "browser/itemmodel.h"
#include "controls/outlineview.h"
#include "inspector/vextaldelegate.h"

static VXVextalDelegate &hub()
{
    return VXVextalDelegate::sharedDelegate();
}

void offerDragAndDrop(KVOutlineView &outline, const VXItemModel &model)
{
    outline.dragData = [](const ItemList &items) { return hub().writeItems(items); };
    outline.dragActions = VXVextalDelegate::dragActions;
    outline.validateDrop = [&model](const QMimeData &data, const ItemRef &target) {
        // Without a target item, the drop goes to the root that the model has at that moment.
        // acceptDrop must choose the same way.
        return hub().validateDrop(data, target ? target : model.root());
    };
    outline.acceptDrop = [&model](const QMimeData &data, const ItemRef &target) {
        return hub().acceptDrop(data, target ? target : model.root());
    };
}

void offerContextMenu(KVOutlineView &outline, VextalWindowControllerProtocol *window)
{
    outline.prepareContextMenu = [window](QMenu *menu, const ItemList &items) {
        hub().prepareContextMenu(menu, items, window);
    };
}
