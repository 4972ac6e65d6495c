/*
 * Shows a tree in columns, each a table on the same model whose root is the folder selected in the
 * column before it. A table's place in m_columns is its level, and column() returns null for
 * levels that don't exist. A changed selection goes to followSelection(), which closes the columns
 * after that table and opens one for a single folder. makeCurrent() moves the focus and clears the
 * selection of the next column, and that change closes the columns beyond it in the same way.
 */
#include "controls/lists/columnbrowser.h"

#include "catalog/items/vextalitem.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/listcells.h"
#include "controls/lists/tableheader.h"
#include "controls/lists/tableview.h"
#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "controls/look/textsize.h"
#include "controls/models/itemtreemodel.h"
#include "core/preferences/pref.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

namespace {
// Adds an arrow to items that open a column.
class ColumnCell : public VXImageAndTextCell {
public:
    using VXImageAndTextCell::VXImageAndTextCell;

    QRect titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        // Keeps long titles from running under the arrow.
        return VXImageAndTextCell::titleRect(option, index).adjusted(0, 0, -arrowWidth, 0);
    }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        VXImageAndTextCell::paint(painter, option, index);
        const QPointF centre(option.rect.right() - arrowWidth / 2.0 - 1, QRectF(option.rect).center().y());
        if (index.model()->hasChildren(index))
            drawChevron(
                *painter, centre, Qt::RightArrow, withAlpha(option.palette.color(QPalette::Text), 0.7));
    }

private:
    static constexpr int arrowWidth = 12;
};

// The background of the columns, with a line on the right of each.
class ColumnGround : public QWidget {
public:
    // Called without a check, so it must be set before the first layout request arrives.
    std::function<void()> columnsWerePlaced;

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::LayoutRequest) { // the layout has handled the event by now
            // The lines belong to this widget, so they must be redrawn when columns move, even if
            // its own size stays the same.
            update();
            columnsWerePlaced();
        }
        return QWidget::event(event);
    }

    void paintEvent(QPaintEvent *) override
    {
        const KVAppearance &colors = KVAppearance::singleton();
        QPainter painter(this);
        painter.fillRect(rect(), colors.windowBackgroundColor());
        // A column from 0 to 239 has its line at 240, in the spacing of the layout. The stretch at
        // the end has no widget and gets no line.
        for (int place = 0; place < layout()->count(); ++place) {
            if (const QWidget *column = layout()->itemAt(place)->widget())
                painter.fillRect(column->geometry().right() + 1, 0, 1, height(), colors.dividerColor());
        }
    }
};

// Covers the line on the right of a column, which people drag to resize it.
class ColumnEdge : public QWidget {
public:
    // The column must be in its layout already, because the edge becomes its sibling and uses the
    // same coordinates.
    explicit ColumnEdge(KVTableView *column)
        : QWidget(column->parentWidget())
        , m_column(column)
    {
        setCursor(Qt::SplitHCursor);
        column->installEventFilter(this);
        // The column isn't the parent, so it wouldn't delete the edge by itself.
        connect(column, &QObject::destroyed, this, &QObject::deleteLater);
        show();
    }

    std::function<void(int width)> dragged;
    std::function<void(bool isHeld)> held;

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        constexpr int reach = 3; // a wider area, because a line is hard to hit
        // For a column whose last pixel is 239, the edge covers 237 to 243, with the line at 240
        // in the middle.
        if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
            setGeometry(m_column->geometry().right() + 1 - reach, 0, 2 * reach + 1, m_column->height());
        return false;
    }
    void mousePressEvent(QMouseEvent *event) override
    {
        m_widthBefore = m_column->width();
        // A global position, because the edge moves along while it is dragged. Pressed at 500 with
        // a width of 240, a pointer at 530 gives 270.
        m_pressedAt = event->globalPosition().x();
        held(true);
    }
    void mouseMoveEvent(QMouseEvent *event) override
    {
        dragged(m_widthBefore + qRound(event->globalPosition().x() - m_pressedAt));
    }
    void mouseReleaseEvent(QMouseEvent *) override { held(false); }

private:
    KVTableView *const m_column;
    int m_widthBefore = 0;
    double m_pressedAt = 0;
};
}

static const Pref<QVariantList> chosenWidths{"columnViewWidths"}; // by level; 0 if people haven't chosen one

// Storing the width is what resizes the column, since each table follows this preference and calls
// fitWidth(). Levels in between are filled with 0: a first choice for level 2 is stored as 0, 0,
// width.
static void setChosenWidth(int level, int width)
{
    constexpr int narrowest = 100, widest = 1200;
    QVariantList widths = chosenWidths.get();
    while (widths.size() <= level)
        widths.append(0);
    widths[level] = std::clamp(width, narrowest, widest);
    chosenWidths.set(widths);
}

