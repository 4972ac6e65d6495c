/*
 * Builds the list view from an outline, its model and its header, and links them to the commands
 * and to catalog updates. When the header reports a possible change, applySort() calls sortAgain()
 * in the base class, which asks back through sortDescriptors() and so reaches the header again.
 * While a catalog is updated, the open folders are kept in m_openFolders; the base class calls
 * reopenFolders() when it restores the rows, and the entry is dropped when the update ends.
 */
#include "browser/views/listviewcontroller.h"

#include "browser/navigation/browserprefs.h"
#include "browser/views/listcolumns.h"
#include "browser/views/listheader.h"
#include "browser/views/listmodel.h"
#include "browser/views/views.texts.h"
#include "controls/commands/commands.h"
#include "controls/lists/outlineview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "inspector/commands/copynotes.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/vextaldelegate.h"
#include "search/duplicates/duplicateitems.h"

QWidget *VXOutlineViewController::makeView()
{
    m_model = new ListModel;
    m_outline = new KVOutlineView(m_model);
    // The outline needs the model in its constructor, so the model gets its owner only afterwards.
    m_model->setParent(m_outline);
    m_outline->setAlternatingRowColors(true);
    m_outline->setAccessibleName(Text::ListOfItems());
    // Needs the outline with its model in place, since it goes through the header's columns at
    // once.
    m_header = new ListHeader(*m_outline, *m_model);
    connect(m_header, &ListHeader::sortMayHaveChanged, this, [this] { applySort(); });
    connectOutline();
    // Repainting is enough, because the model reads this preference each time it is asked for a
    // background.
    Prefs::colorLabelOnName.observe(this, [this] { m_outline->viewport()->update(); });
    followUpdates();
    return m_outline;
}

void VXOutlineViewController::connectOutline()
{
    connectRows(*m_outline);
    // The previous function is captured before it is replaced and runs first, so its entries stand
    // above the ones added here.
    m_outline->prepareContextMenu = [this, prepareForItems = m_outline->prepareContextMenu](
                                        QMenu *menu, const ItemList &items) {
        prepareForItems(menu, items);
        if (hasTwins()) {
            menu->addSeparator();
            menu->addAction(Text::SelectAllDuplicates(), this, &VXOutlineViewController::selectAllDuplicates);
        }
        m_header->addSubmenus(*menu);
    };
    Commands::offer(
        m_outline, "selectAllDuplicates", [this] { selectAllDuplicates(); }, [this] { return hasTwins(); });
    connect(m_outline, &QTreeView::expanded, this, [this] { itemCountDidChange(); });
    connect(m_outline, &QTreeView::collapsed, this, [this](const QModelIndex &folder) {
        m_model->close(folder);
        itemCountDidChange();
    });
}

void VXOutlineViewController::dropItems()
{
    disconnectRows(*m_outline);
    // sortDescriptors() and readItems() use the header unchecked, so they mustn't be called again
    // until makeView() has made a new one.
    delete std::exchange(m_header, nullptr);
    ModelViewController::dropItems();
}

VXItemModel &VXOutlineViewController::model() const
{
    return *m_model;
}

SortDescriptors VXOutlineViewController::sortDescriptors() const
{
    return m_header->sortDescriptors();
}

void VXOutlineViewController::readItems()
{
    // The class is named because the dropItems() of this class would delete the header, which the
    // next line uses.
    ModelViewController::dropItems(); // otherwise the header would sort the old rows
    // Before the rows are read, since reading asks for the sort order, and that leaves out columns
    // hidden for this root.
    m_header->setRoot(rootItem());
    ModelViewController::readItems();
}

bool VXOutlineViewController::writeEditedValue(const ItemRef &item, int column, const QString &text)
{
    // isEditable() admits other columns only if they have an editedString, so there is a value to
    // write here.
    return column == ListModel::nameColumn
        ? RowViewController::writeEditedValue(item, column, text)
        : setStringAndTell(*item, text, listColumns()[column].editedString);
}

void VXOutlineViewController::deleteSelectedItems()
{
    VXVextalDelegate::sharedDelegate().deleteItems(getSelection(), false);
}

void VXOutlineViewController::applySort()
{
    // The header also signals when a column is merely shown or hidden. If no row can have moved,
    // the list stays where people have scrolled it.
    if (sortAgain())
        scrollItemAtIndexToVisible(indexOfFirstSelectedItem());
}

void VXOutlineViewController::followUpdates()
{
    const auto observe = [this](const Notification<pmrToken> &name, auto react) {
        Notifications::center().observe(
            name, this, [react](const pmrToken &catalog) { react(catalog.catID); });
    };
    const auto remember = [this](quint32 catalog) {
        // A second notification for the same catalog replaces the earlier entry.
        m_openFolders.insert(catalog, RememberedItems(m_outline->openFolders()));
    };
    const auto forget = [this](quint32 catalog) { m_openFolders.remove(catalog); };
    observe(Notify::CatalogWillUpdate, remember);
    observe(Notify::CatalogUpdatedElsewhere, remember);
    observe(Notify::CatalogUpdated, forget); // the window was told first, and shows the new items
    // Without this, the folders would be opened again the next time any root is read.
    observe(Notify::CatalogUpdateFailed, forget);
}

// Other folders may have the IDs of those that were open.
void VXOutlineViewController::reopenFolders()
{
    if (m_openFolders.isEmpty())
        return;
    ItemList folders;
    // Several catalogs may be updating at once, and the folders of all of them are opened
    // together.
    for (const RememberedItems &remembered : std::as_const(m_openFolders))
        folders += remembered.find();
    folders.removeAll(nullptr);
    m_outline->setOpenFolders(folders);
}

QWidget *VXOutlineViewController::actualView() const
{
    return m_outline;
}

bool VXOutlineViewController::hasTwins() const
{
    // The model doesn't exist before makeView().
    const ItemRef root = m_model ? m_model->root() : nullptr;
    return root && root->itemClass() == ItemClass::DuplicatesRoot && m_model->rowCount() > 0
        && !DuplicateItems::singleton().list()->isUniqueOnly();
}

void VXOutlineViewController::selectAllDuplicates()
{
    // Copies inside closed groups have no rows, so everything is opened before the rows are
    // counted.
    m_outline->expandAll();
    RowSelection twins(m_outline->numberOfRows());
    // One object serves the whole loop, since the choice of what to keep is made per group and not
    // per row.
    CopiesToKeep copiesToKeep;
    for (int row = 0; row < twins.rowCount(); ++row) {
        const auto *item = dynamic_cast<const VextalItemDuplicate *>(m_outline->itemAtRow(row).get());
        if (item && !copiesToKeep.contains(*item))
            twins.set(row, true);
    }
    m_outline->setSelectedRows(std::move(twins));
}
