#pragma once

#include "catalog/items/itemref.h"

#include <QHash>
#include <QModelIndex>
#include <functional>
#include <vector>

class ItemTreeModel;
class RowSelection;

// The rows of a tree from top to bottom, with the open folders counted. Making it costs a step for each open
// folder, not for each row. It shares the model's lists, and so still knows the items of its moment after the
// model has changed; only the indexes are void then.
class ShownRows {
public:
    using IsExpanded = std::function<bool(const QModelIndex &)>;

    ShownRows() = default;
    ShownRows(const ItemTreeModel &model, const QModelIndex &root, const IsExpanded &isExpanded);

    bool hasSameObjectsAs(const ShownRows &other) const { return m_itemsMade == other.m_itemsMade; }
    int count() const { return m_count; }
    ItemRef itemAt(int row) const; // null when there is no such row
    ItemList itemsAt(const RowSelection &rows) const; // from the top
    QModelIndex indexAt(int row) const;
    int rowOf(const QModelIndex &index) const; // -1 when it is not shown

    template <typename Visit>
    void forEach(Visit visit) const // (int row, const ItemRef &)
    {
        for (const Run &run : m_runs) {
            for (int i = 0; i < run.count; ++i)
                visit(run.start + i, run.siblings[run.firstSibling + i]);
        }
    }

private:
    // Siblings with no open folder between them.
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
