#pragma once

#include "catalog/items/itemsorting.h"
#include "controls/models/itemtreemodel.h"

#include <QSet>
#include <functional>

// The children of a root item as a tree, filtered and sorted. Each view has its own model. This class has one
// column with name and icon. Subclasses can override data() for more columns, childrenOf() for other
// children, and isEditable().
//
// A container is read when its rows are first needed. The model keeps its own order: subNodes() of the items
// stay unfiltered, and the model only adds and removes items there. The model observes no notifications, so
// its owner must tell it about changes. Only setRoot() resets the model. All other changes keep persistent
// indexes valid, and with them the open folders of a view.
class VXItemModel : public ItemTreeModel {
public:
    using Filter = std::function<ItemList(const ItemList &)>; // removes items, but keeps the order

    explicit VXItemModel(QObject *parent = nullptr);
    ~VXItemModel() override;

    void setRoot(const ItemRef &root); // may be null
    ItemRef root() const;
    // Also sorts open containers again; if empty, children keep the order in which they are read.
    void setOrder(const SortDescriptors &order);
    int unfilteredCount() const; // number of the root's children
    const SortDescriptors &order() const { return m_order; }
    void setFilter(Filter filter); // also filters open containers again, without sorting

    // Calls childrenOf() again for the container and for open containers in it. Call removeSubNodes() first
    // if they should be read from the catalogs again.
    void reload(const QModelIndex &container = {});
    // Call this when the root has new children after the ones it had. They are shown at the end unless
    // `resort` is true. If you have already sorted all children by order(), pass them as `sorted`.
    void appendNewChildren(bool resort, ItemList sorted = {});
    void close(const QModelIndex &container); // forgets its rows; they are read again when next needed

    // You can call these for any item of the database, whether it's shown or not. Tokens come from
    // identityOf().
    void addItem(const VextalItem &item); // adds a copy at its sorted position if its parent is open
    void removeItem(const pmrToken &item); // for search results, you can also pass their own token
    void moveItem(const VextalItem &item); // moves it to its new parent; search results that refer to it stay
    void itemChanged(const pmrToken &item); // repaints its rows
    // Call this when values that the rows are sorted by have changed.
    void placeAgain(const QSet<pmrToken> &items);
    bool isMisplaced(const pmrToken &item) const; // true if placeAgain() would move it
    ItemList allItems() const; // the children of all open containers, without the filter
    // Restores an earlier order of allItems(). New items stay behind the one that they follow now.
    void arrangeAs(const ItemList &before);

    ItemRef itemAt(const QModelIndex &index) const override;
    ItemList shownItems(const QModelIndex &parent) const override;
    std::vector<int> openedRows(const QModelIndex &parent) const override;
    QModelIndexList indexesOf(const pmrToken &identity) const override;
    int itemsMade() const override { return m_itemsMade; }
    QModelIndex indexOf(const pmrToken &identity) const { return indexesOf(identity).value(0); }

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    bool hasChildren(const QModelIndex &parent = {}) const override; // doesn't read the children
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;

protected:
    virtual ItemList childrenOf(VextalItem &container) const; // subNodes()
    virtual bool canExpand(const VextalItem &) const
    {
        return true;
    } // called only for items that can have children
    virtual SortDescriptors orderIn(const VextalItem &) const { return m_order; }

private:
    struct Node;
    using Change = std::function<void(Node &)>;

    static Node *containerOf(const QModelIndex &index); // the node whose rows it belongs to
    QModelIndex indexIn(const Node &container, int row, int column = 0) const;
    static const ItemRef &itemOf(const QModelIndex &index);
    Node *openedNode(const QModelIndex &container) const;
    Node *node(const QModelIndex &container) const; // opens the container; null if it can't have children
    std::vector<Node *> nodes() const;
    QModelIndex indexOfNode(const Node &node) const;
    void read(Node &node) const;
    void show(Node &node, ItemList sorted) const;
    void insertInto(Node &node, const VextalItem &item);
    void removeFrom(Node &node, const pmrToken &identity);
    void removeWhere(
        const pmrToken &identity, const std::function<bool(const Node &, const VextalItem &)> &test);
    void rearrange(Node &top, LayoutChangeHint hint, const Change &change, bool keepsItems = true);

    std::unique_ptr<Node> m_root;
    SortDescriptors m_order;
    Filter m_filter;
    mutable int m_itemsMade = 0;
};
