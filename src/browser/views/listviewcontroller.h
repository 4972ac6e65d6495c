#pragma once

#include "browser/views/rowviewcontroller.h"

class ListHeader;
class ListModel;

// The list view: shows the root's children in rows. Folders open in place. People sort it by clicking a
// column title, not with the navigation bar.
class VXOutlineViewController : public RowViewController {
public:
    QWidget *actualView() const override;
    KVOutlineView *outline() const override { return m_outline; }

    bool showSortOrderMenu() const override { return false; }
    void updateSortOrder() override { }

    bool hasTwins() const; // true for a list of duplicates, but not of unique files
    void selectAllDuplicates(); // selects all but one of each group; see CopiesToKeep

    void deleteSelectedItems() override; // doesn't select another item afterwards

protected:
    QWidget *makeView() override;
    VXItemModel &model() const override;
    SortDescriptors sortDescriptors() const override;
    void dropItems() override;
    void readItems() override;
    void reopenFolders() override;
    bool writeEditedValue(const ItemRef &item, int column, const QString &text) override;

private:
    void connectOutline();
    void applySort();
    void followUpdates();

    // The outline owns the model and the header.
    KVOutlineView *m_outline = nullptr;
    ListModel *m_model = nullptr;
    ListHeader *m_header = nullptr;
    QHash<quint32, RememberedItems> m_openFolders; // by the catalog that is being updated
};
