/*
 * Supplies the rows of the source list: decides which items get one, what each row shows and where
 * a given item is found. What is listed, what is read and what can be expanded all depend on the
 * same two settings, so a change to one of these rules usually needs the others. The searches
 * start at a top-level heading and go down through the item's parents, reading containers on the
 * way. While the progress timer exists, the model counts as loading and a catalog folder has a
 * single placeholder row instead of its contents.
 */
#include "browser/sourcelist/sourcemodel.h"

#include "catalog/database/database.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/cataloglookups.h"
#include "controls/lists/sourcecell.h"
#include "core/base/format.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"
#include "core/text/stringutils.h"

#include <QColor>

static constexpr QColor colorOfAlbumCounts(126, 187, 89);

namespace {

int catalogCount()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    return database ? database->numCatalogs() : 0;
}

bool isLibrary(const VextalItem &item)
{
    // The library is the catalog folder with the ID 0, the same ID that catalogCountChanged()
    // uses.
    return item.isCatalogFolder() && item.itemID() == 0;
}

bool isInsideOfCatalog(const VextalItem &container)
{
    return container.isCatalog() || container.isCatalogItem();
}

class VXProgressDummyItem : public VextalItem {
public:
    VXProgressDummyItem()
        : VextalItem({})
    {
    }

    // The count is read anew on each call, so redrawing the row is enough to update it.
    QString name() const override { return formatText("Loading...   (%li)", {catalogCount()}); }
    QString description() const override { return "VXProgressDummyItem"; }
    bool canDelete() const override { return false; }
};

}

SourceModel::SourceModel()
{
    setOrder({{"name"}});
}

bool SourceModel::isListed(const VextalItem &item) const
{
    if (isLoading())
        return false;
    if (isInFileTree(item))
        return m_showsFileTrees;
    return item.isCatalogItem() ? m_showsFoldersInCatalogs && item.isFolder()
                                : item.isCatalogFolder() || item.isCatalog();
}

bool SourceModel::isInFileTree(const VextalItem &item)
{
    return FileTree::of(item.itemClass());
}

void SourceModel::setShowsFileTrees(bool shows)
{
    // exchange() stores the new value and returns the old one, so the tree is read again only
    // after a real change. Without a root the value is just kept for later.
    if (std::exchange(m_showsFileTrees, shows) != shows && root())
        reload();
}

void SourceModel::setShowsFoldersInCatalogs(bool shows)
{
    if (std::exchange(m_showsFoldersInCatalogs, shows) != shows && root())
        reload();
}

void SourceModel::setLoading(bool loading)
{
    constexpr double secondsBetweenCounts = 0.2;
    const auto showCount = [this] {
        catalogCountChanged();
        // The placeholder is made without a token, so an empty one stands for its row here.
        itemChanged(pmrToken());
    };
    // The timer is also the flag that isLoading() tests. Resetting it to null ends both the
    // counting and the loading state.
    m_progressTimer.reset(
        loading ? RunLoop::every(secondsBetweenCounts, this, showCount, RunLoop::During::Always) : nullptr);
}

void SourceModel::catalogCountChanged()
{
    itemChanged(dbGetCatFolderToken(0));
}

ItemList SourceModel::childrenOf(VextalItem &container) const
{
    // This must come before anything is read from the container, because the catalogs aren't
    // complete yet.
    if (isLoading() && container.isCatalogFolder())
        return {std::make_shared<VXProgressDummyItem>()};
    if (isInsideOfCatalog(container) && !m_showsFoldersInCatalogs)
        return {};
    // The heading of such a tree may have its row already, but nothing is read below it until
    // loading ends.
    if (isLoading() && isInFileTree(container))
        return {};
    container.removeSubNodes(); // these are read again only if they may have changed
    ItemList children = container.subNodesFoldersOnly();
    // The headings are created here and appended after the items read from the root. The library
    // thus keeps row 0, where libraryIndex() expects it.
    if (container.itemClass() == ItemClass::SourceListRoot && m_showsFileTrees) {
        for (const quint32 heading : {ItemClass::SmartFoldersRoot, ItemClass::AlbumsRoot}) {
            if (FileTree::of(heading))
                children << VextalItem::itemCreateMetaItem(heading, 0, container.shared_from_this());
        }
    }
    return children;
}

bool SourceModel::canExpand(const VextalItem &item) const
{
    // A catalog gets an arrow only if folders are shown and it contains some. Elsewhere, albums
    // and smart folders are the items that can't be expanded.
    return isInsideOfCatalog(item) ? m_showsFoldersInCatalogs && item.containsFolders()
                                   : !item.isAlbum() && !item.isSmartFolder();
}

SortDescriptors SourceModel::orderIn(const VextalItem &container) const
{
    // The top level stays unsorted, or a sort by name could move the library away from row 0.
    return container.itemClass() == ItemClass::SourceListRoot ? SortDescriptors() : order();
}

