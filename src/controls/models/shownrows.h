#pragma once

#include "catalog/items/itemref.h"

#include <QHash>
#include <QModelIndex>
#include <functional>
#include <vector>

class ItemTreeModel;
class RowSelection;

// The rows of a tree from top to bottom, including the contents of open folders. Creating it takes a step for
// each open folder, not for each row. It shares the model's lists, so it still knows its items after the
// model has changed, but then its indexes are no longer valid.
class ShownRows {
public:
    using IsExpanded = std::function<bool(const QModelIndex &)>;

    ShownRows() = default;
    ShownRows(const ItemTreeModel &model, const QModelIndex &root, const IsExpanded &isExpanded);

    bool hasSameObjectsAs(const ShownRows &other) const { return m_itemsMade == other.m_itemsMade; }
    int count() const { return m_count; }
    ItemRef itemAt(int row) const; // null if there is no such row
    ItemList itemsAt(const RowSelection &rows) const; // from top to bottom
    QModelIndex indexAt(int row) const;
    int rowOf(const QModelIndex &index) const; // -1 if it isn't shown

    template <typename Visit>
    void forEach(Visit visit) const // calls visit(int row, const ItemRef &)
    {
        for (const Run &run : m_runs) {
            for (int i = 0; i < run.count; ++i)
                visit(run.start + i, run.siblings[run.firstSibling + i]);
        }
    }

private:
    // Consecutive siblings without an open folder between them.
    struct Run {
        int start = 0, count = 0;
        QModelIndex parent;
        ItemList siblings;
        int firstSibling = 0;
    };

    void addChildren(const QModelIndex &parent, const IsExpanded &isExpanded);
    const Run *runAt(int row) const;

    const ItemTreeModel *m_model = nullptr;
    std::vector<Run> m_runs;
    QHash<QModelIndex, std::vector<int>> m_runsOfParent;
    int m_count = 0;
    int m_itemsMade = 0;
};
