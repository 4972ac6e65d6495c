/*
 * Turns the open part of a tree into a list of runs, so that a row is found by a binary search and
 * an offset into a list of siblings. The constructor walks down the tree once and appends the runs
 * from top to bottom, and the lookups then just read them. The way back, from an index to a row,
 * starts at the runs of its parent.
 */
#include "controls/models/shownrows.h"

#include "catalog/items/itemprefetch.h"
#include "controls/models/itemtreemodel.h"
#include "controls/models/rowselection.h"

#include <algorithm>

ShownRows::ShownRows(const ItemTreeModel &model, const QModelIndex &root, const IsExpanded &isExpanded)
    : m_model(&model)
{
    addChildren(root, isExpanded);
    m_itemsMade = model.itemsMade();
}

void ShownRows::addChildren(const QModelIndex &parent, const IsExpanded &isExpanded)
{
    const ItemList siblings = m_model->shownItems(parent);
    int first = 0;
    const auto addRunUpTo = [&](int end) {
        if (end == first)
            return;
        m_runsOfParent[parent].push_back(int(m_runs.size()));
        m_runs.push_back({m_count, end - first, parent, siblings, first});
        m_count += end - first;
        first = end;
    };
    for (const int row : m_model->openedRows(parent)) {
        const QModelIndex folder = m_model->index(row, 0, parent);
        if (!isExpanded(folder))
            continue;
        // The run ends with the folder itself, so that its contents come directly below it. If row
        // 1 of five siblings is open and has three children, the runs start at 0, 2 and 5, and the
        // last one has firstSibling 2.
        addRunUpTo(row + 1);
        addChildren(folder, isExpanded);
    }
    addRunUpTo(int(siblings.size()));
}

const ShownRows::Run *ShownRows::runAt(int row) const
{
    if (row < 0 || row >= m_count)
        return nullptr;
    // The first run starts at 0, so a valid row has a run before the one that upper_bound finds.
    return &*std::prev(std::ranges::upper_bound(m_runs, row, {}, &Run::start));
}

ItemRef ShownRows::itemAt(int row) const
{
    const Run *run = runAt(row);
    return run ? run->siblings[run->firstSibling + row - run->start] : nullptr;
}

ItemList ShownRows::itemsAt(const RowSelection &rows) const
{
    if (m_runs.size() == 1 && rows.count() == m_runs.front().siblings.size())
        return m_runs.front().siblings;
    ItemList items = listWithRoom(rows.count());
    int row = rows.first();
    for (const Run &run : m_runs) {
        for (; row >= 0 && row < run.start + run.count; row = rows.next(row)) {
            const int sibling = run.firstSibling + row - run.start;
            prefetchAhead(run.siblings, sibling);
            items.append(run.siblings[sibling]);
        }
    }
    return items;
}

QModelIndex ShownRows::indexAt(int row) const
{
    const Run *run = runAt(row);
    return run ? m_model->index(run->firstSibling + row - run->start, 0, run->parent) : QModelIndex();
}

int ShownRows::rowOf(const QModelIndex &index) const
{
    const auto runs = m_runsOfParent.constFind(index.parent());
    if (!index.isValid() || runs == m_runsOfParent.cend())
        return -1;
    const auto firstSibling = [this](int run) { return m_runs[run].firstSibling; };
    // In the example above, the sibling in row 3 belongs to the run with firstSibling 2, which
    // gives 5 + 3 - 2 = 6.
    const Run &run = m_runs[*std::prev(std::ranges::upper_bound(*runs, index.row(), {}, firstSibling))];
    return run.start + index.row() - run.firstSibling;
}