static void fitWidth(KVTableView *column, int level)
{
    constexpr int usual = 240;
    // A level past the end of the list gives 0, and so the usual width.
    const int chosen = chosenWidths.get().value(level).toInt();
    // The stored width is free of the growth for larger text, which addColumn() takes out with
    // widthWithoutGrowth().
    column->setFixedWidth(widthForText(chosen > 0 ? chosen : usual, column->font()));
}

KVBrowserView::KVBrowserView(
    ItemTreeModel *model, std::function<void(KVTableView &)> prepareColumn, QWidget *parent)
    : QScrollArea(parent)
    , m_model(model)
    , m_prepareColumn(std::move(prepareColumn))
    , m_layout(new QHBoxLayout)
{
    auto *ground = new ColumnGround;
    ground->setLayout(m_layout);
    ground->columnsWerePlaced = [this] {
        if (!m_heldEdge)
            ensureWidgetVisible(m_current, 0, 0);
    };
    m_layout->setContentsMargins({});
    m_layout->setSpacing(1); // leaves room for the lines
    // Columns are inserted before this stretch, which takes the remaining space and so keeps them
    // on the left.
    m_layout->addStretch();
    setWidget(ground);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setBackgroundRole(QPalette::Base); // also seen behind the scroll bar
    // The top level, which stays open: keepColumns() is called with at least 1, and relies on a
    // column being left.
    addColumn({});
    makeCurrent(column(0));
    connect(horizontalScrollBar(), &QScrollBar::rangeChanged, horizontalScrollBar(), [this](int, int last) {
        if (!m_heldEdge) // otherwise the edge would move away from the pointer
            horizontalScrollBar()->setValue(last);
    });
    connect(model, &QAbstractItemModel::modelReset, this, [this] { keepColumns(1); });
    connect(model, &QAbstractItemModel::rowsRemoved, this, &KVBrowserView::dropColumnsOfLostFolders);
    connect(model, &QAbstractItemModel::layoutChanged, this, &KVBrowserView::dropColumnsOfLostFolders);
}

// The columns are deleted a moment later, and one of them may have the focus.
KVBrowserView::~KVBrowserView()
{
    for (const KVTableView *column : std::as_const(m_columns))
        column->disconnect(this);
}

void KVBrowserView::addColumn(const QModelIndex &container)
{
    auto *table = new KVTableView(m_model);
    table->setRootIndex(container);
    table->setItemDelegate(new ColumnCell(table));
    table->installEventFilter(this);
    if (m_prepareColumn)
        m_prepareColumn(*table);
    // The table is added to m_columns only at the end, so until then columnCount() is its own
    // level.
    chosenWidths.follow(
        table, [table, level = columnCount()](const QVariantList &) { fitWidth(table, level); });
    connect(table, &KVTableView::selectedItemsChanged, this, [this, table] { followSelection(table); });
    connect(table, &KVTableView::focusEntered, this, [this, table] { makeCurrent(table); });
    // Called each time people select something, even if it's already selected. If nothing is selected, the
    // folder of this column is.
    table->adjustSelection = [this, table](const RowSelection &proposed) {
        const auto level = int(m_columns.indexOf(table));
        makeCurrent(proposed.isEmpty() && level > 0 ? column(level - 1) : table);
    };
    m_layout->insertWidget(columnCount(), table);
    table->lower(); // below the edge of the previous column, which people drag
    auto *edge = new ColumnEdge(table);
    edge->dragged = [table, level = columnCount()](
                        int width) { setChosenWidth(level, widthWithoutGrowth(width, table->font())); };
    edge->held = [this, edge](bool isHeld) { m_heldEdge = isHeld ? edge : nullptr; };
    if (!m_columns.isEmpty()) {
        table->setFocusPolicy(Qt::ClickFocus);
        setTabOrder(m_columns.last(), table);
    }
    m_columns.append(table);
}

void KVBrowserView::keepColumns(int count)
{
    while (columnCount() > count) {
        // Taken out of the list first, so that makeCurrent() and those who receive its signal no
        // longer find this column.
        KVTableView *table = m_columns.takeLast();
        // Keep the editor, because selectItems() may open this folder again after an update.
        if (table->editor())
            m_columns.last()->takeEditorOf(*table);
        if (table == m_current)
            makeCurrent(m_columns.last());
        // The table lives on until the event loop deletes it. If it still reported a selection,
        // followSelection() wouldn't find it in the list and would close all columns.
        table->disconnect(this);
        table->adjustSelection = nullptr;
        m_layout->removeWidget(table);
        table->hide();
        table->deleteLater();
        // A folder that is gone from the model has no valid index, so nothing is reported for it.
        if (const QModelIndex folder = table->rootIndex(); folder.isValid())
            Q_EMIT folderClosed(folder);
    }
}

