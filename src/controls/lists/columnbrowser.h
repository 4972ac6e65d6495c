#pragma once

#include <QScrollArea>
#include <functional>

class ItemTreeModel;
class KVTableView;
class QHBoxLayout;
class QModelIndex;

// A tree as columns side by side, one for each level: selecting a single folder shows its children in the
// next. The left and right arrow keys go from column to column.
class KVBrowserView : public QScrollArea {
    Q_OBJECT

public:
    // `prepareColumn` fills in the keys, the cell and whatever else each new column shall have.
    KVBrowserView(
        ItemTreeModel *model, std::function<void(KVTableView &)> prepareColumn, QWidget *parent = nullptr);

    int columnCount() const { return int(m_columns.size()); }
    KVTableView *column(int level) const { return m_columns.value(level); }
    KVTableView *selectedColumn() const; // the last in which something is selected; null without one

Q_SIGNALS:
    void selectedItemsChanged();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void addColumn(const QModelIndex &container);
    void keepColumns(int count);
    void followSelection(KVTableView *column);
    void dropColumnsOfLostFolders();

    ItemTreeModel *m_model;
    std::function<void(KVTableView &)> m_prepareColumn;
    QHBoxLayout *m_layout;
    QList<KVTableView *> m_columns;
};
