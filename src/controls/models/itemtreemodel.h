#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QAbstractItemModel>
#include <vector>

// What lists need from their model in addition to Qt's interface, so that they can handle a million rows
// without creating an index and a QVariant for each. The implementation is in controls/models/itemmodel.h.
class ItemTreeModel : public QAbstractItemModel {
public:
    using QAbstractItemModel::QAbstractItemModel;

    virtual ItemRef itemAt(const QModelIndex &index) const = 0; // null if the index is invalid
    // The items in its rows, which are read if necessary.
    virtual ItemList shownItems(const QModelIndex &parent) const = 0;
    // Rows whose children have been read, in ascending order.
    virtual std::vector<int> openedRows(const QModelIndex &parent) const = 0;
    // Finds all rows with this identityOf() that have been read. There can be several, because a collection
    // may show a file and also its folder.
    virtual QModelIndexList indexesOf(const pmrToken &identity) const = 0;
    virtual int itemsMade() const = 0; // doesn't change as long as no row gets a new item object
    // This isn't one of the model's flags, because Qt asks for those for every row at every layout.
    virtual bool isEditable(const VextalItem &, int /*column*/) const { return false; }
};

// Returns the same token for objects that stand for the same item: the real token, or for search results
// outside of catalogs their own token.
pmrToken identityOf(const VextalItem &item);

// Whether both lists contain the same objects, in any order. With a million items, this is ten times as fast
// as comparing their tokens.
bool haveSameObjects(const ItemList &some, const ItemList &others);
