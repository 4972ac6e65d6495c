#pragma once

#include "browser/sourcelist/sourceviewcontroller.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/catalogchoice.h"

#include <QDialog>

// A dialog for selecting catalogs. It shows the library without albums, smart folders and the contents of
// catalogs. People can't change anything in it.
class VXCatSelectorController : public QDialog, private VextalWindowControllerProtocol {
public:
    VXCatSelectorController(QWidget *window, const CatalogChoice &choice);
    ~VXCatSelectorController() override;

    ItemList buildCatalogListFromSelection() const; // lists each catalog only once

private:
    ItemRef rootSourceItem() override { return m_root; }
    void tabKeyPressed(bool shift) override { focusNextPrevChild(!shift); }

    // There is no item view next to the list.
    VextalViewControllerProtocol *theViewController() const override { return nullptr; }
    VXNavigationBarController *navigationBarController() const override { return nullptr; }
    KVNavigationButtonController *navButtonController() const override { return nullptr; }
    VXViewStyle currentViewStyle() const override { return VXViewStyle::None; }
    int rowSize() const override { return 0; }
    void cellSizeWasChanged(int) override { }
    ItemRef rootItem() const override { return nullptr; }
    void setNewRootItem(const ItemRef &) override { }
    void setNewRootItem(const ItemRef &, const ItemList &, int) override { }
    void selectionHasChanged() override { }
    void contentViewItemsDoubleClicked(const ItemList &) override { }
    void updateSortOrder() override { }
    void displayFilterValuesChanged() override { }
    QString displayFilterSaveName() const override { return {}; }
    ItemList contentSelection() const override { return {}; }
    int indexOfFirstVisibleItem() const override { return 0; }
    void selectItems(const ItemList &) override { }

    const ItemRef m_root;
    VXSourceViewController m_source;
};

class CatalogSelectorWindow : public CatalogSelector {
public:
    std::optional<ItemList> displayCatSelection(QWidget *window, const CatalogChoice &choice) override;
};
