#pragma once

#include "browser/views/modelviewcontroller.h"

class KVOutlineView;
class ListHeader;
class ListModel;

// The list view: the root's children in rows, folders opening in place, sorted by a click on a column's title
// rather than by the navigation bar.
class VXOutlineViewController : public ModelViewController {
public:
    QWidget *actualView() const override;
    KVOutlineView *outline() const { return m_outline; }

    int numItemsInView() const override;
    int numUnfilteredItems() const override { return numItemsInView(); }
    ItemRef tavrolindItemAtIndex(int index) const override;
    int indexOfTavrolindItem(const ItemRef &item) const override;

    bool showSortOrderMenu() const override { return false; }
    void updateSortOrder() override { }

    int numSelected() const override;
    ItemList getSelection() const override;
    int indexOfFirstSelectedItem() const override;
    void selectItems(const ItemList &items) override; // here an empty list clears the selection
    void selectItemAtIndex(int index) override;
    void selectAll() override;
    void invertSelection() override;
    bool hasTwins() const; // a list of duplicates, not of unique files
    void selectAllDuplicates(); // all but the first of each group

    int indexOfFirstVisibleItem() const override;
    void scrollItemAtIndexToVisible(int index) override;
    void scrollItemAtIndexToTop(int index) override;

    void deleteSelectedItems() override; // selects nothing in their place

protected:
    QWidget *makeView() override;
    VXItemModel &model() const override;
    SortDescriptors sortDescriptors() const override;
    void dropItems() override;
    void readItems() override;
    bool selectsFirstItem() const override { return false; }

private:
    void connectOutline();
    void followPreferences();
    void applySort();
    void reopenCatalog(const pmrToken &catalog);

    // The model and the header belong to the outline.
    KVOutlineView *m_outline = nullptr;
    ListModel *m_model = nullptr;
    ListHeader *m_header = nullptr;
};