// A column that has lost its folder would show the top level.
void KVBrowserView::dropColumnsOfLostFolders()
{
    for (int level = 1; level < columnCount(); ++level) {
        // Closes this column and those after it, which also ends the loop.
        if (!column(level)->rootIndex().isValid())
            keepColumns(level);
    }
}

void KVBrowserView::makeCurrent(KVTableView *table)
{
    if (std::exchange(m_current, table) != table) {
        for (KVTableView *each : std::as_const(m_columns)) // Tab moves only to the current column
            each->setFocusPolicy(each == table ? Qt::StrongFocus : Qt::ClickFocus);
        setFocusProxy(table);
        // Takes the focus only if it is already in one of the columns, not from elsewhere in the
        // window.
        if (isAncestorOf(window()->focusWidget()))
            table->setFocus();
        ensureWidgetVisible(table, 0, 0);
        Q_EMIT selectedItemsChanged();
    }
    // Needed even if the table was current already, because people may go back to a folder whose
    // column is open and has a selection.
    if (KVTableView *next = column(int(m_columns.indexOf(table)) + 1))
        next->setSelectedItems({});
}

// A column may report removed rows long after other items were selected.
void KVBrowserView::followSelection(KVTableView *table)
{
    const int next = int(m_columns.indexOf(table)) + 1;
    const bool isAlone = table->selectedRows().count() == 1;
    const QModelIndex folder = isAlone ? table->indexAtRow(table->selectedRows().first()) : QModelIndex();
    const bool isOpen = folder.isValid() && column(next) && column(next)->rootIndex() == folder;
    // If the folder's column is open already, it stays as it is. Otherwise, a change in column 1
    // of 0 to 3 closes 2 and 3, and a folder then opens as the new column 2.
    if (!isOpen) {
        // An emptied selection doesn't make its column current.
        if (!table->selectedRows().isEmpty())
            makeCurrent(table);
        keepColumns(next);
        if (isAlone && m_model->hasChildren(folder))
            addColumn(folder);
    }
    Q_EMIT selectedItemsChanged();
}

void KVBrowserView::selectItems(const ItemList &items)
{
    int level = 0;
    for (const ItemRef &folder : items.isEmpty() ? ItemList() : items.first()->parents()) {
        const int row = column(level)->rowForVextalItem(*folder);
        if (row < 0)
            continue; // it is above the first column
        column(level)->selectRow(row);
        // Called directly, so that the next column is there even if the row was selected before
        // and selectRow() changes nothing. A second call for the same folder leaves its column
        // open.
        followSelection(column(level));
        column(level)->scrollRowToVisible(row);
        // No column means that the folder has no children, so the search ends here.
        if (!column(++level))
            return;
    }
    // With no items the level is still 0, so the first column becomes current and its selection is
    // cleared.
    makeCurrent(column(level));
    m_current->setSelectedItems(items);
    followEditedItem();
}

// Brings an open editor along if its item now has a row in the current column, so that typing can
// go on there. keepColumns() has saved it from columns that were closed.
void KVBrowserView::followEditedItem()
{
    const auto edited = std::ranges::find_if(m_columns, &KVTableView::editor);
    const ItemRef item = edited == m_columns.end() ? nullptr : (*edited)->editor()->item();
    if (item && m_current != *edited && m_current->rowForVextalItem(*item) >= 0)
        m_current->takeEditorOf(**edited);
}

void KVBrowserView::goToColumn(int level)
{
    KVTableView *next = column(level);
    // Going left from the first column asks for level -1, which gives null. Empty columns aren't
    // entered.
    if (!next || next->numberOfRows() == 0)
        return;
    makeCurrent(next);
    // Going left finds the folder still selected, and keeps it.
    if (next->selectedRows().isEmpty())
        next->selectRow(0);
}

bool KVBrowserView::eventFilter(QObject *watched, QEvent *event)
{
    const auto level = int(m_columns.indexOf(watched));
    if (level >= 0 && event->type() == QEvent::FontChange)
        fitWidth(column(level), level);
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    const bool isSideways = key && (key->key() == Qt::Key_Left || key->key() == Qt::Key_Right);
    // Arrow keys carry KeypadModifier on macOS, so it is allowed. With Shift or other modifiers,
    // the key goes to the table.
    if (level < 0 || !isSideways || (key->modifiers() & ~Qt::KeypadModifier))
        return QScrollArea::eventFilter(watched, event);
    goToColumn(level + (key->key() == Qt::Key_Left ? -1 : 1));
    // Taken even if there is no column to go to, so that the table doesn't act on the key.
    return true;
}
