/*
 * Decides in stages whether a file on a disk meets a search. The constructor splits the query into
 * path patterns, which allowsPath() tests alone, and rows with matchers for judge(). Each row
 * answers yes, no or not yet, and judge() combines these answers and gathers the readers that open
 * rows need.
 */
#include "search/live/livetest.h"

#include "cataloging/request/databasesettings.h"
#include "metadata/readers/readertable.h"

#include <algorithm>

namespace {
bool hasReaderAmong(const FindItem &item, const std::vector<ReaderStep> &steps, const ReaderSettings &chosen)
{
    // With no readers to wait for, an alias is judged by its facts alone.
    if (item.record().flags & ItemFlag::Alias)
        return false;
    return std::ranges::any_of(
        readersOfFile(QString::fromUtf8(item.field(ItemField::Name)), item.record(), chosen),
        [&](const MediaReader *reader) { return std::ranges::count(steps, reader->step) > 0; });
}
}

LiveTest::LiveTest(const findQueryRecord &query, const FindSettings &settings)
    : m_isAND(query.isAND)
    , m_chosen{.textFileSuffixes = databaseSettings().textFileSuffixes}
{
    for (const findQueryRow &row : query.rows) {
        if (row.kind == FindKind::Path && row.comparison <= FindPath::DoesntContain) {
            const bool isWanted = row.comparison == FindPath::Contains;
            m_paths.emplace_back(
                row.value, isWanted ? FindText::Contains : FindText::DoesntContain, settings.letters());
            continue;
        }
        const std::optional<LiveRow> live = liveRowFor(row);
        if (RowMatcherRef matcher = live ? makeRowMatcher(row, settings) : nullptr) {
            m_rows.push_back({*live, std::move(matcher)});
        } else if (m_isAND) { // so no file on a disk can match all conditions
            m_rows.clear();
            return;
        }
        m_asksForHidden |= row.kind == FindKind::Kind && row.number == FindFileKind::Invisible
            && row.comparison == FindChoice::Is;
    }
    // Rows of early stages come first, so judge() can stop before it reaches the later ones.
    std::ranges::stable_sort(m_rows, {}, &Row::stage);
}

bool LiveTest::allowsPath(QByteArrayView path) const
{
    return std::ranges::all_of(m_paths, [=](const TextPattern &pattern) { return pattern.matches(path); });
}

std::optional<bool> LiveTest::Row::answer(
    const FindItem &item, LiveStage known, const ReaderSettings &chosen) const
{
    if (known >= stage || (known == LiveStage::Facts && !hasReaderAmong(item, readers, chosen)))
        return matcher->matches(item);
    // It is too early for a full answer, so only finalAnswer counts. If that is true, a match is
    // returned now, but a mismatch stays open.
    return finalAnswer && matcher->matches(item) == *finalAnswer ? finalAnswer : std::nullopt;
}

// Without rows the verdict is just m_isAND, which is a hit for AND, so canMatch() must be checked
// first.
LiveTest::Verdict LiveTest::judge(const FindItem &item, LiveStage known) const
{
    Verdict verdict{m_isAND};
    for (const Row &row : m_rows) {
        const std::optional<bool> answer = row.answer(item, known, m_chosen);
        if (answer && *answer != m_isAND)
            return {answer};
        if (answer)
            continue;
        // The loop goes on after an open row, because a later one can still decide: with AND, the
        // answers yes, open, no give no.
        verdict.isHit.reset();
        if (known == LiveStage::Facts)
            verdict.readers.insert(verdict.readers.end(), row.readers.begin(), row.readers.end());
    }
    return verdict;
}
