/*
 * Applies changes to a model that is in use and tells the views what happened to their rows. Each
 * open container has a node with all its children in `sorted` and the visible ones in `shown`.
 * Sorting, filtering, reloading and placing items again go through rearrange(), which sends one
 * layout change and carries persistent indexes and open containers over to the new rows. Adding,
 * removing and closing announce rows instead, so `shown`, `opened` and the stored row numbers must
 * agree again before the matching end call.
 */
#include "controls/models/itemmodel.h"

#include "catalog/items/itemprefetch.h"
#include "catalog/items/vextalitem.h"
#include "controls/models/itemmodelnode.h"
#include "controls/models/itemrowtable.h"

void VXItemModel::setRoot(const ItemRef &root)
{
    // Indexes lead to nodes, so the old tree may only go between the two reset calls. A null root
    // gets a node too.
    beginResetModel();
    m_root = std::make_unique<Node>();
    m_root->item = root;
    read(*m_root);
    endResetModel();
}

// Stores the new rows of the items in the table that are still shown.
static void findRows(const ItemList &shown, ItemRowTable &rows)
{
    // The table starts with -1 for each item to be found. Counting them lets the loop stop early,
    // and if several rows match, the first one wins.
    qsizetype missing = rows.size();
    for (int row = 0; missing > 0 && row < shown.size(); ++row) {
        if (rows.contains(shown[row].get()) && rows.rowOf(shown[row].get()) < 0) {
            rows.insert(shown[row].get(), row);
            --missing;
        }
    }
}

// Returns the open containers that are no longer shown.
std::vector<std::unique_ptr<VXItemModel::Node>> VXItemModel::Node::followOpened(const ItemRowTable &newRows)
{
    std::vector<std::unique_ptr<Node>> gone;
    // The map is taken apart and built again because its keys are item addresses, which can differ
    // after a reload.
    for (auto &[child, node] : std::exchange(opened, {})) {
        node->row = newRows.rowOf(child);
        if (node->row < 0) {
            gone.push_back(std::move(node));
            continue;
        }
        // Replacing node->item may free the object that `child` points to, so the lookup has to
        // come first.
        const ItemRef &now = node->item = shown.items()[node->row];
        opened[now.get()] = std::move(node);
    }
    return gone;
}

// Calls `change` to give new rows to `top` and to each container that stays open in it. Indexes and open
// containers stay with their items.
void VXItemModel::rearrange(Node &top, LayoutChangeHint hint, const Change &change, bool keepsItems)
{
    // Views may create persistent indexes in reply to this signal, so persistentIndexList() is
    // read only afterwards.
    Q_EMIT layoutAboutToBeChanged({}, hint);
    std::vector<Node *> affected;
    top.collect(affected);
    // Example: a persistent index is on C in A, B, C. Its table entry starts as -1. After sorting
    // to C, A, B, findRows() stores 0, and the index moves from row 2 to row 0.
    QHash<const void *, ItemRowTable> newRows; // rows by container
    for (const Node *container : affected) {
        ItemRowTable &rows = *newRows.emplace(container, keepsItems);
        for (const auto &[child, node] : container->opened)
            rows.insert(child, -1);
    }
    QModelIndexList from;
    // Holds references because a reload may drop the old objects, which are still needed to look
    // up their new rows.
    ItemList items;
    for (const QModelIndex &index : persistentIndexList()) {
        if (const auto rows = newRows.find(containerOf(index)); rows != newRows.end()) {
            from.append(index);
            items.append(itemOf(index));
            rows->insert(items.last().get(), -1);
        }
    }

    std::vector<std::unique_ptr<Node>> gone; // kept until no index points to them
    // Parents come before their children, so containers that are no longer shown aren't changed.
    // Their tables keep -1, which makes the indexes of their rows invalid.
    for (QList<Node *> waiting = {&top}; !waiting.isEmpty();) {
        Node &container = *waiting.takeLast();
        change(container);
        findRows(container.shown.items(), newRows[&container]);
        std::ranges::move(container.followOpened(newRows[&container]), std::back_inserter(gone));
        for (const auto &[child, node] : container.opened)
            waiting.append(node.get());
    }

    QModelIndexList to;
    for (qsizetype i = 0; i < from.size(); ++i) {
        const Node *container = containerOf(from[i]);
        const int row = newRows[container].rowOf(items[i].get());
        to.append(row < 0 ? QModelIndex() : indexIn(*container, row, from[i].column()));
    }
    changePersistentIndexList(from, to);
    Q_EMIT layoutChanged({}, hint);
}

