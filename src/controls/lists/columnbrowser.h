#pragma once

#include "catalog/items/itemref.h"

#include <QPointer>
#include <QScrollArea>
#include <functional>

class ItemTreeModel;
class KVTableView;
class QHBoxLayout;
class QModelIndex;

// A tree as columns side by side, one for each level: selecting a single folder shows its children in the
// next. The left and right arrow keys go from column to column, and people can drag the lines between them.
//
// One of the columns is the current one, where people have selected last. The folders that lead there are
// selected in those before it, and nothing is in those behind it. It stays the current one when what was
// selected there is deleted, so that the next item can take its place.
class KVBrowserView : public QScrollArea {
    Q_OBJECT

public:
    // `prepareColumn` fills in the keys, the cell and whatever else each new column shall have.
    KVBrowserView(
        ItemTreeModel *model, std::function<void(KVTableView &)> prepareColumn, QWidget *parent = nullptr);
    ~KVBrowserView() override;

    int columnCount() const { return int(m_columns.size()); }
    KVTableView *column(int level) const { return m_columns.value(level); }
    const QList<KVTableView *> &columns() const { return m_columns; }
    KVTableView *currentColumn() const { return m_current; }

    // Opens the folders that lead to the first of the items, and selects those that stand beside it. None of
    // them shown: nothing is selected.
    void selectItems(const ItemList &items);

Q_SIGNALS:
    void selectedItemsChanged();
    void folderClosed(const QModelIndex &folder); // its column is gone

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
    QPointer<QWidget> m_heldEdge; // by people who make a column wider
};
