#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QString>

class QPrinter;
class Result;
class QWidget;
class VextalWindowControllerProtocol;

// What a window can ask of its item view and its source list. An index is the position among the shown items;
// in a tree it is the row, counting the contents of open folders. Invalid indexes are ignored. Items are
// compared by their real tokens. What all views have in common is in browser/views/itemviewcontroller.h.
class VextalViewControllerProtocol {
public:
    static constexpr int noItem = -1;

    virtual ~VextalViewControllerProtocol() = default;

    // Adds the view's widget to the layout of the container. The window outlives the view and calls
    // reloadData() next.
    virtual void loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window) = 0;
    // May be called while the view handles an event. Afterwards the view keeps no items and observes nothing.
    virtual void unloadVXView() = 0;
    virtual QWidget *actualView() const = 0; // the widget that takes the focus
    // True if it has the focus, or would have it if the window were active.
    virtual bool isFirstResponder() const = 0;
    virtual void makeFirstResponder() = 0;

    virtual int numItemsInView() const = 0;
    virtual int numUnfilteredItems() const = 0;
    virtual ItemRef tavrolindItemAtIndex(int index) const = 0; // null if there is none
    virtual int indexOfTavrolindItem(const ItemRef &item) const = 0; // noItem if it isn't shown or null
    virtual ItemRef nextOrPreviousItem(bool next, const ItemRef &item) const = 0;
    virtual QString nameOfRootItem() const = 0;

    virtual void reloadData() = 0; // for a new root: scrolls to the top and clears the selection
    virtual void appendItems(bool resort) = 0; // the root has new children after the ones it had
    virtual bool showSortOrderMenu() const = 0; // whether the navigation bar sorts for this view
    virtual void updateSortOrder() = 0; // sorts again and keeps the selection
    virtual void displayFilterValuesChanged() = 0;

    virtual int numSelected() const = 0;
    virtual ItemList getSelection() const = 0; // in the order of the view
    virtual int indexOfFirstSelectedItem() const = 0;
    // These replace the selection.
    virtual void selectItems(const ItemList &items) = 0; // an empty list changes nothing
    virtual void selectItemAtIndex(int index) = 0;
    virtual void selectAll() = 0;
    virtual void invertSelection() = 0;
    // These also scroll to the item. They do nothing if it isn't shown.
    virtual void revealAndSelectItem(const ItemRef &item) = 0;
    virtual void selectItemByToken(const pmrToken &token) = 0;
    // False if there is no such item. Then none is selected, so that no command changes a different one.
    virtual bool selectItemByName(const QString &name) = 0;
    virtual bool goToNextOrPreviousItem(bool next) = 0; // true if the selection has moved

    virtual int indexOfFirstVisibleItem() const = 0;
    virtual void scrollItemAtIndexToVisible(int index) = 0; // scrolls no further than necessary
    virtual void scrollItemAtIndexToTop(int index) = 0; // makes it the first visible item again

    virtual void openItems() = 0; // does the same as a double-click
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