void VXItemModel::setOrder(const SortDescriptors &order)
{
    m_order = order;
    if (!root())
        return;
    // Sorts the hidden children too, because setFilter() relies on the order of `sorted`.
    rearrange(*m_root, VerticalSortHint, [this](Node &node) {
        ItemList items = node.sorted.items();
        sortItems(items, orderIn(*node.item));
        show(node, std::move(items));
    });
}

void VXItemModel::setFilter(Filter filter)
{
    m_filter = std::move(filter);
    // Starts from all children, so that items removed by the former filter can come back.
    if (root())
        rearrange(*m_root, NoLayoutChangeHint, [this](Node &node) { show(node, node.sorted.items()); });
}

void VXItemModel::reload(const QModelIndex &container)
{
    // Reading can replace the item objects, so `false` makes rearrange() match rows by token
    // instead of address.
    if (Node *top = openedNode(container))
        rearrange(
            *top, NoLayoutChangeHint, [this](Node &node) { read(node); }, false);
    else // the item may have received or lost children
        Q_EMIT dataChanged(container, container);
}

// Returns nothing if each item still fits between its neighbors, so that items with equal values don't move.
// Otherwise it returns all of them, since they may be each other's neighbors.
QSet<const VextalItem *> VXItemModel::Node::misplacedAmong(
    const QSet<pmrToken> &changed, const SortDescriptors &order) const
{
    const ItemList &items = sorted.items();
    const auto followsGreater = [&](int place) {
        return place > 0 && place < items.size() && compareItems(*items[place - 1], *items[place], order) > 0;
    };
    // Example: the values are now 1, 9, 10, 4, and 9 and 10 have changed. 9 fits between its
    // neighbors, but 10 is greater than 4. Moving only 10 would leave 9 before 4, so both are
    // returned.
    QSet<const VextalItem *> found;
    bool isOutOfOrder = false;
    for (const pmrToken &token : changed) {
        if (const int place = sorted.indexOf(token); place >= 0) {
            found.insert(items[place].get());
            isOutOfOrder = isOutOfOrder || followsGreater(place) || followsGreater(place + 1);
        }
    }
    return isOutOfOrder ? found : QSet<const VextalItem *>();
}

bool VXItemModel::isMisplaced(const pmrToken &item) const
{
    return std::ranges::any_of(nodes(),
        [&](const Node *node) { return !node->misplacedAmong({item}, orderIn(*node->item)).isEmpty(); });
}

ItemList VXItemModel::allItems() const
{
    ItemList items;
    for (const Node *node : nodes())
        items += node->sorted.items();
    return items;
}

void VXItemModel::arrangeAs(const ItemList &before)
{
    QHash<pmrToken, qsizetype> places;
    for (qsizetype place = 0; place < before.size(); ++place) {
        if (before[place])
            places.insert(identityOf(*before[place]), place);
    }
    rearrange(*m_root, NoLayoutChangeHint, [&](Node &node) {
        std::vector<std::pair<qsizetype, ItemRef>> arranged;
        // Example: `before` is A, B, C and the container now has C, X, A, B. X is new and takes
        // the place of C, so the places are 2, 2, 0, 1 and the result is A, B, C, X. New items at
        // the very start get -1 and stay there.
        qsizetype place = -1;
        for (const ItemRef &item : node.sorted.items()) {
            place = places.value(identityOf(*item), place);
            arranged.emplace_back(place, item);
        }
        std::ranges::stable_sort(arranged, {}, &std::pair<qsizetype, ItemRef>::first);
        ItemList items;
        for (const auto &[_, item] : arranged)
            items.append(item);
        show(node, std::move(items));
    });
}

