#include "controls/lists/outlineview.h"

#include "catalog/items/vextalitem.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/listcells.h"
#include "controls/lists/tableheader.h"
#include "controls/models/itemtreemodel.h"
#include "core/text/textformats.h"

#include <QApplication>
#include <QScrollBar>

static constexpr int levelIndentation = 16;

KVOutlineView::KVOutlineView(ItemTreeModel *model, QWidget *parent)
    : QTreeView(parent)
    , m_model(model)
{
    setHeader(new VXColorTableHeader(this));
    setItemDelegate(new QSRPlainTextCell(this));
    setFrameShape(NoFrame);
    setUniformRowHeights(true);
    setIndentation(levelIndentation);
    setVerticalScrollMode(ScrollPerPixel);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setDropIndicatorShown(false);
    setAcceptDrops(true);
    followModel(); // first, so that Qt doesn't use old rows
    setModel(model);

    for (QTimer *timer : {&m_catchUp, &m_typing})
        timer->setSingleShot(true);
    connect(&m_catchUp, &QTimer::timeout, this, [this] {
        state();
        followEditedItem();
        if (std::exchange(m_lostSelectedRows, false))
            Q_EMIT selectedItemsChanged();
    });
    connect(header(), &QHeaderView::sectionResized, this, &KVOutlineView::placeEditor);
    connect(header(), &QHeaderView::sectionMoved, this, &KVOutlineView::placeEditor);
}

KVOutlineView::~KVOutlineView()
{
    endEditing(false);
}

void KVOutlineView::followModel()
{
    connect(m_model, &QAbstractItemModel::rowsInserted, this, &KVOutlineView::rowsHaveChanged);
    connect(m_model, &QAbstractItemModel::rowsRemoved, this, &KVOutlineView::rowsHaveChanged);
    connect(m_model, &QAbstractItemModel::modelReset, this, &KVOutlineView::forgetRows);
    connect(m_model, &QAbstractItemModel::layoutChanged, this,
        [this](const QList<QPersistentModelIndex> &, QAbstractItemModel::LayoutChangeHint hint) {
            m_wasSorted |= hint == QAbstractItemModel::VerticalSortHint;
            rowsHaveChanged();
        });
    connect(this, &QTreeView::collapsed, this, &KVOutlineView::rowsHaveChanged);
    connect(this, &QTreeView::expanded, this, [this](const QModelIndex &index) {
        m_model->shownItems(index); // Qt may read them later
        rowsHaveChanged();
    });
}

void KVOutlineView::expandAll()
{
    QTreeView::expandAll(); // Qt sends no signals for these rows
    rowsHaveChanged();
}

ItemList KVOutlineView::openFolders() const
{
    ItemList folders;
    const auto add = [&](const auto &addBelow, const QModelIndex &parent) -> void {
        for (const int row : m_model->openedRows(parent)) {
            const QModelIndex folder = m_model->index(row, 0, parent);
            if (!isExpanded(folder))
                continue;
            folders << m_model->itemAt(folder);
            addBelow(addBelow, folder);
        }
    };
    add(add, rootIndex());
    return folders;
}

void KVOutlineView::setOpenFolders(const ItemList &folders)
{
    collapseAll();
    scheduleDelayedItemsLayout(); // one for all folders
    for (const ItemRef &folder : folders) {
        for (const QModelIndex &row : m_model->indexesOf(identityOf(*folder)))
            expand(row);
    }
}

void KVOutlineView::rowsHaveChanged()
{
    m_rowsAreStale = true;
    m_catchUp.start(0);
}

void KVOutlineView::forgetRows()
{
    m_lostSelectedRows |= !m_state.selected().isEmpty();
    m_state = {};
    m_wantedScrollValue = 0;
    m_pendingRename.selectionChanged();
    m_edited = QModelIndex();
    rowsHaveChanged();
}

void KVOutlineView::setRootIndex(const QModelIndex &index)
{
    QTreeView::setRootIndex(index);
    forgetRows();
}

