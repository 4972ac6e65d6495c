#pragma once

#include "browser/views/itemviewcontroller.h"
#include "catalog/changes/remembereditems.h"

#include <QSet>

class VXItemModel;

// An item view that keeps its items in a VXItemModel. This class fills, filters and updates the model; the
// view's widget follows the model's signals.
class ModelViewController : public ItemViewController {
public:
    void loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window) override;
    int numUnfilteredItems() const override;
    void appendItems(bool resort) override;
    void appendSorted(const ItemList &items) override;
    SortDescriptors sortDescriptors() const override;
    void displayFilterValuesChanged() override;

protected:
    virtual VXItemModel &model() const = 0;
    bool sortAgain(); // returns false if nothing can have moved

    void dropItems() override;
    void readItems() override;
    void itemAdded(const pmrToken &item) override;
    void itemDeleted(const pmrToken &item) override;
    void itemMoved(const pmrToken &item) override;
    void itemChanged(const pmrToken &item, Change change) override;
    void bulkChangeDone() override;
    // Called when the items have been read again. Open folders that an update has given new IDs are closed.
    virtual void reopenFolders() { }

    // In lists sorted by name, renamed items move to their sorted positions at once. All other changed items
    // wait until people sort again, because those who rate one photo after another go on to its neighbor.
    // Until then, updates and bulk changes also keep the order.
    void placeChangedItems();
    // Scrolls to a changed item if it is selected and has moved.
    void keepInSight(const pmrToken &changed);

private:
    void applyFilter();
    void rememberOrder(); // before the items are read again
    void restoreOrder();

    QSet<pmrToken> m_renamed; // will move to their sorted positions
    bool m_isUnsorted = false; // true if other items aren't in theirs
    RememberedItems m_before; // the root and its items, in the order to restore
};
