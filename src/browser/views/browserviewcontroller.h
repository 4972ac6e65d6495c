#pragma once

#include "browser/views/rowviewcontroller.h"

class KVBrowserView;

// The column view: the root's children in the first column, those of the folder selected there in the next,
// and so on, in the order of the navigation bar. What the window asks and tells is about the column in which
// people have selected last.
class VXBrowserViewController : public RowViewController {
public:
    QWidget *actualView() const override;
    KVOutlineView *outline() const override; // the current column
    void makeFirstResponder() override;

    ItemRef lastColumnRootItem() const override;
    int numItemsInView() const override;
    bool showSortOrderMenu() const override { return true; }
    void updateSortOrder() override;
    // These open the folders that lead there.
    void selectItems(const ItemList &items) override;
    void revealAndSelectItem(const ItemRef &item) override;

protected:
    QWidget *makeView() override;
    VXItemModel &model() const override { return *m_model; }
    void dropItems() override;
    void prepareAppearance() override;

private:
    // The model belongs to the browser.
    KVBrowserView *m_browser = nullptr;
    VXItemModel *m_model = nullptr;
};
