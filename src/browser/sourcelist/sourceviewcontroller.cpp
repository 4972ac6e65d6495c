// The source list's outline and what people can do in it.
#include "browser/sourcelist/sourceviewcontroller.h"
#include "cataloging/windows/windows.texts.h"

#include "browser/navigation/browserprefs.h"
#include "browser/sourcelist/sourcemodel.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/lists/outlineview.h"
#include "controls/lists/sourcecell.h"
#include "controls/look/textsize.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/vextaldelegate.h"

#include <QApplication>
#include <QHeaderView>

VXSourceViewController::VXSourceViewController()
    : m_model(std::make_unique<SourceModel>())
{
}

VXSourceViewController::~VXSourceViewController()
{
    delete m_view; // delete the view before its model
}

void VXSourceViewController::loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window)
{
    ItemViewController::loadVXViewIntoView(container, window);
    // Must come before setRoot(), so that the first rows are the headings and the placeholder
    // rather than an unfinished library.
    m_model->setLoading(true);
    m_model->setRoot(window->rootSourceItem());
    restoreLibraryState();
    // Observes before the delayed reload, so that a database that finishes loading in between
    // isn't missed.
    observeDatabase();
    // Later, when the window is complete and can handle a selection.
    RunLoop::after(0, m_view, [this] { reloadData(); });
}

QWidget *VXSourceViewController::makeView()
{
    m_view = new KVOutlineView(m_model.get());
    m_view->setAccessibleName(Text::Library());
    m_view->setHeaderHidden(true);
    m_view->header()->setStretchLastSection(true);
    m_view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_view->setItemDelegate(new KVSourceTableCellView(m_view));
    m_view->adjustSelection = [this](RowSelection &proposed) { adjustSelection(proposed); };
    connect(m_view, &KVOutlineView::selectedItemsChanged, this, [this] { selectionDidChange(); });
    // Both signals can share one handler, because it asks the view whether the row is open now.
    connect(
        m_view, &QTreeView::expanded, this, [this](const QModelIndex &row) { rememberLibraryState(row); });
    connect(
        m_view, &QTreeView::collapsed, this, [this](const QModelIndex &row) { rememberLibraryState(row); });
    connectCommands();
    connectDragAndDrop();
    applyFontSize();
    Prefs::viewTextSize.observe(m_view, [this] { applyFontSize(); });
    return m_view;
}

void VXSourceViewController::connectCommands()
{
    ItemKeyCommands &keys = m_view->keys;
    keys.tabKeyPressed = [this](bool shift) { tabKeyPressed(shift); };
    keys.openItems = [this] { openItems(); };
    keys.toggleQuickLook = [this] { hub().toggleQuickLook(getSelection(), true, m_view); };
    keys.showTavQuickLook = [this] {
        // The preview shows one item, so several selected items or none leave it alone.
        if (const ItemList selection = getSelection(); selection.size() == 1)
            windowController()->showTavQuickLookForContentView(selection.first());
    };
    // Both commands do the same here, since the list holds no files that could be deleted along
    // with an item.
    keys.deleteSelectedItems = keys.deleteSelectedItemsANDOriginalFiles = [this] { deleteSelectedItems(); };
    m_view->rightArrowKeyPressed = [this] {
        const ItemList selection = getSelection();
        // These items have nothing to open in this list, so the right arrow key acts like Tab. A
        // catalog counts only while its folders are hidden; otherwise the key may be needed to
        // open it.
        if (selection.size() == 1
            && (selection.first()->isAlbum() || (selection.first()->isCatalog() && !showFoldersInCatalogs())))
            tabKeyPressed(false);
    };
    connect(m_view, &KVOutlineView::edited, this, [this](const ItemRef &item, int, const QString &name) {
        // The first name isn't a step of its own: Undo removes the new item.
        const bool isFirstName = m_unnamed && m_unnamed->token() == item->token();
        // The scope lives until the handler returns and so covers renameAndTell(). For later
        // renames the pointer is null, and they become steps as usual.
        const auto noStep = isFirstName ? std::make_unique<UndoScope>(UndoScope::Of::Script) : nullptr;
        if (!renameAndTell(*item, name))
            QApplication::beep();
    });
    m_view->prepareContextMenu = [this](QMenu *menu, const ItemList &items) {
        // While loading, there is only a placeholder below the library, which no command could
        // use.
        if (m_hasContextMenus && !m_model->isLoading())
            hub().prepareContextMenu(menu, items, windowController());
    };
}

