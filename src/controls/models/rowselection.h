#pragma once

#include <QtGlobal>
#include <functional>
#include <vector>

// Stores which rows of a view are selected, with one bit per row, so that selecting or inverting a million
// rows takes microseconds. Every view has one for all its rows, or a tree can have one for each open
// container. When rows are added, removed or moved, the view must call reset(). The class sends no
// notifications; the view does that.
//
// Rows that don't exist are never selected, and you may ask for them. -1 means "no row".
class RowSelection {
public:
    explicit RowSelection(int rowCount = 0) { reset(rowCount); }

    void reset(int rowCount); // sets the number of rows, selects none and clears the anchor
    // For use after sorting or reloading: calls the function for each row. Usually the function looks the
    // row's item up in a hash of the selected items.
    void reset(int rowCount, const std::function<bool(int row)> &isSelected);

    int rowCount() const { return m_rowCount; }
    int count() const { return m_count; }
    bool isEmpty() const { return m_count == 0; }
    bool isAll() const { return m_count == m_rowCount; }
    bool contains(int row) const
    {
        return row >= 0 && row < m_rowCount && (m_words[row / wordBits] >> (row % wordBits) & 1);
    }

    // for (int row = selection.first(); row >= 0; row = selection.next(row))
    int first() const { return next(-1); }
    int next(int row) const;
    int last() const;
    std::vector<int> rows() const; // ascending

    // These return true if something has changed. A range includes both ends, which can be in any order.
    bool set(int row, bool selected) { return setRange(row, row, selected); }
    bool setRange(int from, int to, bool selected);
    bool selectOnly(int from, int to);
    bool selectOnly(int row) { return selectOnly(row, row); }
    bool selectAll() { return setRange(0, m_rowCount, true); }
    bool clear() { return setRange(0, m_rowCount, false); }
    void toggle(int row) { set(row, !contains(row)); }
    void invert();

    // The row where a selection with the Shift key starts.
    int anchor() const { return m_anchor; }
    void setAnchor(int row) { m_anchor = row >= 0 && row < m_rowCount ? row : -1; }

    // If all selected rows have disappeared, this is the row that followed the first of them, so that the
    // arrow keys can go on from there. It's rowCount() after the last row, and -1 if nothing has disappeared.
    int gap() const { return isEmpty() ? m_gap : -1; }
    // The row before the selection or its gap. To keep the place when rows change, find the new row of this
    // one, or -1, and pass it to the new selection.
    int rowBefore() const { return (isEmpty() ? m_gap : first()) - 1; }
    void keepPlaceOf(const RowSelection &former, int newRowBefore);

    // Compares the selected rows, but not the anchors.
    bool operator==(const RowSelection &other) const
    {
        return m_rowCount == other.m_rowCount && m_words == other.m_words;
    }

private:
    static constexpr int wordBits = 64;

    std::vector<quint64> m_words; // bits after the last row are 0
    int m_rowCount = 0;
    int m_count = 0;
    int m_anchor = -1;
    int m_gap = -1;
};
