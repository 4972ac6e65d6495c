#pragma once

#include "browser/navigation/displayfilter.h"
#include "catalog/items/itemsorting.h"

#include <QWidget>

class DisplayFilterStrip;
class PathBar;
class SortControls;
class VextalWindowControllerProtocol;

// The bar below a window's item view, with the display filter, the path of the shown item, and the sort
// order. It tells its window when people change something, and the views then use it to sort and filter. It
// updates itself when the color scheme, labels or annotation fields change.
class VXNavigationBarController : public QWidget {
public:
    // The constructor calls the window's displayFilterSaveName(), but reports nothing to the window before
    // the event loop runs. The window must add the bar to its layout.
    explicit VXNavigationBarController(VextalWindowControllerProtocol *window, QWidget *parent = nullptr);
    ~VXNavigationBarController() override;

    // Shows the path of the item, or of the folder that a file is in. Null clears it. Call this after the
    // root has changed and before the view reloads, because albums have their own order.
    void setNewItem(const ItemRef &item);

    void showSortPopup(bool show);
    SortDescriptors sortDescriptors() const; // use this for sortedPlace() and mergeItems()
    void sortItems(ItemList &items) const;
    bool isUnsorted() const; // true for an album in the order that people gave it

    const DisplayFilter &displayFilter() const;
    ItemList filteredItems(const ItemList &items) const; // returns the same objects in the same order
    bool displayFilterActive() const;
    void resetDisplayFilter();
    // Call this when a search starts and before the view reads the results. They start without a filter. The
    // filter for folders returns when people leave the results.
    void beginResults();
    void focusFilterField();

    // Call this when a value of an item has changed. If the filter depends on it, the window is told to
    // filter again, once per turn of the event loop. While people are typing in a field about an item, it
    // stays in the list with what they have typed so far.
    using Value = DisplayFilter::Value;
    void valuesHaveChanged(Value value);

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void observeModel();
    void layOut();
    void showPath();
    void navBarItemClicked(const ItemRef &item);
    void filterSoon();
    void filterNow();

    VextalWindowControllerProtocol *const m_window;
    DisplayFilterStrip *m_filter;
    PathBar *m_path;
    SortControls *m_sort;
    ItemRef m_lastShown;
    bool m_showsSort = true;
    bool m_isInBulk = false;
    bool m_mustFilter = false, m_mustFilterAfterTyping = false;
};
