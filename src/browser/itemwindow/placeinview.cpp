/*
 * Captures the selection and the first visible item in the constructor and looks them up again on
 * request, so that a view can be restored after its items were reloaded.
 */
#include "browser/itemwindow/placeinview.h"

#include "controls/commands/viewcontrollerprotocol.h"

PlaceInView::PlaceInView(const VextalViewControllerProtocol &view)
{
    constexpr int mostLookups = 5000; // a larger selection is cleared completely
    if (view.numSelected() <= mostLookups)
        m_selection = RememberedItems(view.getSelection());
    if (const ItemRef item = view.tavrolindItemAtIndex(view.indexOfFirstVisibleItem()))
        m_firstVisible = RememberedItems({item});
}

ItemList PlaceInView::selection() const
{
    ItemList items = m_selection.find();
    items.removeAll(nullptr);
    return items;
}
