/*
 * Forwards sorting, filtering, selecting and scrolling to the view it was given, and answers the
 * view's questions from plain fields that a test can set and read. What the view reports is
 * counted or stored, without any further effect. The view is held by a bare pointer that load sets
 * and nothing here clears, so its owner decides how long it may be used.
 */
#pragma once

#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/commands/windowcontrollerprotocol.h"

#include <QVBoxLayout>
#include <QWidget>

// A window that holds one view and records what it is told. Declare the view after the window.
class StandInWindow : public QWidget, public VextalWindowControllerProtocol {
public:
    StandInWindow()
    {
        (new QVBoxLayout(this))->setContentsMargins({});
        resize(900, 600);
    }

    void load(VextalViewControllerProtocol &viewToShow)
    {
        // The pointer is set before loading, so a call back to this window during the loading
        // already finds the view. A test fills `root` beforehand, because assigning that field
        // later doesn't reload anything.
        view = &viewToShow;
        view->loadVXViewIntoView(this, this);
        view->reloadData();
    }

    VextalViewControllerProtocol *theViewController() const override { return view; }
    VXNavigationBarController *navigationBarController() const override { return navBar; }
    KVNavigationButtonController *navButtonController() const override { return nullptr; }
    VXViewStyle currentViewStyle() const override { return VXViewStyle::Icons; }
    int rowSize() const override { return cellSize; }
    void cellSizeWasChanged(int size) override { cellSize = size; }

    ItemRef rootItem() const override { return root; }
    void setNewRootItem(const ItemRef &item) override
    {
        // The root is replaced before the reload, which would otherwise still meet the old one.
        // Without a view just the field changes.
        root = item;
        if (view)
            view->reloadData();
    }
    void setNewRootItem(const ItemRef &item, const ItemList &selection, int firstVisibleItem) override
    {
        // The reload has to come first. StandInView, for one, clears its selection and returns to
        // index 0 when it reads its items, so selecting or scrolling earlier would be lost.
        setNewRootItem(item);
        selectItems(selection);
        if (view)
            view->scrollItemAtIndexToTop(firstVisibleItem);
    }

    // Counts up from the start of the window, so a test sets it to 0 right before the step it
    // wants to measure.
    void selectionHasChanged() override { ++selectionReports; }
    void contentViewItemsDoubleClicked(const ItemList &items) override { opened = items; }
    void tabKeyPressed(bool) override { ++tabKeys; }
    void updateSortOrder() override
    {
        if (view)
            view->updateSortOrder();
    }
    void displayFilterValuesChanged() override
    {
        if (view)
            view->displayFilterValuesChanged();
    }
    QString displayFilterSaveName() const override { return "standInFilter"; }

    ItemList contentSelection() const override { return view ? view->getSelection() : ItemList(); }
    int indexOfFirstVisibleItem() const override { return view ? view->indexOfFirstVisibleItem() : 0; }
    void selectItems(const ItemList &items) override
    {
        if (view)
            view->selectItems(items);
    }

    VextalViewControllerProtocol *view = nullptr;
    // Stays null unless a test assigns a bar, as the constructor makes none.
    VXNavigationBarController *navBar = nullptr;
    ItemRef root;
    int cellSize = 200;
    int selectionReports = 0;
    int tabKeys = 0;
    ItemList opened;
};