TreeSelection &KVOutlineView::state() const
{
    if (!std::exchange(m_rowsAreStale, false))
        return m_state;
    const int scrolled = m_wantedScrollValue.value_or(verticalScrollBar()->value());
    // If the view is scrolled to the top, new rows before the first one should be visible.
    const bool keepsItemsInPlace = !std::exchange(m_wasSorted, false) && scrolled > 0;
    const int selectedBefore = m_state.selected().count();
    const auto isOpen = [this](const QModelIndex &index) { return isExpanded(index); };
    const int shift = m_state.rearrange(ShownRows(*m_model, rootIndex(), isOpen), scrolled / rowPitch(),
        keepsItemsInPlace ? viewport()->height() / rowPitch() + 1 : 0);
    m_wantedScrollValue = scrolled + shift * rowPitch();
    m_lostSelectedRows |= m_state.selected().count() != selectedBefore;
    return m_state;
}

void KVOutlineView::updateGeometries()
{
    state();
    const std::optional<int> value = std::exchange(m_wantedScrollValue, std::nullopt);
    QTreeView::updateGeometries();
    verticalScrollBar()->setSingleStep(rowPitch());
    if (value)
        verticalScrollBar()->setValue(*value);
    placeEditor();
}

int KVOutlineView::rowPitch() const
{
    return static_cast<const QSRPlainTextCell *>(itemDelegate())->heightOfRow(font());
}

void KVOutlineView::setFontSize(int pixels)
{
    const int top = firstVisibleRow();
    QFont sized = font();
    sized.setPixelSize(pixels);
    setFont(sized);
    m_wantedScrollValue = top * rowPitch();
    scheduleDelayedItemsLayout();
}

int KVOutlineView::rowForVextalItem(const VextalItem &item) const
{
    int first = -1;
    for (const QModelIndex &index : m_model->indexesOf(identityOf(item))) {
        const int row = rowForIndex(index);
        if (row >= 0 && (first < 0 || row < first))
            first = row;
    }
    return first;
}

QRect KVOutlineView::placeOfItem(const ItemRef &item) const
{
    return visualRect(indexAtRow(rowForVextalItem(*item)));
}

int KVOutlineView::rowAt(const QPoint &position) const
{
    return rowForIndex(indexAt(position));
}

int KVOutlineView::firstVisibleRow() const
{
    const int lastRow = numberOfRows() - 1;
    const int scrolled = m_wantedScrollValue.value_or(verticalScrollBar()->value());
    return std::max(std::min(scrolled / rowPitch(), lastRow), 0);
}

void KVOutlineView::scrollRowToVisible(int row)
{
    if (row < 0 || row >= numberOfRows())
        return;
    executeDelayedItemsLayout();
    const int top = row * rowPitch();
    QScrollBar *bar = verticalScrollBar();
    bar->setValue(std::min(std::max(bar->value(), top + rowPitch() - viewport()->height()), top));
}

void KVOutlineView::scrollRowToTop(int row)
{
    if (row < 0 || row >= numberOfRows())
        return;
    executeDelayedItemsLayout();
    verticalScrollBar()->setValue(row * rowPitch());
}

