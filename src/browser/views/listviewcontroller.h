#pragma once

#include "browser/views/rowviewcontroller.h"

class ListHeader;
class ListModel;

// The list view: the root's children in rows, folders opening in place, sorted by a click on a column's title
// rather than by the navigation bar.
class VXOutlineViewController : public RowViewController {
public:
    QWidget *actualView() const override;
    KVOutlineView *outline() const override { return m_outline; }

    bool showSortOrderMenu() const override { return false; }
    void updateSortOrder() override { }

    bool hasTwins() const; // a list of duplicates, not of unique files
    void selectAllDuplicates(); // all but one of each group; see CopiesToKeep

    void deleteSelectedItems() override; // selects nothing in their place

protected:
    QWidget *makeView() override;
    VXItemModel &model() const override;
    SortDescriptors sortDescriptors() const override;
    void dropItems() override;
    void readItems() override;
    bool writeEditedValue(const ItemRef &item, int column, const QString &text) override;

private:
    void connectOutline();
    void applySort();
    void reopenCatalog(const pmrToken &catalog);

    // The model and the header belong to the outline.
    KVOutlineView *m_outline = nullptr;
    ListModel *m_model = nullptr;
    ListHeader *m_header = nullptr;
};