void VXSourceViewController::connectDragAndDrop()
{
    m_view->dragData = [this](
                           const ItemList &items) { return m_canEdit ? hub().writeItems(items) : nullptr; };
    m_view->dragActions = VXVextalDelegate::dragActions;
    m_view->validateDrop = [this](const QMimeData &data, const ItemRef &target) {
        // Without permission to edit, or while the catalogs are still being loaded, every target
        // refuses the drop.
        return m_canEdit && !m_model->isLoading() ? hub().validateDrop(data, target) : Qt::IgnoreAction;
    };
    m_view->acceptDrop = [this](const QMimeData &data, const ItemRef &target) {
        return m_canEdit && hub().acceptDrop(data, target);
    };
}

void VXSourceViewController::dropItems()
{
    // An open name editor has to end before its row disappears with the root.
    m_view->endEditing(false);
    // Also stops the timer that counts catalogs, which would otherwise go on without any rows.
    m_model->setLoading(false);
    m_model->setRoot(nullptr);
    // What was remembered for updates belongs to the rows that are gone.
    m_beforeUpdates.clear();
}

QWidget *VXSourceViewController::actualView() const
{
    return m_view;
}

void VXSourceViewController::applyFontSize()
{
    // Keeps the library readable even if people choose tiny text for the item views.
    constexpr int smallest = 13;
    // A preference of 10 gives 13, one of 16 stays 16. The limit applies before the conversion to
    // pixels.
    m_view->setFontSize(textPixels(std::max(Prefs::viewTextSize.get(), smallest)));
}

void VXSourceViewController::setShowFoldersInCatalogs(bool show)
{
    m_model->setShowsFoldersInCatalogs(show);
}

void VXSourceViewController::setShowFileTrees(bool show)
{
    m_model->setShowsFileTrees(show);
}

bool VXSourceViewController::showFoldersInCatalogs() const
{
    return m_model->showsFoldersInCatalogs();
}

void VXSourceViewController::setCanEdit(bool can)
{
    // Kept in two places: here it controls dragging, deleting and what is remembered, in the model
    // whether names can be edited.
    m_canEdit = can;
    m_model->setCanEdit(can);
}

void VXSourceViewController::setupNewSortOrder(int code)
{
    // These values sort in descending order, with the name in ascending order as the second key.
    // Code 1 puts the largest items first, and items of the same size in order of their names.
    constexpr std::pair<int, const char *> descendingKeys[] = {{1, "size"}, {3, "modificationDate"},
        {8, "label"}, {64, "CATFreeSpace"}, {65, "CATVolSize"}, {66, "CATVolModDate"},
        {67, "CATSerialNumber"}};
    const SortDescriptor byName = {"name"}; // also sorts folders, which don't have most of these values
    if (code == 0)
        m_model->setOrder({byName});
    // A code that isn't in the table matches nothing, so the present order stays.
    for (const auto &[known, key] : descendingKeys) {
        if (code == known)
            m_model->setOrder({{key, false}, byName});
    }
}

void VXSourceViewController::openItems()
{
    // value(0) returns null if nothing is selected, and then nothing is opened. With several
    // selected items, only the first one opens.
    if (const ItemRef item = getSelection().value(0))
        windowController()->sourceViewItemDoubleClicked(item);
}

void VXSourceViewController::deleteSelectedItems()
{
    deleteSelectedItemsANDOriginalFiles();
}

int VXSourceViewController::deleteSelectedItemsANDOriginalFiles()
{
    // The keys for deleting end up here too, so this test also covers them.
    return m_canEdit ? hub().deleteItems(getSelection(), false) : Result::Failed;
}
