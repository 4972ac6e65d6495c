#pragma once

#include "controls/models/indexeditems.h"
#include "controls/models/itemmodel.h"

#include <unordered_map>

class ItemRowTable;

// A container whose children have been read. The indexes of its rows lead to this node, so a row that isn't
// open needs no more memory than its reference in the two lists.
struct VXItemModel::Node {
    ItemRef item;
    Node *parent = nullptr;
    int row = 0; // its row among the shown items of its parent
    IndexedItems sorted; // all children
    IndexedItems shown; // children that pass the filter
    bool hasFolders = false; // if false, hasChildren() needn't look at each item
    // Open containers among the shown items.
    std::unordered_map<const VextalItem *, std::unique_ptr<Node>> opened;

    ~Node();
    void shiftOpened(int firstRow, int distance);
    QSet<const VextalItem *> misplacedAmong(
        const QSet<pmrToken> &changed, const SortDescriptors &order) const;
    void noteFolders(const ItemList &children);
    std::vector<std::unique_ptr<Node>> followOpened(const ItemRowTable &newRows);
    // Adds this node and all nodes below it, children before their parents.
    void collect(std::vector<Node *> &nodes);
};