void KVOutlineView::setCurrentRow(int row)
{
    selectionModel()->setCurrentIndex(
        indexAtRow(row), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

// Qt would scroll to the new current row even if the old one was only deleted.
void KVOutlineView::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    setAutoScroll(false);
    QTreeView::currentChanged(current, previous);
    setAutoScroll(true);
}

void KVOutlineView::replaceSelection(RowSelection rows)
{
    const bool differs = rows != state().selected();
    m_state.select(std::move(rows));
    if (!differs)
        return;
    m_pendingRename.selectionChanged();
    viewport()->update();
    Q_EMIT selectedItemsChanged();
}

void KVOutlineView::setSelectedRows(RowSelection rows)
{
    if (rows.rowCount() != numberOfRows())
        return;
    if (!rows.contains(rows.anchor()))
        rows.setAnchor(rows.first());
    if (!rows.isEmpty() && !rows.contains(rowForIndex(currentIndex())))
        setCurrentRow(rows.first());
    replaceSelection(std::move(rows));
}

void KVOutlineView::setSelectedItems(const ItemList &items)
{
    setSelectedRows(state().rowsOf(items));
}

void KVOutlineView::selectRow(int row)
{
    RowSelection rows(numberOfRows());
    if (rows.set(row, true))
        setSelectedRows(std::move(rows));
}

void KVOutlineView::propose(RowSelection rows)
{
    if (adjustSelection)
        adjustSelection(rows);
    if (rows.rowCount() == numberOfRows()) // otherwise the key has opened or closed a folder
        replaceSelection(std::move(rows));
}

void KVOutlineView::selectAll()
{
    RowSelection rows = selectedRows();
    rows.selectAll();
    propose(std::move(rows));
}

InlineEditor *KVOutlineView::editor() const
{
    return m_editor;
}

void KVOutlineView::startEditing(int row, int column)
{
    const QPersistentModelIndex index = indexAtRow(row).siblingAtColumn(column);
    endEditing(true);
    if (!index.isValid() || !m_model->isEditable(*m_model->itemAt(index), column))
        return;
    scrollRowToVisible(rowForIndex(index));
    scrollTo(index);
    const ItemRef item = m_model->itemAt(index);
    const QString text = index.data(Qt::EditRole).toString();
    const bool isFileName = column == 0 && (item->isCatalogItem() || item->isFoundItem());
    m_edited = index;
    m_editedColumn = column;
    m_editor = new InlineEditor(
        text, viewport(), [this](const std::optional<QString> &typed) { whenEdited(typed); });
    m_editor->setItem(item);
    m_editor->setAccessibleName(m_model->headerData(column, Qt::Horizontal).toString());
    placeEditor();
    m_editor->begin(isFileName ? PMRStringStripExtension(text).size() : text.size());
}

void KVOutlineView::endEditing(bool accept)
{
    if (m_editor)
        m_editor->end(accept);
}

void KVOutlineView::whenEdited(const std::optional<QString> &typed)
{
    const ItemRef item = std::exchange(m_editor, nullptr)->item();
    viewport()->update();
    if (typed)
        Q_EMIT edited(item, m_editedColumn, *typed);
}

void KVOutlineView::takeEditorOf(KVOutlineView &other)
{
    m_editor = std::exchange(other.m_editor, nullptr);
    m_editedColumn = other.m_editedColumn;
    m_editor->moveTo(viewport(), [this](const std::optional<QString> &typed) { whenEdited(typed); });
    m_edited = QModelIndex();
    m_catchUp.start(0);
}

// After an update, the item has a different row, perhaps in a folder that was open before.
void KVOutlineView::followEditedItem()
{
    if (!m_editor)
        return;
    const ItemRef item = m_editor->item();
    const ItemRef shown = m_model->itemAt(m_edited); // the row may now show another item
    if (item && !(shown && sameToken(identityOf(*item), identityOf(*shown)))) {
        for (const ItemRef &folder : itemsExpandable() ? item->parents() : ItemList()) {
            if (const QModelIndex row = m_model->indexesOf(identityOf(*folder)).value(0); row.isValid())
                expand(row);
        }
        m_edited = m_model->indexesOf(identityOf(*item)).value(0).siblingAtColumn(m_editedColumn);
        scrollRowToVisible(rowForIndex(m_edited));
    }
    if (!item || visualRect(m_edited).isEmpty()) // its folder was closed or its column hidden
        m_editor->giveUp();
    else
        placeEditor();
}

void KVOutlineView::placeEditor()
{
    if (!m_editor)
        return;
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.rect = visualRect(m_edited);
    if (option.rect.isEmpty())
        return m_catchUp.start(0); // later, because the rows may still be changing
    const auto *cell = static_cast<const QSRPlainTextCell *>(itemDelegateForIndex(m_edited));
    constexpr int frame = 3;
    m_editor->setGeometry(cell->titleRect(option, m_edited).adjusted(-frame, 0, frame, 0));
}
