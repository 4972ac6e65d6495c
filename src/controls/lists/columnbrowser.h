#pragma once

#include "catalog/items/itemref.h"

#include <QPointer>
#include <QScrollArea>
#include <functional>

class ItemTreeModel;
class KVTableView;
class QHBoxLayout;
class QModelIndex;

// Shows a tree as columns side by side, one for each level. Selecting a single folder shows its contents in
// the next column. The left and right arrow keys move between columns, and people can drag the lines between
// them.
//
// The current column is where people last selected something. In the columns before it, the folders that lead
// to it are selected; nothing is selected in the columns after it. It stays the current one even if the
// selected items are deleted, so that the next item can be selected there.
class KVBrowserView : public QScrollArea {
    Q_OBJECT

public:
    // `prepareColumn` sets up each new column: its keys, its cell and anything else it needs.
    KVBrowserView(
        ItemTreeModel *model, std::function<void(KVTableView &)> prepareColumn, QWidget *parent = nullptr);
    ~KVBrowserView() override;

    int columnCount() const { return int(m_columns.size()); }
    KVTableView *column(int level) const { return m_columns.value(level); }
    const QList<KVTableView *> &columns() const { return m_columns; }
    KVTableView *currentColumn() const { return m_current; }

    // Opens the folders that lead to the first of these items, and selects those of the items that are in the
    // same folder. If none is found, nothing is selected.
    void selectItems(const ItemList &items);

Q_SIGNALS:
    void selectedItemsChanged();
    void folderClosed(const QModelIndex &folder); // its column was removed

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void addColumn(const QModelIndex &container);
    void keepColumns(int count);
    void makeCurrent(KVTableView *column);
    void followSelection(KVTableView *column);
    void followEditedItem();
    void dropColumnsOfLostFolders();
    void goToColumn(int level);

    ItemTreeModel *m_model;
    std::function<void(KVTableView &)> m_prepareColumn;
    QHBoxLayout *m_layout;
    QList<KVTableView *> m_columns;
    KVTableView *m_current = nullptr;
    QPointer<QWidget> m_heldEdge; // the edge that people are dragging to resize a column
};
