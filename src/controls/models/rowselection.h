#pragma once

#include <QtGlobal>
#include <functional>
#include <vector>

// Which rows of a view are selected: a bit per shown row, so that selecting or inverting a million costs
// microseconds. Every view keeps its selection in one of these (a tree: one per open container, or one for
// all it shows), and tells it when rows come, go or move. It reports to nobody; the view does that.
//
// Rows that do not exist are never selected, and asking for them is no fault. -1 is "no row".
class RowSelection {
public:
    explicit RowSelection(int rowCount = 0) { reset(rowCount); }

    void reset(int rowCount); // that many rows, none selected, no anchor
    // After a re-sort or reload: asks for each row, typically a hash of the items that were selected.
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

    // These answer whether anything has changed. A range includes both ends, given in either order.
    bool set(int row, bool selected) { return setRange(row, row, selected); }
    bool setRange(int from, int to, bool selected);
    bool selectOnly(int from, int to);
    bool selectOnly(int row) { return selectOnly(row, row); }
    bool selectAll() { return setRange(0, m_rowCount, true); }
    bool clear() { return setRange(0, m_rowCount, false); }
    void toggle(int row) { set(row, !contains(row)); }
    void invert();

    // Where a range made with Shift begins. It follows its row, and is -1 once that is gone.
    int anchor() const { return m_anchor; }
    void setAnchor(int row) { m_anchor = row >= 0 && row < m_rowCount ? row : -1; }

    void insertRows(int row, int count); // before `row`, not selected
    void removeRows(int row, int count);
    void moveRow(int from, int to); // `to` is the row it has afterwards

    // Compares the rows, not the anchors.
    bool operator==(const RowSelection &other) const
    {
        return m_rowCount == other.m_rowCount && m_words == other.m_words;
    }

private:
    static constexpr int wordBits = 64;

    void replaceRows(int row, int removed, int inserted);
    void copyRows(const RowSelection &source, int from, int count, int to);

    std::vector<quint64> m_words; // the bits beyond the last row are 0
    int m_rowCount = 0;
    int m_count = 0;
    int m_anchor = -1;
};
