#include "browser/views/outlinehub.h"

#include "controls/commands/itemmimedata.h"
#include "controls/lists/outlineview.h"
#include "controls/models/itemmodel.h"
#include "inspector/commands/vextaldelegate.h"

static bool takes(const ItemRef &target, const QMimeData &data)
{
    return hub().validateDrop(data, target) != Qt::IgnoreAction;
}

// The target of a drop next to the rows. Null means the database folder: if the shown folder doesn't accept a
// folder from outside, that one is cataloged there.
static ItemRef groundOf(const KVOutlineView &outline, const VXItemModel &model, const QMimeData &data)
{
    const ItemRef container = model.itemAt(outline.rootIndex());
    const ItemRef ground = container ? container : model.root();
    return ground && (ItemMimeData::of(data) || takes(ground, data)) ? ground : nullptr;
}

void offerDragAndDrop(KVOutlineView &outline, const VXItemModel &model)
{
    outline.dragData = [](const ItemList &items) { return hub().writeItems(items); };
    outline.dragActions = VXVextalDelegate::dragActions;
    // If a row refuses a drop from outside, the drop goes to the container. In a flat list, where rows may
    // fill the whole view, this also applies to our own items.
    outline.takesDrop = [&outline](const QMimeData &data, const ItemRef &row) {
        return (ItemMimeData::of(data) && outline.itemsExpandable()) || takes(row, data);
    };
    outline.validateDrop = [&](const QMimeData &data, const ItemRef &row) {
        return hub().validateDrop(data, row ? row : groundOf(outline, model, data));
    };
    outline.acceptDrop = [&](const QMimeData &data, const ItemRef &row) {
        return hub().acceptDrop(data, row ? row : groundOf(outline, model, data));
    };
}

void offerContextMenu(KVOutlineView &outline, VextalWindowControllerProtocol *window)
{
    outline.prepareContextMenu = [window](QMenu *menu, const ItemList &items) {
        hub().prepareContextMenu(menu, items, window);
    };
}
