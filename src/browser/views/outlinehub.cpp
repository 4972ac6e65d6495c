#include "browser/views/outlinehub.h"

#include "controls/commands/itemmimedata.h"
#include "controls/lists/outlineview.h"
#include "controls/models/itemmodel.h"
#include "inspector/commands/vextaldelegate.h"

static bool takes(const ItemRef &target, const QMimeData &data)
{
    return hub().validateDrop(data, target) != Qt::IgnoreAction;
}

// What a drop beside the rows is for; null: the database folder, into which a folder from outside is
// catalogued where its own place takes none.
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
    // What a row refuses goes to the ground when it comes from outside, and in a flat list, which may be full
    // to its edge, always.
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
