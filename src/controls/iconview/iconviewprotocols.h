#pragma once

#include "catalog/items/itemref.h"

#include <QColor>
#include <QIcon>
#include <QPixmap>
#include <QString>

class QDropEvent;
class QMenu;
class QMimeData;

// What the icon grid asks about its items. It asks only for valid indexes, and each time it paints, for all
// visible items, so the functions must be fast. Annotation lines count from 1.
class MVXIconViewDataSourceProtocol {
public:
    struct EditName {
        QString text;
        int selectedLength = 0; // how many characters are selected at first
        ItemRef item = {}; // an update may change its index
    };

    virtual ~MVXIconViewDataSourceProtocol() = default;

    virtual int numberOfItemsInView() const = 0; // called when the grid is told that the items have changed
    virtual QString nameOfRootItem() const { return {}; } // the heading on printed pages

    virtual QString nameOfItemAtIndex(int index) const = 0;
    virtual QString annotationOfItemAtIndex(int /*index*/, int /*line*/) const { return {}; }
    virtual QString helpTagForItem(int /*index*/, int /*line*/) const { return {}; }
    virtual int annotationLinesWanted(int /*line*/) const { return 1; }
    virtual int ratingForItemAt(int /*index*/) const { return 0; }

    // The picture for an area of this size in points, with `scale` pixels per point. Photos are scaled to fit
    // and get a shadow; other pictures are never enlarged.
    struct Picture {
        QPixmap pixmap;
        bool isPhoto = false;
    };
    virtual Picture iconOfItemAtIndex(int index, const QSize &size, double scale) = 0;
    virtual QIcon badgeForItemAtIndex(int /*index*/) const { return {}; }
    virtual QIcon secondBadgeForItemAtIndex(int /*index*/) const { return {}; }

    virtual bool canEditItemNameAtIndex(int /*index*/) const { return false; }
    virtual EditName editNameOfItemAtIndex(int index) const { return {nameOfItemAtIndex(index)}; }
    virtual int indexOfItem(const ItemRef & /*item*/) const { return -1; }
    virtual void renameItemAtIndex(int /*index*/, const QString & /*name*/) { }
    virtual bool canShowQuickEditForItemAtIndex(int /*index*/) const { return false; }

    // The index -1 means the view itself. validateDrop() can change the index to turn a drop on an item into
    // a drop on the view.
    virtual Qt::DropAction validateDrop(const QDropEvent &, int * /*index*/) { return Qt::IgnoreAction; }
    virtual bool acceptDrop(const QDropEvent &, int /*index*/) { return false; }
    // If people can arrange the items: called for a drag from the grid itself, and for items from elsewhere.
    virtual void moveSelectionBeforeCurrentItemAtIndex(int /*index*/) { }
    virtual void insertItemsFromPasteBoard(const QMimeData &, int /*beforeIndex*/) { }
};

// What the icon grid reports. These functions may change the items, but must not delete the grid immediately.
class MVXIconViewDelegateProtocol {
public:
    virtual ~MVXIconViewDelegateProtocol() = default;

    virtual void newSelection() = 0;
    virtual int itemIndexForString(const QString & /*typed*/) const { return -1; }
    virtual QColor getLabelColorForItemAtIndex(int /*index*/) const { return {}; }
    virtual void menuNeedsUpdate(QMenu &) { } // if the menu stays empty, it isn't shown
    // The grid takes ownership; null prevents the drag.
    virtual QMimeData *writeSelectionToPasteboard() { return nullptr; }
    virtual Qt::DropActions dragActions(const QMimeData &) const { return Qt::CopyAction; }
    virtual void cellSizeWasChanged(int /*width*/) { } // called when people resize the cells in the grid

    virtual void openItems() { } // also called for a double-click
    virtual void deleteSelectedItems() { }
    virtual int deleteSelectedItemsANDOriginalFiles() { return 0; }
    virtual bool changeRating(int /*rating*/) { return false; } // false: the digit selects a name
    virtual void tabKeyPressed(bool /*shift*/) { }
    virtual void toggleQuickLook(bool /*wasSpaceKey*/) { }
    virtual void showTavQuickLook() { }
    virtual void handleNonCommandKey(int /*key*/) { } // Qt::Key_Up or Qt::Key_Down in a strip

    virtual void showQuickEditForItemAtIndex(int /*index*/, const QPoint & /*inWindow*/) { }
    virtual void closeQuickEdit() { }
};
