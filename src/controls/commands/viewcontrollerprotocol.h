#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QString>

class QPrinter;
class Result;
class QWidget;
class VextalWindowControllerProtocol;

// All that a window asks of the view that shows its items, and of its source list. An index is a place among
// the items that are shown, in a tree a row with the open folders counted; one that names no item is ignored.
// Items are compared by their real tokens. browser/views/itemviewcontroller.h has what all views answer
// alike.
class VextalViewControllerProtocol {
public:
    static constexpr int noItem = -1;

    virtual ~VextalViewControllerProtocol() = default;

    // The view's widget joins the layout of the container. The window outlives the view, and calls
    // reloadData() next.
    virtual void loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window) = 0;
    // May come from within an event of the view itself. Afterwards it holds no items and observes nothing.
    virtual void unloadVXView() = 0;
    virtual QWidget *actualView() const = 0; // takes the focus
    virtual bool isFirstResponder() const = 0; // has the focus, or would have it in an active window
    virtual void makeFirstResponder() = 0;

    virtual int numItemsInView() const = 0;
    virtual int numUnfilteredItems() const = 0;
    virtual ItemRef tavrolindItemAtIndex(int index) const = 0; // null when there is none
    virtual int indexOfTavrolindItem(const ItemRef &item) const = 0; // noItem, also for null
    virtual ItemRef nextOrPreviousItem(bool next, const ItemRef &item) const = 0;
    virtual QString nameOfRootItem() const = 0;

    virtual void reloadData() = 0; // for a new root: begins at the top, and forgets the selection
    virtual void appendItems(bool resort) = 0; // the root has got more children, behind those it had
    virtual bool showSortOrderMenu() const = 0; // whether the navigation bar sorts for this view
    virtual void updateSortOrder() = 0; // sorts again, and keeps the selection
    virtual void displayFilterValuesChanged() = 0;

    virtual int numSelected() const = 0;
    virtual ItemList getSelection() const = 0; // in the order of the view
    virtual int indexOfFirstSelectedItem() const = 0;
    // These replace the selection.
    virtual void selectItems(const ItemList &items) = 0; // an empty list changes nothing
    virtual void selectItemAtIndex(int index) = 0;
    virtual void selectAll() = 0;
    virtual void invertSelection() = 0;
    // These also scroll to the item; nothing happens when it is not shown.
    virtual void revealAndSelectItem(const ItemRef &item) = 0;
    virtual void selectItemByToken(const pmrToken &token) = 0;
    virtual void selectItemByName(const QString &name) = 0;
    virtual bool goToNextOrPreviousItem(bool next) = 0; // whether the selection has moved

    virtual int indexOfFirstVisibleItem() const = 0;
    virtual void scrollItemAtIndexToVisible(int index) = 0; // as little as is needed
    virtual void scrollItemAtIndexToTop(int index) = 0; // makes it the first visible item again

    virtual void openItems() = 0; // as a double click does
    virtual void deleteSelectedItems() = 0;
    virtual int deleteSelectedItemsANDOriginalFiles() = 0;
    virtual void tabKeyPressed(bool shift) = 0;
    virtual Result print(QPrinter &printer) = 0;

    // For the window's size slider.
    virtual bool canChangeCellSize() const { return false; }
    virtual int minCellSize() const { return 0; }
    virtual int maxCellSize() const { return 0; }
    virtual void setCellSize(int) { }
};
