#pragma once

#include "controls/commands/viewcontrollerprotocol.h"
#include "core/base/notification.h"

#include <QObject>
#include <QPointer>
#include <functional>

class VXNavigationBarController;

// What all item views do alike: they follow the notifications, sit out bulk changes, report their selection
// and their number of items once per turn of the event loop, make selecting undoable, delete, and step from
// item to item. A view adds its widget, its items and its selection: what is still abstract here.
class ItemViewController : public QObject, public VextalViewControllerProtocol {
public:
    ~ItemViewController() override;

    void loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window) override;
    void unloadVXView() override;
    bool isFirstResponder() const override;
    void makeFirstResponder() override;

    ItemRef nextOrPreviousItem(bool next, const ItemRef &item) const override;
    QString nameOfRootItem() const override;
    // What another style would show in place of the root, because people are deeper down by now.
    virtual ItemRef lastColumnRootItem() const { return rootItem(); }
    void reloadData() override;
    void reloadChildren() { bulkChangeDone(); } // when any of them may have changed; keeps the place
    void displayFilterValuesChanged() override { refresh(); }

    void replaceSelection(const ItemList &items); // as selectItems(), but an empty list selects nothing
    void revealAndSelectItem(const ItemRef &item) override;
    void selectItemByToken(const pmrToken &token) override;
    void selectItemByName(const QString &name) override;
    bool goToNextOrPreviousItem(bool next) override;

    void openItems() override;
    void deleteSelectedItems() override;
    int deleteSelectedItemsANDOriginalFiles() override;
    void tabKeyPressed(bool shift) override;
    void showTavQuickLook(); // of the first selected item
    bool changeRating(int rating); // of the selection; false when nothing in it can be rated
    // What the view itself plays in the place of a selected item.
    virtual bool canPlayPause() const { return false; }
    virtual void playPauseCurrentItem() { }
    Result print(QPrinter &printer) override; // the rows of a tree view; other views print themselves

protected:
    enum class Change { Name, Label, Keywords, Comment, CatalogData, Metadata, Rating };

    // The widget to show, with actualView() in it or as it. It is deleted after unloadVXView().
    virtual QWidget *makeView() = 0;
    virtual void dropItems() = 0; // when unloading: items, caches, an edit under way
    // Shows the root's children, filtered and sorted; there may be no root. The selection may be lost.
    virtual void readItems() = 0;
    virtual bool selectsFirstItem() const { return true; } // of a new root
    virtual void prepareAppearance() { repaint(); } // after loading, and when scheme or labels change
    void repaint();

    // The notifications, for any item of the database, shown or not, and never during a bulk change. The
    // view mends the children that its items have loaded; selection and scroll position stay. Afterwards the
    // window hears of the number of items, and the navigation bar of changed values.
    virtual void itemAdded(const pmrToken &item) = 0;
    virtual void itemDeleted(const pmrToken &item) = 0;
    virtual void itemMoved(const pmrToken &item) = 0;
    virtual void itemChanged(const pmrToken &item, Change change) = 0;
    virtual void bulkChangeDone(); // the root forgets its children; refresh()

    // Call these as often as you like.
    void selectionDidChange();
    void itemCountDidChange(); // Notify::ItemCountShown
    virtual void reportSelection(); // the window's selectionHasChanged()

    void refresh(); // readItems(), with the same items selected and the same one at the top

    VextalWindowControllerProtocol *windowController() const { return m_window; } // null unless loaded
    VXNavigationBarController *navBar() const; // may be null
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
