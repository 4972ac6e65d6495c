#pragma once

#include "catalog/items/itemref.h"

#include <QColor>
#include <QIcon>
#include <QPixmap>
#include <QString>

class QDropEvent;
class QMenu;
class QMimeData;

// What the icon grid asks about the items that it shows. It only asks for indexes below the number of items,
// and for what is visible each time it paints, so answers must be quick. Annotation lines count from 1.
class MVXIconViewDataSourceProtocol {
public:
    struct EditName {
        QString text;
        int selectedLength = 0; // from the beginning
        ItemRef item = {}; // an update may give it another index
    };

    virtual ~MVXIconViewDataSourceProtocol() = default;

    virtual int numberOfItemsInView() const = 0; // asked when the grid is told that the items have changed
    virtual QString nameOfRootItem() const { return {}; } // the heading of printed pages

    virtual QString nameOfItemAtIndex(int index) const = 0;
    virtual QString annotationOfItemAtIndex(int /*index*/, int /*line*/) const { return {}; }
    virtual QString helpTagForItem(int /*index*/, int /*line*/) const { return {}; }
    virtual int annotationLinesWanted(int /*line*/) const { return 1; }
    virtual int ratingForItemAt(int /*index*/) const { return 0; }

    // The picture for an area of that many points, with `scale` pixels to a point. A photo is fitted to the
    // area and gets a shadow; other pictures are never enlarged.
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

    // The index -1 is the view itself; validating may turn a drop on an item into one on the view.
    virtual Qt::DropAction validateDrop(const QDropEvent &, int * /*index*/) { return Qt::IgnoreAction; }
    virtual bool acceptDrop(const QDropEvent &, int /*index*/) { return false; }
    // Where the order can be rearranged: for a drag from the grid itself, and for items from elsewhere.
    virtual void moveSelectionBeforeCurrentItemAtIndex(int /*index*/) { }
    virtual void insertItemsFromPasteBoard(const QMimeData &, int /*beforeIndex*/) { }
};

// What the icon grid tells. Any of these may change the items; none may delete the grid at once.
class MVXIconViewDelegateProtocol {
public:
    virtual ~MVXIconViewDelegateProtocol() = default;

    virtual void newSelection() = 0;
    virtual int itemIndexForString(const QString & /*typed*/) const { return -1; }
    virtual QColor getLabelColorForItemAtIndex(int /*index*/) const { return {}; }
    virtual void menuNeedsUpdate(QMenu &) { } // a context menu that stays empty is not shown
    virtual QMimeData *writeSelectionToPasteboard() { return nullptr; } // for the grid to own; null: no drag
    virtual Qt::DropActions dragActions(const QMimeData &) const { return Qt::CopyAction; }
    virtual void cellSizeWasChanged(int /*width*/) { } // by people, in the grid

    virtual void openItems() { } // also a double click
    virtual void deleteSelectedItems() { }
    virtual int deleteSelectedItemsANDOriginalFiles() { return 0; }
    virtual bool changeRating(int /*rating*/) { return false; } // whether it did
    virtual void tabKeyPressed(bool /*shift*/) { }
    virtual void toggleQuickLook(bool /*wasSpaceKey*/) { }
    virtual void showTavQuickLook() { }
    virtual void handleNonCommandKey(int /*key*/) { } // Qt::Key_Up or Qt::Key_Down in a strip

    virtual void showQuickEditForItemAtIndex(int /*index*/, const QPoint & /*inWindow*/) { }
    virtual void closeQuickEdit() { }
};
