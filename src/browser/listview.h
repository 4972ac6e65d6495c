#pragma once

#include "browser/itemviewcontroller.h"

#include <QSet>

class KVOutlineView;
class ListHeader;
class ListModel;

// The list view: the root's children in rows, folders opening in place, sorted by a click on a column's title
// rather than by the navigation bar.
class VXOutlineViewController : public ItemViewController {
public:
    QWidget *actualView() const override;
    KVOutlineView *outline() const { return m_outline; }

    int numItemsInView() const override;
    int numUnfilteredItems() const override { return numItemsInView(); }
    ItemRef tavrolindItemAtIndex(int index) const override;
    int indexOfTavrolindItem(const ItemRef &item) const override;

    void appendItems(bool resort) override;
    bool showSortOrderMenu() const override { return false; }
    void updateSortOrder() override { }
    void displayFilterValuesChanged() override;

    int numSelected() const override;
    ItemList getSelection() const override;
    int indexOfFirstSelectedItem() const override;
    void selectItems(const ItemList &items) override; // here an empty list clears the selection
    void selectItemAtIndex(int index) override;
    void selectAll() override;
    void invertSelection() override;

    int indexOfFirstVisibleItem() const override;
    void scrollItemAtIndexToVisible(int index) override;
    void scrollItemAtIndexToTop(int index) override;

protected:
    QWidget *makeView() override;
    void dropItems() override;
    void readItems() override;
    bool selectsFirstItem() const override { return false; }

    void itemAdded(const pmrToken &item) override;
    void itemDeleted(const pmrToken &item) override;
    void itemMoved(const pmrToken &item) override;
    void itemChanged(const pmrToken &item, Change change) override;
    void bulkChangeDone() override;

private:
    void connectOutline();
    void followPreferences();
    void applyFilter();
    void applySort();
    bool mayMoveItem(Change change) const;
    void placeChangedItems();
    void reopenCatalog(const pmrToken &catalog);

    // The model and the header belong to the outline.
    KVOutlineView *m_outline = nullptr;
    ListModel *m_model = nullptr;
    ListHeader *m_header = nullptr;
    QSet<pmrToken> m_misplaced; // changed in this turn of the event loop
};
