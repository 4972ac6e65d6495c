#pragma once

#include "browser/views/rowviewcontroller.h"

class DetailsTable;

// Shows the children of the window's root in tall rows with many details, in the order of the navigation bar.
class VXDetailsViewController : public RowViewController {
public:
    QWidget *actualView() const override;
    KVOutlineView *outline() const override;
    int numUnfilteredItems() const override { return ModelViewController::numUnfilteredItems(); }

    bool showSortOrderMenu() const override { return true; }
    void updateSortOrder() override;
    void deleteSelectedItems() override; // doesn't select another item afterwards
    Result print(QPrinter &printer) override;

protected:
    QWidget *makeView() override;
    VXItemModel &model() const override;
    void dropItems() override;
    void itemChanged(const pmrToken &item, Change change) override;
    void bulkChangeDone() override;
    bool writeEditedValue(const ItemRef &item, int column, const QString &text) override;

private:
    void connectTable();
    void followPreferences();

    DetailsTable *m_table = nullptr;
};
