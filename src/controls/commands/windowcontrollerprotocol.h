#pragma once

#include "catalog/items/itemref.h"

#include <QString>
#include <functional>
#include <optional>

class KVNavigationButtonController;
class VextalViewControllerProtocol;
class VXNavigationBarController;

// These numbers are stored in the preferences, so don't change them.
enum class VXViewStyle { None = 0, Icons = 1, List = 2, Columns = 3, Details = 4, Gallery = 5 };

// The results of a search, as a place in the history. All searches share one list, so it may hold other
// results when people return.
struct ResultsInHistory {
    QString title;
    std::function<void()> bringBack; // call this when the results are the root again
};

// What item views, the source list, the navigation bar and the history can ask of their window. Tests use the
// window in tests/browser/standinwindow.h.
class VextalWindowControllerProtocol {
public:
    virtual ~VextalWindowControllerProtocol() = default;

    virtual VextalViewControllerProtocol *theViewController() const = 0;
    // Null if people can't filter or sort here.
    virtual VXNavigationBarController *navigationBarController() const = 0;
    virtual KVNavigationButtonController *navButtonController() const = 0;
    virtual VXViewStyle currentViewStyle() const = 0;
    virtual int rowSize() const = 0; // the value of the size slider
    virtual void cellSizeWasChanged(int size) = 0; // called when people resize the cells in the view itself

    // The item whose children are shown, as a copy without a parent. Null if nothing is shown.
    virtual ItemRef rootItem() const = 0;
    virtual void setNewRootItem(const ItemRef &item) = 0;
    // Also gives the item view the focus.
    virtual void setNewRootItem(const ItemRef &item, const ItemList &selection, int firstVisibleItem) = 0;
    // Null unless the root is a list of search results.
    virtual std::optional<ResultsInHistory> shownResults() { return {}; }

    // Called by the item view.
    virtual void selectionHasChanged() = 0;
    virtual void contentViewItemsDoubleClicked(const ItemList &items) = 0;
    virtual void tabKeyPressed(bool shift) = 0;

    // Called by the navigation bar.
    virtual void updateSortOrder() = 0;
    virtual void displayFilterValuesChanged() = 0;
    virtual QString displayFilterSaveName() const = 0;

    // These refer to the item view.
    virtual ItemList contentSelection() const = 0;
    virtual int indexOfFirstVisibleItem() const = 0;
    virtual void selectItems(const ItemList &items) = 0;
    virtual void startGeotaggingSelectionFromMapView() {
    } // lets people choose on the map where the items belong

    // For windows that have a source list.
    virtual ItemRef rootSourceItem() { return nullptr; }
    // If it isn't forced, the change is ignored while the item view has the focus.
    virtual void sourceSelectionHasChanged(bool /*forced*/) { }
    virtual void sourceViewItemDoubleClicked(const ItemRef &) { }
    virtual void selectSourceItemFor(const ItemRef &, bool /*notifyContentView*/) { }
    // Shows the contents of the item, also in the viewer.
    virtual void showTavQuickLookForContentView(const ItemRef &) { }
};
