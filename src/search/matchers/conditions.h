#pragma once

#include "search/matchers/rowmatcher.h"

// All conditions of a search and how they combine, prepared for every worker.
class FindTest {
public:
    FindTest() = default; // nothing is found
    FindTest(const findQueryRecord &query, const FindSettings &settings);

    bool canMatch() const { return !m_rows.empty(); }
    bool matches(const FindItem &item) const;
    bool matchesCatalog(const CatalogContents &catalog) const;
    // The same conditions with what they need to know of this catalogue. Lives no longer than its contents.
    FindTest forCatalog(const CatalogContents &catalog) const;

private:
    template <typename Test>
    bool combine(const Test &test) const;

    bool m_isAND = false;
    std::vector<std::shared_ptr<const RowMatcher>> m_rows;
};

FindSettings currentFindSettings(); // the preferences and the clock

// The first regular expression of the search that is none, which tells its mistake. Valid: there is none.
QRegularExpression findInvalidExpression(const findQueryRecord &query);

// -1 for a search without conditions, -50 for a condition that lacks its text or has an invalid expression.
int findPrepareParams(const findQueryRecord &query, FindTest *test);