void VXItemModel::placeAgain(const QSet<pmrToken> &items)
{
    // Collected before rearrange(), so that no layout change is sent if everything still fits.
    QHash<const Node *, QSet<const VextalItem *>> misplaced;
    for (const Node *node : nodes()) {
        if (auto changed = node->misplacedAmong(items, orderIn(*node->item)); !changed.isEmpty())
            misplaced.insert(node, std::move(changed));
    }
    if (misplaced.isEmpty())
        return;
    rearrange(*m_root, NoLayoutChangeHint, [&](Node &node) {
        // rearrange() visits every open container, but one without misplaced items keeps its lists
        // as they are.
        const QSet<const VextalItem *> here = misplaced.value(&node);
        if (here.isEmpty())
            return;
        ItemList others, changed;
        others.reserve(node.sorted.count());
        for (int place = 0; place < node.sorted.count(); ++place) {
            prefetchAhead(node.sorted.items(), place);
            const ItemRef &item = node.sorted.items()[place];
            (here.contains(item.get()) ? changed : others).append(item);
        }
        mergeItems(others, changed, orderIn(*node.item));
        show(node, std::move(others));
    });
}

void VXItemModel::appendNewChildren(bool resort, ItemList sorted)
{
    if (!root())
        return;
    // The known children must come first in this list: with 5 known and 8 now, the last 3 are
    // taken as new. With fewer than before that can't be true, so everything is read again.
    const ItemList children = childrenOf(*root());
    const int known = m_root->sorted.count();
    if (children.size() < known)
        return reload();
    // Must happen before the rows appear, because hasChildren() doesn't look at the items while
    // hasFolders is false.
    m_root->noteFolders(children);
    if (resort) {
        return rearrange(*m_root, VerticalSortHint, [&](Node &node) {
            // Containers below the root keep their children; followOpened() only gives them their
            // new row.
            if (&node != m_root.get())
                return;
            if (sorted.isEmpty()) {
                sorted = children;
                sortItems(sorted, orderIn(*node.item));
            }
            show(node, std::move(sorted));
        });
    }
    // Only the new items are filtered. If 5 rows are shown and 2 of 3 new items pass, rows 5 to 6
    // are inserted, while `sorted` gets all 3.
    const ItemList more = children.mid(known);
    const ItemList shown = m_filter ? m_filter(more) : more;
    m_root->sorted.append(more);
    if (!shown.isEmpty()) {
        beginInsertRows({}, m_root->shown.count(), m_root->shown.count() + int(shown.size()) - 1);
        m_root->shown.append(shown);
        endInsertRows();
    }
}

void VXItemModel::close(const QModelIndex &container)
{
    // The root has no valid index, so it can't be closed.
    Node *node = container.isValid() ? openedNode(container) : nullptr;
    if (!node)
        return;
    if (node->shown.count() > 0) {
        beginRemoveRows(container, 0, node->shown.count() - 1);
        // Persistent indexes can still lead to the nodes below, so these must live until
        // endRemoveRows() is done.
        const auto below = std::exchange(node->opened, {});
        node->shown.assign({});
        endRemoveRows();
    }
    // Destroys the node together with its lists, so `node` must not be used after this.
    node->parent->opened.erase(node->item.get());
}

