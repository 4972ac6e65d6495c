#pragma once

#include "search/live/liverows.h"
#include "search/matchers/rowmatcher.h"

// The conditions of a search for files on disk, shared by all workers. Uses the same matchers as a search in
// catalogs: a file is shown to them as an item, with everything that is known about it so far.
class LiveTest {
public:
    LiveTest(const findQueryRecord &query, const FindSettings &settings);

    struct Verdict {
        std::optional<bool> isHit; // empty: the next stage must decide
        std::vector<ReaderStep> readers = {}; // those needed for that, from LiveStage::Facts on
    };

    bool canMatch() const { return !m_rows.empty(); }
    bool asksForHidden() const { return m_asksForHidden; }
    const QStringList &textFileSuffixes() const { return m_chosen.textFileSuffixes; }
    bool allowsPath(QByteArrayView path) const;
    Verdict judge(const FindItem &item, LiveStage known) const;

private:
    struct Row : LiveRow {
        RowMatcherRef matcher;

        std::optional<bool> answer(const FindItem &item, LiveStage known, const ReaderSettings &chosen) const;
    };

    const bool m_isAND;
    const ReaderSettings m_chosen; // with the file suffixes that people have set for the database
    bool m_asksForHidden = false;
    std::vector<Row> m_rows;
    std::vector<TextPattern> m_paths;
};
