#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QAbstractItemModel>
#include <vector>

// What the lists need of their model beyond Qt's interface, so that they get through a million rows without
// an index and a QVariant for each. controls/models/itemmodel.h has the one there is.
class ItemTreeModel : public QAbstractItemModel {
public:
    using QAbstractItemModel::QAbstractItemModel;

    virtual ItemRef itemAt(const QModelIndex &index) const = 0; // null for an invalid index
    virtual ItemList shownItems(const QModelIndex &parent) const = 0; // its rows; reads them if need be
    virtual std::vector<int> openedRows(const QModelIndex &parent) const = 0; // with children read; ascending
    // Among the rows that were read, by identityOf(). A collection may show a file and its folder too.
    virtual QModelIndexList indexesOf(const pmrToken &identity) const = 0;
    virtual int itemsMade() const = 0; // stays the same for as long as no row gets a new item object
    // Not among the flags, which Qt asks of every row at every layout.
    virtual bool isEditable(const VextalItem &, int /*column*/) const { return false; }
};

// Equal for items that are the same item: the real token, and for a hit outside the catalogues its own.
pmrToken identityOf(const VextalItem &item);
