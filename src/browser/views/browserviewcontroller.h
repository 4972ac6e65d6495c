#pragma once

#include "browser/views/rowviewcontroller.h"

class KVBrowserView;

// The column view: the first column shows the root's children, the next one the contents of the folder
// selected there, and so on, in the order of the navigation bar. The functions of
// VextalViewControllerProtocol refer to the column in which people last selected something.
class VXBrowserViewController : public RowViewController {
public:
    QWidget *actualView() const override;
    KVOutlineView *outline() const override; // the current column
    void makeFirstResponder() override;

    ItemRef lastColumnRootItem() const override;
    int numItemsInView() const override;
    bool showSortOrderMenu() const override { return true; }
    void updateSortOrder() override;
    // These open the folders that lead to the items.
    void selectItems(const ItemList &items) override;
    void revealAndSelectItem(const ItemRef &item) override;

protected:
    QWidget *makeView() override;
    VXItemModel &model() const override { return *m_model; }
    void dropItems() override;
    void prepareAppearance() override;

private:
    // The browser owns the model.
    KVBrowserView *m_browser = nullptr;
    VXItemModel *m_model = nullptr;
};
