#include "controls/models/itemmodel.h"

#include "catalog/items/vextalitem.h"
#include "controls/look/itemicons.h"
#include "controls/models/itemmodelnode.h"
#include "core/text/safetexts.h"
#include "typing/editeditems.h"

VXItemModel::Node::~Node()
{
    if (parent) // from now on, nobody updates them
        item->removeSubNodes();
}

void VXItemModel::Node::shiftOpened(int firstRow, int distance)
{
    for (const auto &[child, node] : opened) {
        if (node->row >= firstRow)
            node->row += distance;
    }
}

void VXItemModel::Node::noteFolders(const ItemList &children)
{
    hasFolders = hasFolders || std::ranges::any_of(children, &VextalItem::canExpand);
}

void VXItemModel::Node::collect(std::vector<Node *> &nodes)
{
    nodes.push_back(this);
    for (const auto &[child, node] : opened)
        node->collect(nodes);
}

VXItemModel::VXItemModel(QObject *parent)
    : ItemTreeModel(parent)
    , m_root(std::make_unique<Node>())
{
}

VXItemModel::~VXItemModel() = default;

ItemRef VXItemModel::root() const
{
    return m_root->item;
}

int VXItemModel::unfilteredCount() const
{
    return m_root->sorted.count();
}

ItemList VXItemModel::childrenOf(VextalItem &container) const
{
    return container.subNodes();
}

void VXItemModel::read(Node &node) const
{
    if (!node.item)
        return;
    ItemList children = childrenOf(*node.item);
    ++m_itemsMade;
    node.noteFolders(children);
    sortItems(children, orderIn(*node.item));
    show(node, std::move(children));
}

void VXItemModel::show(Node &node, ItemList sorted) const
{
    node.shown.assign(m_filter ? m_filter(sorted) : sorted);
    node.sorted.assign(std::move(sorted));
}

// Each cell that a screen reader has read keeps a persistent index, and Qt stores these in a hash table. Its
// hash values leave room for only 16 columns in a row. With more columns they would collide: after somebody
// has listened to a few hundred rows, each change of the list would take minutes. So the IDs of rows are far
// apart.
static constexpr quintptr distanceOfRowIds = 1'000'003;

VXItemModel::Node *VXItemModel::containerOf(const QModelIndex &index)
{
    if (!index.isValid())
        return nullptr;
    return reinterpret_cast<Node *>(index.internalId() - quintptr(index.row()) * distanceOfRowIds);
}

QModelIndex VXItemModel::indexIn(const Node &container, int row, int column) const
{
    return createIndex(row, column, quintptr(&container) + quintptr(row) * distanceOfRowIds);
}

const ItemRef &VXItemModel::itemOf(const QModelIndex &index)
{
    static const ItemRef none;
    const Node *container = containerOf(index);
    return container && index.row() < container->shown.count() ? container->shown.items()[index.row()] : none;
}

VXItemModel::Node *VXItemModel::openedNode(const QModelIndex &container) const
{
    if (!container.isValid())
        return m_root.get();
    const auto &opened = containerOf(container)->opened;
    const auto found = opened.find(itemOf(container).get());
    return found != opened.end() && container.column() == 0 ? found->second.get() : nullptr;
}

VXItemModel::Node *VXItemModel::node(const QModelIndex &container) const
{
    if (Node *opened = openedNode(container))
        return opened;
    if (!hasChildren(container))
        return nullptr;
    Node *parent = containerOf(container);
    std::unique_ptr<Node> made(new Node{itemOf(container), parent, container.row()});
    read(*made);
    return (parent->opened[itemOf(container).get()] = std::move(made)).get();
}

std::vector<VXItemModel::Node *> VXItemModel::nodes() const
{
    std::vector<Node *> all;
    if (m_root->item)
        m_root->collect(all);
    return all;
}

QModelIndex VXItemModel::indexOfNode(const Node &node) const
{
    return node.parent ? indexIn(*node.parent, node.row) : QModelIndex();
}

ItemRef VXItemModel::itemAt(const QModelIndex &index) const
{
    return itemOf(index);
}

ItemList VXItemModel::shownItems(const QModelIndex &parent) const
{
    const Node *container = node(parent);
    return container ? container->shown.items() : ItemList();
}

std::vector<int> VXItemModel::openedRows(const QModelIndex &parent) const
{
    std::vector<int> rows;
    if (const Node *container = openedNode(parent)) {
        for (const auto &[child, node] : container->opened)
            rows.push_back(node->row);
    }
    std::ranges::sort(rows);
    return rows;
}

QModelIndexList VXItemModel::indexesOf(const pmrToken &identity) const
{
    QModelIndexList indexes;
    for (Node *container : nodes()) {
        if (const int row = container->shown.indexOf(identity); row >= 0)
            indexes.append(indexIn(*container, row));
    }
    return indexes;
}

QModelIndex VXItemModel::index(int row, int column, const QModelIndex &parent) const
{
    Node *container = node(parent);
    const bool exists =
        container && row >= 0 && row < container->shown.count() && column >= 0 && column < columnCount();
    return exists ? indexIn(*container, row, column) : QModelIndex();
}

QModelIndex VXItemModel::parent(const QModelIndex &index) const
{
    return index.isValid() ? indexOfNode(*containerOf(index)) : QModelIndex();
}

int VXItemModel::rowCount(const QModelIndex &parent) const
{
    const Node *container = node(parent);
    return container ? container->shown.count() : 0;
}

bool VXItemModel::hasChildren(const QModelIndex &parent) const
{
    if (!parent.isValid())
        return m_root->shown.count() > 0;
    if (parent.column() != 0 || !itemOf(parent) || !itemOf(parent)->canExpand())
        return false;
    const Node *opened = openedNode(parent);
    return canExpand(*itemOf(parent)) || (opened && opened->shown.count() > 0);
}

Qt::ItemFlags VXItemModel::flags(const QModelIndex &index) const
{
    const ItemRef &item = itemOf(index);
    if (!item)
        return {};
    const Node &container = *containerOf(index);
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable;
    return flags.setFlag(Qt::ItemNeverHasChildren, !container.hasFolders || !item->canExpand());
}

QVariant VXItemModel::data(const QModelIndex &index, int role) const
{
    const ItemRef &item = itemOf(index);
    if (!item || index.column() != 0)
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return shownName(item->name());
    case Qt::EditRole:
        return shownName(EditedItems::waitingValue(item, &TypedChange::name)
                             .value_or(item->stringForType(StringType::PlainName)));
    case Qt::DecorationRole:
        return iconForItem(*item);
    default:
        return {};
    }
}
