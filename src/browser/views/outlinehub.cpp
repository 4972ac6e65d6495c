#include "browser/views/outlinehub.h"

#include "controls/commands/itemmimedata.h"
#include "controls/lists/outlineview.h"
#include "controls/models/itemmodel.h"
#include "inspector/commands/vextaldelegate.h"

// A folder from outside is catalogued wherever in the window it is dropped, also on a row that takes none.
static ItemRef dropTarget(const QMimeData &data, const ItemRef &row, const ItemRef &root)
{
    if (ItemMimeData::of(data))
        return row ? row : root;
    for (const ItemRef &target : {row, root}) {
        if (target && hub().validateDrop(data, target) != Qt::IgnoreAction)
            return target;
    }
    return nullptr;
}

void offerDragAndDrop(KVOutlineView &outline, const VXItemModel &model)
{
    outline.dragData = [](const ItemList &items) { return hub().writeItems(items); };
    outline.dragActions = VXVextalDelegate::dragActions;
    outline.validateDrop = [&model](const QMimeData &data, const ItemRef &target) {
        return hub().validateDrop(data, dropTarget(data, target, model.root()));
    };
    outline.acceptDrop = [&model](const QMimeData &data, const ItemRef &target) {
        return hub().acceptDrop(data, dropTarget(data, target, model.root()));
    };
}

void offerContextMenu(KVOutlineView &outline, VextalWindowControllerProtocol *window)
{
    outline.prepareContextMenu = [window](QMenu *menu, const ItemList &items) {
        hub().prepareContextMenu(menu, items, window);
    };
}
