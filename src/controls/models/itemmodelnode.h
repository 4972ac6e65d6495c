#pragma once

#include "controls/models/indexeditems.h"
#include "controls/models/itemmodel.h"

#include <unordered_map>

class ItemRowTable;

// A container whose children have been read. The indexes of its rows point to it, so a row that is not open
// costs only its reference in the two lists.
struct VXItemModel::Node {
    ItemRef item;
    Node *parent = nullptr;
    int row = 0; // among the parent's shown items
    IndexedItems sorted; // all children
    IndexedItems shown; // those that pass the filter
    bool hasFolders = false; // without any, Qt's questions about each row need no look into its item
    std::unordered_map<const VextalItem *, std::unique_ptr<Node>> opened; // of the shown ones

    ~Node();
    void shiftOpened(int firstRow, int distance);
    QSet<const VextalItem *> misplacedAmong(
        const QSet<pmrToken> &changed, const SortDescriptors &order) const;
    void noteFolders(const ItemList &children);
    std::vector<std::unique_ptr<Node>> followOpened(const ItemRowTable &newRows);
    void collect(std::vector<Node *> &nodes); // itself and all below it, each before its children
};