void VXItemModel::insertInto(Node &node, const VextalItem &item)
{
    // Also finds items that the filter hides, so no item is added twice.
    if (node.sorted.indexOf(identityOf(item)) >= 0)
        return;
    const ItemRef copy = item.copyWithParent(node.item);
    ++m_itemsMade;
    node.noteFolders({copy});
    // appendNewChildren() compares the number of children with `sorted`, so a list that is already
    // loaded must get the copy too.
    if (node.item->subNodesLoaded())
        node.item->setSubNodes(node.item->subNodes() << copy);
    const SortDescriptors order = orderIn(*node.item);
    node.sorted.insert(int(sortedPlace(node.sorted.items(), item, order)), copy);
    // A hidden item stays in `sorted`, where a later setFilter() finds it.
    if (m_filter && m_filter({copy}).isEmpty())
        return;
    // Hidden items make the two places differ: if 1, 3, 5, 7 are sorted and 3 is hidden, 6 goes to
    // place 3 in `sorted` but to row 2.
    const auto row = int(sortedPlace(node.shown.items(), item, order));
    beginInsertRows(indexOfNode(node), row, row);
    node.shown.insert(row, copy);
    // Views may ask for indexes during endInsertRows(), so the open containers from this row on
    // need their new rows before it.
    node.shiftOpened(row, 1);
    endInsertRows();
}

void VXItemModel::addItem(const VextalItem &item)
{
    const pmrToken parent = item.parentToken();
    if (parent.isNull())
        return;
    for (Node *node : nodes()) {
        if (sameToken(identityOf(*node->item), parent))
            insertInto(*node, item);
    }
    // A closed container must not keep a list without the new item, or it would be missing when
    // the container is opened.
    for (const QModelIndex &row : indexesOf(parent)) {
        if (!openedNode(row))
            itemOf(row)->removeSubNodes(); // in case other code has read them
    }
    itemChanged(parent);
}

void VXItemModel::removeFrom(Node &node, const pmrToken &identity)
{
    // Callers must make sure that the identity is in `sorted`; only its absence from `shown` is
    // handled.
    const int place = node.sorted.indexOf(identity);
    // Keeps the object alive after both lists have dropped it, since its address is the key in
    // `opened`.
    const ItemRef item = node.sorted.items()[place];
    node.item->removeChild(*item);
    node.sorted.removeAt(place);
    const int row = node.shown.indexOf(identity);
    if (row < 0)
        return;
    beginRemoveRows(indexOfNode(node), row, row);
    // As in close(), the nodes below the row must outlive endRemoveRows().
    const auto below = node.opened.extract(item.get());
    node.shown.removeAt(row);
    node.shiftOpened(row, -1);
    endRemoveRows();
}

void VXItemModel::removeWhere(
    const pmrToken &identity, const std::function<bool(const Node &, const VextalItem &)> &test)
{
    const std::vector<Node *> all = nodes();
    // From the bottom up, because removing a row also removes the containers below it.
    for (auto node = all.rbegin(); node != all.rend(); ++node) {
        const int place = (*node)->sorted.indexOf(identity);
        if (place >= 0 && test(**node, *(*node)->sorted.items()[place]))
            removeFrom(**node, identity);
    }
}

void VXItemModel::removeItem(const pmrToken &item)
{
    // Search results have the identity of their real item, so they disappear together with it.
    if (item.theClass != ItemClass::FoundItem)
        return removeWhere(item, [](const Node &, const VextalItem &) { return true; });
    // Removes a search result from the list, but not the item that it stands for.
    const ItemList &hits = m_root->sorted.items();
    // `sorted` is searched by identity, but this is the result's own token, so each row is
    // compared.
    const auto hit =
        std::ranges::find_if(hits, [&](const ItemRef &row) { return sameToken(row->token(), item); });
    if (hit != hits.end())
        removeFrom(*m_root, identityOf(**hit));
}

void VXItemModel::moveItem(const VextalItem &item)
{
    const pmrToken parent = item.parentToken();
    // `item` already names its new parent. If a file moves from folder A to B, its row in A goes,
    // while rows in albums, search results and any row already in B stay.
    removeWhere(identityOf(item), [&](const Node &node, const VextalItem &row) {
        return !row.isFoundItem() && !node.item->isAlbum() && !sameToken(identityOf(*node.item), parent);
    });
    addItem(item);
    itemChanged(identityOf(item));
}

void VXItemModel::itemChanged(const pmrToken &item)
{
    for (const QModelIndex &index : indexesOf(item))
        Q_EMIT dataChanged(index, index.siblingAtColumn(columnCount() - 1));
}
