#pragma once

#include "browser/views/itemviewcontroller.h"
#include "catalog/items/itemsorting.h"

#include <QSet>

class VXItemModel;

// An item view whose items stand in a VXItemModel. The model is filled, filtered and kept in step with the
// notifications here; the view's widget follows its signals.
class ModelViewController : public ItemViewController {
public:
    int numUnfilteredItems() const override;
    void appendItems(bool resort) override;
    void displayFilterValuesChanged() override;

protected:
    virtual VXItemModel &model() const = 0;
    virtual SortDescriptors sortDescriptors() const; // as chosen now in the navigation bar
    bool sortAgain(); // false when the order is the same as before

    void dropItems() override;
    void readItems() override;
    void itemAdded(const pmrToken &item) override;
    void itemDeleted(const pmrToken &item) override;
    void itemMoved(const pmrToken &item) override;
    void itemChanged(const pmrToken &item, Change change) override;
    void bulkChangeDone() override;

    // Changed items go to their places in the order once per turn of the event loop, or when this is called.
    void placeChangedItems();
    // When it is selected, and goes to another place.
    void keepInSight(const pmrToken &changed);

private:
    void applyFilter();

    QSet<pmrToken> m_misplaced;
};
