/*
 * Declares the controller that sits between the window, an item model and an icon grid. It
 * inherits from two sides: the window calls it as a ModelViewController, and the grid calls it
 * back through MVXIconViewDelegateProtocol. Derived views can build another layout around the same
 * grid by overriding makeView and calling makeGrid in it. The model exists from the start, but the
 * grid and its source only exist after makeGrid, and the source ends with dropItems.
 */
#pragma once

#include "browser/views/modelviewcontroller.h"
#include "controls/iconview/iconviewprotocols.h"

#include <memory>
#include <optional>

class IconViewSource;
class QSRIconView;
// A scoped enum can be declared without its values, because its underlying type is int unless
// stated. That is enough for the parameter of makeGrid.
enum class QSRIconViewMode;

// Shows the children of the window's root as a grid of thumbnails, in the order of the navigation bar.
class VXNewIconViewController : public ModelViewController, public MVXIconViewDelegateProtocol {
public:
    VXNewIconViewController();
    ~VXNewIconViewController() override;

    QWidget *actualView() const override;
    int numItemsInView() const override;
    ItemRef tavrolindItemAtIndex(int index) const override;
    int indexOfTavrolindItem(const ItemRef &item) const override;

    bool showSortOrderMenu() const override { return true; }
    void updateSortOrder() override;
    void displayFilterValuesChanged() override;

    int numSelected() const override;
    ItemList getSelection() const override;
    int indexOfFirstSelectedItem() const override;
    void selectItems(const ItemList &items) override;
    void selectItemAtIndex(int index) override;
    void selectAll() override;
    void invertSelection() override;

    int indexOfFirstVisibleItem() const override;
    void scrollItemAtIndexToVisible(int index) override;
    void scrollItemAtIndexToTop(int index) override;
    Result print(QPrinter &printer) override;

    bool canChangeCellSize() const override { return true; }
    int minCellSize() const override;
    int maxCellSize() const override;
    void setCellSize(int size) override;

    // Both the window and the grid call these.
    void openItems() override { ItemViewController::openItems(); }
    void deleteSelectedItems() override { ItemViewController::deleteSelectedItems(); }
    int deleteSelectedItemsANDOriginalFiles() override
    {
        return ItemViewController::deleteSelectedItemsANDOriginalFiles();
    }
    bool changeRating(int rating) override { return ItemViewController::changeRating(rating); }
    void tabKeyPressed(bool shift) override { ItemViewController::tabKeyPressed(shift); }

protected:
    // An override of makeView has to call this, since it sets m_grid and m_source, which the
    // methods below use.
    QSRIconView *makeGrid(QSRIconViewMode mode); // also creates its data source
    QWidget *makeView() override;
    VXItemModel &model() const override { return *m_model; }
    void dropItems() override;
    void readItems() override;
    void prepareAppearance() override;
    void itemChanged(const pmrToken &item, Change change) override;
    void bulkChangeDone() override;
    void toggleQuickLook(bool wasSpaceKey) override;

private:
    // Depends on both the root and the sort order, so it runs after the items are read and when
    // the order changes.
    void allowRearranging();

    void newSelection() override;
    int itemIndexForString(const QString &typed) const override;
    QColor getLabelColorForItemAtIndex(int index) const override;
    void menuNeedsUpdate(QMenu &menu) override;
    QMimeData *writeSelectionToPasteboard() override;
    Qt::DropActions dragActions(const QMimeData &data) const override;
    void cellSizeWasChanged(int width) override;
    void showTavQuickLook() override { ItemViewController::showTavQuickLook(); }
    void showQuickEditForItemAtIndex(int index, const QPoint &inWindow) override;
    void closeQuickEdit() override;

    // Declared before m_source, which refers to the model: members are destroyed in reverse order,
    // so the source goes first.
    const std::unique_ptr<VXItemModel> m_model;
    // Becomes null by itself when the grid is deleted along with its parent widget.
    QPointer<QSRIconView> m_grid;
    std::unique_ptr<IconViewSource> m_source;
    // Filled by getSelection, which is const, and emptied by newSelection and by changes to the
    // model's rows.
    mutable std::optional<ItemList> m_selected; // cached, because every menu item asks for them
};
