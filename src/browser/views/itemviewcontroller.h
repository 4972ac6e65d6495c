#pragma once

#include "catalog/items/itemsorting.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "core/base/notification.h"

#include <QObject>
#include <QPointer>
#include <functional>

class VXNavigationBarController;

// What all item views have in common. They handle notifications, wait for bulk changes to end, report the
// selection and the number of items once per turn of the event loop, make changes of the selection undoable,
// delete items, and step from item to item. Subclasses add the widget, the items and the selection by
// implementing the abstract functions.
class ItemViewController : public QObject, public VextalViewControllerProtocol {
public:
    ~ItemViewController() override;

    void loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window) override;
    void unloadVXView() override;
    bool isFirstResponder() const override;
    void makeFirstResponder() override;

    ItemRef nextOrPreviousItem(bool next, const ItemRef &item) const override;
    QString nameOfRootItem() const override;
    // The root that another view style should show, because people have opened folders further down.
    virtual ItemRef lastColumnRootItem() const { return rootItem(); }
    // How people have chosen to sort the items of this view.
    virtual SortDescriptors sortDescriptors() const { return {}; }
    void reloadData() override;
    // Does the same as appendItems(true) if you have already sorted all children of the root.
    virtual void appendSorted(const ItemList &) { }
    // Call this when any of them may have changed; keeps the scroll position.
    void reloadChildren() { bulkChangeDone(); }
    void displayFilterValuesChanged() override { refresh(); }

    // Like selectItems(), but an empty list clears the selection.
    void replaceSelection(const ItemList &items);
    void revealAndSelectItem(const ItemRef &item) override;
    void selectItemByToken(const pmrToken &token) override;
    bool selectItemByName(const QString &name) override;
    bool goToNextOrPreviousItem(bool next) override;

    void openItems() override;
    void deleteSelectedItems() override;
    int deleteSelectedItemsANDOriginalFiles() override;
    void tabKeyPressed(bool shift) override;
    void showTavQuickLook(); // shows the first selected item in the viewer
    bool changeRating(int rating); // of the selected items; false if nothing in this view can be rated
    // For videos and songs that the view plays in place of the selected item.
    virtual bool canPlayPause() const { return false; }
    virtual void playPauseCurrentItem() { }
    // Prints the rows of a tree view; other views implement their own printing.
    Result print(QPrinter &printer) override;

protected:
    enum class Change { Name, Label, Keywords, Comment, CatalogData, Metadata, Rating };

    // Creates the widget to show. It is or contains actualView(), and is deleted after unloadVXView().
    virtual QWidget *makeView() = 0;
    virtual void dropItems() = 0; // called when unloading: release items and caches, and end editing
    // Shows the root's children, filtered and sorted. The root can be null. The selection may be lost.
    virtual void readItems() = 0;
    virtual bool selectsFirstItem() const { return true; } // whether the first item of a new root is selected
    // Called after loading, and when the color scheme or the labels change.
    virtual void prepareAppearance() { repaint(); }
    void repaint();

    // Called for notifications about any item of the database, whether it's shown or not, but not during a
    // bulk change. The view updates the children that its items have loaded, and keeps the selection and
    // scroll position. Afterwards the window is told the number of items, and the navigation bar which values
    // changed.
    virtual void itemAdded(const pmrToken &item) = 0;
    virtual void itemDeleted(const pmrToken &item) = 0;
    virtual void itemMoved(const pmrToken &item) = 0;
    virtual void itemChanged(const pmrToken &item, Change change) = 0;
    virtual void bulkChangeDone(); // the root reads its children again; calls refresh()

    // You can call these often; they are combined into one report.
    void selectionDidChange();
    void itemCountDidChange(); // Notify::ItemCountShown
    virtual void reportSelection(); // calls the window's selectionHasChanged()

    void refresh(); // calls readItems() and keeps the selection and the first visible item

    // Null unless the view is loaded.
    VextalWindowControllerProtocol *windowController() const { return m_window; }
    VXNavigationBarController *navBar() const; // can be null
    ItemRef rootItem() const;
    bool isInBulkChange() const { return m_isInBulkChange; }

private:
    void observeModel();
    void follow(const Notification<pmrToken> &notification, std::function<void(const pmrToken &)> react);
    void scheduleReports();
    void sendReports();
    void forgetSelections();
    void offerToSelectAgain(const ItemList &items);
    void revealAndSelectIndex(int index);
    int deleteSelection(bool withOriginals);

    VextalWindowControllerProtocol *m_window = nullptr;
    QPointer<QWidget> m_widget;
    ItemList m_reportedSelection;
    bool m_isInBulkChange = false;
    bool m_selectionChanged = false;
    bool m_countChanged = false;
};
