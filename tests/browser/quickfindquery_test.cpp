/*
 * Runs quickFindQuery over a table of typed texts and compares the rows of each query, joined with
 * bars. Whatever the input, the rows have to be combined with AND.
 */
#include "browser/quickfindquery.h"

#include <gtest/gtest.h>

static std::string rowsOf(const findQueryRecord &query)
{
    QStringList rows;
    for (const findQueryRow &row : query.rows)
        rows << (row.kind == FindKind::Kind ? "kind " + QString::number(row.number) : row.value);
    return rows.join('|').toStdString();
}

TEST(QuickFindQuery, IsMadeOfWordsOrAPhrase)
{
    using enum QuickFindKind;
    // Longer words come first, and 16 rows is the limit: the last case has 17 words, so both z and
    // the row for the kind are left out. Blank text and an unknown kind give no kind row either.
    const struct {
        const char *text;
        bool canParse;
        QuickFindKind kind;
        const char *rows;
    } cases[] = {
        {"red  sunset at", true, Everything, "sunset|red|at"},
        {"夕日　海", true, Everything, "夕日|海"},
        {"red sunset", false, Everything, "red sunset"},
        {"\"red sunset\"", true, Everything, "red sunset"},
        {"\"", true, Everything, "\""},
        {"\"\"", true, Everything, ""},
        {"   ", true, Photos, ""},
        {"sea", true, Photos, "sea|kind 3"},
        {"sea", false, Songs, "sea|kind 2"},
        {"sea", true, QuickFindKind(7), "sea"},
        {"z aa bb cc dd ee ff gg hh ii jj kk ll mm nn oo pp", true, Photos,
            "aa|bb|cc|dd|ee|ff|gg|hh|ii|jj|kk|ll|mm|nn|oo|pp"},
    };
    for (const auto &search : cases) {
        const findQueryRecord query = quickFindQuery(search.text, search.canParse, search.kind);
        EXPECT_EQ(rowsOf(query), search.rows) << search.text;
        EXPECT_TRUE(query.isAND);
    }
}
