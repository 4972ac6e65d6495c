#include "controls/lists/columnbrowser.h"

#include "controls/lists/listcells.h"
#include "controls/lists/tableview.h"
#include "controls/look/colorscroller.h"
#include "controls/models/itemtreemodel.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QScrollBar>

static constexpr int columnWidth = 240;

KVBrowserView::KVBrowserView(
    ItemTreeModel *model, std::function<void(KVTableView &)> prepareColumn, QWidget *parent)
    : QScrollArea(parent)
    , m_model(model)
    , m_prepareColumn(std::move(prepareColumn))
    , m_layout(new QHBoxLayout(new QWidget))
{
    m_layout->setContentsMargins({});
    m_layout->setSpacing(1); // the background shows as a divider
    m_layout->addStretch();
    setWidget(m_layout->parentWidget());
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    useColorScrollers(this);
    addColumn({});
    setFocusProxy(column(0));
    QScrollBar *bar = horizontalScrollBar();
    connect(bar, &QScrollBar::rangeChanged, bar, [bar](int, int last) { bar->setValue(last); });
    connect(model, &QAbstractItemModel::modelReset, this, [this] { keepColumns(1); });
    connect(model, &QAbstractItemModel::rowsRemoved, this, &KVBrowserView::dropColumnsOfLostFolders);
    connect(model, &QAbstractItemModel::layoutChanged, this, &KVBrowserView::dropColumnsOfLostFolders);
}

void KVBrowserView::addColumn(const QModelIndex &container)
{
    auto *table = new KVTableView(m_model);
    table->setRootIndex(container);
    table->setFixedWidth(columnWidth);
    table->setItemDelegate(new VXImageAndTextCell(table));
    table->installEventFilter(this);
    if (m_prepareColumn)
        m_prepareColumn(*table);
    connect(table, &KVTableView::selectedItemsChanged, this, [this, table] { followSelection(table); });
    m_layout->insertWidget(columnCount(), table);
    m_columns.append(table);
}

void KVBrowserView::keepColumns(int count)
{
    while (columnCount() > count) {
        KVTableView *table = m_columns.takeLast();
        if (table->hasFocus())
            m_columns.last()->setFocus();
        table->disconnect(this);
        m_layout->removeWidget(table);
        table->hide();
        table->deleteLater();
    }
}

// Without its folder, a column would show the top level.
void KVBrowserView::dropColumnsOfLostFolders()
{
    for (int level = 1; level < columnCount(); ++level) {
        if (!column(level)->rootIndex().isValid())
            keepColumns(level);
    }
}

void KVBrowserView::followSelection(KVTableView *table)
{
    keepColumns(int(m_columns.indexOf(table)) + 1);
    const QModelIndex first = table->indexAtRow(table->selectedRows().first());
    if (table->selectedRows().count() == 1 && m_model->hasChildren(first))
        addColumn(first);
    Q_EMIT selectedItemsChanged();
}

KVTableView *KVBrowserView::selectedColumn() const
{
    for (int level = columnCount() - 1; level >= 0; --level) {
        if (!column(level)->selectedRows().isEmpty())
            return column(level);
    }
    return nullptr;
}

bool KVBrowserView::eventFilter(QObject *watched, QEvent *event)
{
    const auto level = int(m_columns.indexOf(watched));
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    if (level < 0 || !key || (key->modifiers() & ~Qt::KeypadModifier))
        return QScrollArea::eventFilter(watched, event);
    if (key->key() == Qt::Key_Left && level > 0) {
        column(level - 1)->setFocus();
        column(level)->setSelectedItems({});
    } else if (KVTableView *next = column(level + 1);
               key->key() == Qt::Key_Right && next && next->numberOfRows() > 0) {
        next->setFocus();
        next->selectRow(0);
    }
    return key->key() == Qt::Key_Left || key->key() == Qt::Key_Right;
}
