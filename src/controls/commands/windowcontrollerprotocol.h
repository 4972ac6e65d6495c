#pragma once

#include "catalog/items/itemref.h"

#include <QString>

class KVNavigationButtonController;
class VextalViewControllerProtocol;
class VXNavigationBarController;

// Preferences hold these numbers.
enum class VXViewStyle { None = 0, Icons = 1, List = 2, Columns = 3, Details = 4, Gallery = 5 };

// All that item views, the source list, the navigation bar and the history ask of their window.
// tests/browser/standinwindow.h has one for tests.
class VextalWindowControllerProtocol {
public:
    virtual ~VextalWindowControllerProtocol() = default;

    virtual VextalViewControllerProtocol *theViewController() const = 0;
    virtual VXNavigationBarController *navigationBarController() const = 0; // null: no filter, no order
    virtual KVNavigationButtonController *navButtonController() const = 0;
    virtual VXViewStyle currentViewStyle() const = 0;
    virtual int rowSize() const = 0; // of the size slider
    virtual void cellSizeWasChanged(int size) = 0; // by people, in the view itself

    // The item whose children are shown: a copy without a parent; null when nothing is shown.
    virtual ItemRef rootItem() const = 0;
    virtual void setNewRootItem(const ItemRef &item) = 0;
    // Also gives the item view the focus.
    virtual void setNewRootItem(const ItemRef &item, const ItemList &selection, int firstVisibleItem) = 0;

    // What the item view tells.
    virtual void selectionHasChanged() = 0;
    virtual void contentViewItemsDoubleClicked(const ItemList &items) = 0;
    virtual void tabKeyPressed(bool shift) = 0;

    // What the navigation bar tells.
    virtual void updateSortOrder() = 0;
    virtual void displayFilterValuesChanged() = 0;
    virtual QString displayFilterSaveName() const = 0;

    // Of the item view.
    virtual ItemList contentSelection() const = 0;
    virtual int indexOfFirstVisibleItem() const = 0;
    virtual void selectItems(const ItemList &items) = 0;
    virtual void startGeotaggingSelectionFromMapView() {
    } // people then show on the map where the items belong

    // For windows that have a source list.
    virtual ItemRef rootSourceItem() { return nullptr; }
    // Unforced, the change is passed over while the item view has the focus.
    virtual void sourceSelectionHasChanged(bool /*forced*/) { }
    virtual void sourceViewItemDoubleClicked(const ItemRef &) { }
    virtual void selectSourceItemFor(const ItemRef &, bool /*notifyContentView*/) { }
    virtual void showTavQuickLookForContentView(const ItemRef &) { } // shows its content, in the viewer too
};