QModelIndex SourceModel::headingOf(const VextalItem &item) const
{
    // An item of a file tree belongs below the top-level row that has the tree's root class,
    // everything else below the library. If the tree has no heading now, for example because file
    // trees are hidden, the result is invalid.
    const FileTree *tree = FileTree::of(item.itemClass());
    for (int row = 0; tree && row < rowCount(); ++row) {
        if (itemAt(index(row, 0))->itemClass() == tree->kind().rootClass)
            return index(row, 0);
    }
    return tree ? QModelIndex() : libraryIndex();
}

QModelIndex SourceModel::childIndex(const QModelIndex &container, const pmrToken &child) const
{
    // Asking for the number of rows lets the container be read first, so that indexOf() can find
    // the child.
    return rowCount(container) > 0 ? indexOf(child) : QModelIndex();
}

QModelIndex SourceModel::findNearest(const VextalItem &item) const
{
    const ItemRef real = VextalItem::itemWithPMRToken(item.realToken());
    const QModelIndex heading = headingOf(*real);
    if (heading.isValid() && itemAt(heading)->sameItem(*real))
        return heading;
    QModelIndex nearest;
    // Goes from the outermost parent down to the item and looks below the row found last. For a
    // folder in catalog C while folders in catalogs are hidden, C is found but the folder isn't,
    // so C is the result.
    for (const ItemRef &step : real->parents() + ItemList{real}) {
        const QModelIndex next = childIndex(nearest.isValid() ? nearest : heading, step->token());
        if (!next.isValid() || step->token().isNull())
            break;
        nearest = next;
    }
    return nearest;
}

QModelIndex SourceModel::find(const VextalItem &item) const
{
    const QModelIndex nearest = findNearest(item);
    // findNearest() may have stopped at a parent, which doesn't count as a match here.
    return nearest.isValid() && itemAt(nearest)->sameItem(item) ? nearest : QModelIndex();
}

QModelIndex SourceModel::findByName(const QString &name, const QModelIndex &container) const
{
    // All children are compared before the search goes into any of them, so a match at this level
    // wins over a deeper one.
    const ItemList children = shownItems(container);
    for (int row = 0; row < children.size(); ++row) {
        if (isEqualToString(children[row]->name(), name, true))
            return index(row, 0, container);
    }
    // The binary search below needs these rows in ascending order.
    const std::vector<int> opened = openedRows(container);
    const auto isGroup = [](const VextalItem &item) {
        const FileTree *tree = FileTree::of(item.itemClass());
        return item.isCatalogFolder() || (tree && item.itemClass() != tree->kind().fileClass);
    };
    for (int row = 0; row < children.size(); ++row) {
        // Groups are searched even if they are closed. Other items, such as catalogs, are searched
        // only if they were opened already, which keeps the search from loading them.
        if (!isGroup(*children[row]) && !std::ranges::binary_search(opened, row))
            continue;
        if (const QModelIndex found = findByName(name, index(row, 0, container)); found.isValid())
            return found;
    }
    return {};
}

QVariant SourceModel::data(const QModelIndex &index, int role) const
{
    const ItemRef item = itemAt(index);
    if (!item)
        return {};
    FileTree *tree = FileTree::of(item->itemClass());
    switch (role) {
    case Qt::DisplayRole:
        // A catalog "Disk" whose file is named "Disk old" appears as "Disk (Disk old)". For other
        // items the file name is null and the next return applies.
        if (const QString file = item->isCatalog() ? fileNameOfVersion(item->itemID()) : QString();
            !file.isNull() && file != item->name())
            return shownName(item->name()) + " (" + shownName(file) + ')';
        return tree ? shownName(item->name()) + tree->mark(item->token()) : VXItemModel::data(index, role);
    case Qt::EditRole:
        // Leaves out the mark that DisplayRole adds, or it would become part of the edited name.
        return tree ? shownName(item->name()) : VXItemModel::data(index, role);
    case KVSourceTableCellView::IsGroupRole:
        return !index.parent().isValid();
    case KVSourceTableCellView::BadgeRole: {
        const std::optional<int> count = tree ? tree->badge(item->token()) : std::nullopt;
        // The test is whether there is a count, not whether it is above zero, so a count of 0 is
        // passed on as well.
        return isLibrary(*item) ? catalogCount() : count ? *count : QVariant();
    }
    case KVSourceTableCellView::BadgeColorRole:
        return tree ? colorOfAlbumCounts : QVariant();
    case Qt::BackgroundRole: {
        const QColor color = item->currentLabelIndex() ? item->labelColor() : QColor();
        return color.isValid() ? color : QVariant();
    }
    default:
        return VXItemModel::data(index, role);
    }
}

// No header is shown, but screen readers use this as the title of the name field.
QVariant SourceModel::headerData(int, Qt::Orientation, int role) const
{
    return role == Qt::DisplayRole ? Text::Name() : QVariant();
}

bool SourceModel::isEditable(const VextalItem &item, int) const
{
    return m_canEdit && !item.isCatalogItem() && item.isEditable();
}
