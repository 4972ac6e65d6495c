#pragma once

#include "search/matchers/rowmatcher.h"

// All conditions of a search and how they are combined. The workers share it.
class FindTest {
public:
    FindTest() = default; // finds nothing
    FindTest(const findQueryRecord &query, const FindSettings &settings);

    bool canMatch() const { return !m_rows.empty(); }
    bool matches(const FindItem &item) const;
    bool matchesCatalog(const CatalogContents &catalog) const;
    // Returns the same conditions, prepared for this catalog. Don't use them after `catalog` is gone.
    FindTest forCatalog(const CatalogContents &catalog) const;

private:
    template <typename Test>
    bool combine(const Test &test) const;

    bool m_isAND = false;
    std::vector<std::shared_ptr<const RowMatcher>> m_rows;
};

FindSettings currentFindSettings(); // from the preferences and the clock

// The first invalid regular expression in the search, which can explain its error. If all are valid, so is
// the result.
QRegularExpression findInvalidExpression(const findQueryRecord &query);

// Returns -1 for a search without conditions, and -50 if a condition has no text or an invalid expression.
int findPrepareParams(const findQueryRecord &query, FindTest *test);
