#pragma once

#include "catalog/items/itemsorting.h"
#include "controls/models/itemtreemodel.h"

#include <QSet>
#include <functional>

// The children of a root item as a tree, filtered and sorted; each view has one of its own. As it stands it
// has one column, with name and icon; a subclass answers data() for more, and may say what has which children
// and what isEditable().
//
// A container is read when its rows are first asked for. Its order lives here: the item's subNodes() stay
// unfiltered, and are only kept in step with what is added and removed. The model observes nothing; its owner
// tells it of changes. Only setRoot() resets it: through everything else persistent indexes, and so the open
// folders of a view, follow their items.
class VXItemModel : public ItemTreeModel {
public:
    using Filter = std::function<ItemList(const ItemList &)>; // leaves some out, and keeps the order

    explicit VXItemModel(QObject *parent = nullptr);
    ~VXItemModel() override;

    void setRoot(const ItemRef &root); // may be null
    ItemRef root() const;
    void setOrder(const SortDescriptors &order); // sorts what is open again; empty: as the children come
    int unfilteredCount() const; // of the root's children
    const SortDescriptors &order() const { return m_order; }
    void setFilter(Filter filter); // filters what is open again, without sorting

    // Takes childrenOf() the container anew, and of what is open below it. Call removeSubNodes() first to
    // have them read from the catalogues.
    void reload(const QModelIndex &container = {});
    // The root has got children behind those it had. They are shown at the end, until `resort`.
    void appendNewChildren(bool resort);
    void close(const QModelIndex &container); // forgets its rows; the next question reads them afresh

    // For any item of the database, shown or not. Tokens are those of identityOf().
    void addItem(const VextalItem &item); // a copy, at its sorted place, where its parent is open
    void removeItem(const pmrToken &item); // or the own token of a hit
    void moveItem(const VextalItem &item); // to its new parent; a hit that stands for it stays
    void itemChanged(const pmrToken &item); // paints its rows again
    void placeAgain(const QSet<pmrToken> &items); // values have changed that they are sorted by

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
    bool hasChildren(const QModelIndex &parent = {}) const override; // reads nothing
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;

protected:
    virtual ItemList childrenOf(VextalItem &container) const; // subNodes()
    virtual bool canExpand(const VextalItem &) const
    {
        return true;
    } // asked only of items that can themselves
    virtual SortDescriptors orderIn(const VextalItem &) const { return m_order; }

private:
    struct Node;
    using Change = std::function<void(Node &)>;

    static const ItemRef &itemOf(const QModelIndex &index);
    Node *openedNode(const QModelIndex &container) const;
    Node *node(const QModelIndex &container) const; // opens it; null for what has no children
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
