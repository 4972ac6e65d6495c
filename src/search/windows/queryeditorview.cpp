/*
 * Keeps the rows of a search in m_rows, in the same order as in the layout, and collects their
 * conditions in that order. The buttons of a row call back into this view, which adds or removes a
 * row. Such changes end with rowsHaveChanged(), which updates the buttons for the new number of
 * rows and reports the new controls.
 */
#include "search/windows/queryeditorview.h"

#include "search/windows/queryeditorrow.h"

#include <QBoxLayout>

KVQueryEditorView::KVQueryEditorView()
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 5);
    column->setSpacing(0);
}

void KVQueryEditorView::setRows(const std::vector<findQueryRow> &rows)
{
    // Deletes the rows at once, so this must not be called from a row's own button.
    qDeleteAll(m_rows);
    m_rows.clear();
    for (const findQueryRow &row : rows)
        insertRow(numRows(), new KVQueryEditorRow(row));
    rowsHaveChanged();
}

void KVQueryEditorView::addTo(findQueryRecord &query) const
{
    for (const KVQueryEditorRow *row : m_rows)
        row->addTo(query);
}

void KVQueryEditorView::insertRow(int index, KVQueryEditorRow *row)
{
    // Looks up the index at the click, because it changes when rows are added or removed before
    // this one.
    row->addRow = [this, row] { addRowAfterIndex(int(m_rows.indexOf(row))); };
    row->removeRow = [this, row] { removeRowAtIndex(int(m_rows.indexOf(row))); };
    row->controlsChanged = [this] {
        if (controlsChanged)
            controlsChanged();
    };
    m_rows.insert(index, row);
    static_cast<QVBoxLayout *>(layout())->insertWidget(index, row);
    row->show(); // otherwise, its height isn't counted
}

void KVQueryEditorView::rowsHaveChanged()
{
    for (KVQueryEditorRow *row : std::as_const(m_rows))
        row->setButtonStates(m_rows.size() < qsizetype(findQueryRecord::mostRows), m_rows.size() > 1);
    if (controlsChanged)
        controlsChanged();
}

void KVQueryEditorView::addRowAfterIndex(int index)
{
    if (m_rows.size() >= qsizetype(findQueryRecord::mostRows))
        return;
    auto *row = new KVQueryEditorRow;
    row->compareLike(*m_rows[index]);
    insertRow(index + 1, row);
    rowsHaveChanged();
    // Comes after insertRow(), because a hidden row can't take the focus yet.
    row->makeFirstResponder();
}

void KVQueryEditorView::removeRowAtIndex(int index)
{
    if (m_rows.size() <= 1)
        return;
    // Must be found out while the row is still in the list.
    const bool hadFocus = rowWithFocus() == index;
    KVQueryEditorRow *row = m_rows.takeAt(index);
    // The next row now has this index. After the last of three rows, index 2 becomes 1. The focus
    // moves before hide(), or Qt would choose where it goes.
    if (hadFocus)
        m_rows[std::min(index, numRows() - 1)]->makeFirstResponder();
    row->hide();
    row->deleteLater(); // later, because its own button may have been pressed
    rowsHaveChanged();
}

int KVQueryEditorView::rowWithFocus() const
{
    const QWidget *focus = window()->focusWidget();
    const auto row =
        std::ranges::find_if(m_rows, [&](const KVQueryEditorRow *each) { return each->isAncestorOf(focus); });
    return row == m_rows.end() ? -1 : int(row - m_rows.begin());
}

void KVQueryEditorView::makeFirstResponder()
{
    // Needs at least one row.
    m_rows.last()->makeFirstResponder(); // where people continue
}
