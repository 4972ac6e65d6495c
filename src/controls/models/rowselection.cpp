/*
 * Changes and searches rows a 64-bit word at a time. Setting, clearing and selecting ranges all go
 * through setRange(), which corrects the count by the bits set before and after. Masks end at the
 * last row, because the count, last() and the comparison rely on zeros behind it.
 */
#include "controls/models/rowselection.h"

#include <algorithm>
#include <bit>

static quint64 lowBits(int count)
{
    // Shifting by 64 would be undefined, so a full word is a separate case.
    return count >= 64 ? ~quint64(0) : (quint64(1) << count) - 1;
}

void RowSelection::reset(int rowCount)
{
    m_rowCount = std::max(rowCount, 0);
    m_words.assign((m_rowCount + wordBits - 1) / wordBits, 0);
    m_count = 0;
    m_anchor = m_gap = -1;
}

void RowSelection::reset(int rowCount, const std::function<bool(int)> &isSelected)
{
    reset(rowCount);
    for (int row = 0; row < m_rowCount; ++row) {
        if (isSelected(row))
            set(row, true);
    }
}

int RowSelection::next(int row) const
{
    // Row 70 is bit 6 of word 1. If no bit is left there, adding 64 - 6 leads to row 128.
    for (row = std::max(row + 1, 0); row < m_rowCount; row += wordBits - row % wordBits) {
        if (const quint64 rest = m_words[row / wordBits] >> (row % wordBits))
            return row + std::countr_zero(rest);
    }
    return -1;
}

int RowSelection::last() const
{
    for (int word = int(m_words.size()) - 1; word >= 0; --word) {
        if (m_words[word])
            return (word + 1) * wordBits - 1 - std::countl_zero(m_words[word]);
    }
    return -1;
}

std::vector<int> RowSelection::rows() const
{
    std::vector<int> rows;
    rows.reserve(m_count);
    for (int row = first(); row >= 0; row = next(row))
        rows.push_back(row);
    return rows;
}

bool RowSelection::setRange(int from, int to, bool selected)
{
    const int before = m_count;
    m_gap = -1;
    const int end = std::min(std::max(from, to), m_rowCount - 1) + 1;
    for (int row = std::max(std::min(from, to), 0); row < end; row += wordBits - row % wordBits) {
        // Rows 60 to 70 take two steps: bits 60 to 63 of word 0, where the rest is shifted out,
        // then 7 bits of word 1.
        const quint64 mask = lowBits(end - row) << (row % wordBits);
        quint64 &word = m_words[row / wordBits];
        m_count -= std::popcount(word);
        word = selected ? word | mask : word & ~mask;
        m_count += std::popcount(word);
    }
    return m_count != before;
}

bool RowSelection::selectOnly(int from, int to)
{
    // Something changed if the range had gaps or if other rows were selected too.
    const bool added = setRange(from, to, true);
    const int withOthers = m_count;
    clear();
    setRange(from, to, true);
    return added || m_count != withOthers;
}

void RowSelection::keepPlaceOf(const RowSelection &former, int newRowBefore)
{
    // Call this after reset(), which clears the gap.
    const bool wasAtTop = former.rowBefore() == -1;
    m_gap = wasAtTop ? 0 : newRowBefore >= 0 ? newRowBefore + 1 : -1;
}

void RowSelection::invert()
{
    m_gap = -1;
    for (size_t word = 0; word < m_words.size(); ++word)
        m_words[word] ^= lowBits(m_rowCount - int(word) * wordBits);
    m_count = m_rowCount - m_count;
}
