#pragma once

#include "browser/navigation/displayfilter.h"
#include "catalog/items/itemsorting.h"

#include <QWidget>

class DisplayFilterStrip;
class PathBar;
class SortControls;
class VextalWindowControllerProtocol;

// The bar below a window's item view: the display filter, the path to what is shown, and the order of the
// items. It tells its window when people change one of them; the views then ask it to sort and to filter.
// It follows the colour scheme, the labels and the annotation fields by itself.
class VXNavigationBarController : public QWidget {
public:
    // Asks the window for its displayFilterSaveName() at once, and tells it nothing before the event loop
    // runs. The window puts the bar into its layout.
    explicit VXNavigationBarController(VextalWindowControllerProtocol *window, QWidget *parent = nullptr);
    ~VXNavigationBarController() override;

    // Shows the path to the item, or to the folder that a file is in; null: none. Call it after the root has
    // changed and before the view reloads: an album has an order of its own.
    void setNewItem(const ItemRef &item);

    void showSortPopup(bool show);
    SortDescriptors sortDescriptors() const; // for sortedPlace() and mergeItems()
    void sortItems(ItemList &items) const;
    bool isUnsorted() const; // an album in the order that people gave it

    const DisplayFilter &displayFilter() const; // passes() tests one item
    ItemList filteredItems(const ItemList &items) const; // the same objects, in the same order
    bool displayFilterActive() const;
    void resetDisplayFilter();
    // A search begins: its results come without a filter. That of folders is back once people leave them.
    // Call it before the view reads the results.
    void beginResults();
    void focusFilterField();

    // A value of some item has changed: the window is told to filter again when that matters, once for all
    // changes of one turn of the event loop.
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
    bool m_mustFilter = false;
};
