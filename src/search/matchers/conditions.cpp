/*
 * Checks a query, turns its rows into matchers and combines their answers with AND or OR.
 * findPrepareParams() validates the rows and builds the FindTest from the current settings.
 * forCatalog() derives a copy that is prepared for one catalog. Both matches() and
 * matchesCatalog() ask the rows through combine(), which stops as soon as the result is settled.
 */
#include "search/matchers/conditions.h"

#include "core/base/results.h"
#include "search/query/searchprefs.h"

#include <algorithm>

static bool isOnRecord(const std::shared_ptr<const RowMatcher> &row)
{
    return dynamic_cast<const RecordMatcher *>(row.get()) != nullptr;
}

FindTest::FindTest(const findQueryRecord &query, const FindSettings &settings)
    : m_isAND(query.isAND)
{
    for (const findQueryRow &row : query.rows) {
        std::shared_ptr<const RowMatcher> matcher = makeRowMatcher(row, settings);
        if (matcher) {
            m_rows.push_back(std::move(matcher));
        } else if (query.isAND) { // so nothing can match all conditions
            m_rows.clear();
            return;
        }
    }
}

template <typename Test>
bool FindTest::combine(const Test &test) const
{
    // all_of() is true for an empty range, so without this an AND search whose rows were cleared
    // would find everything.
    if (m_rows.empty())
        return false;
    return m_isAND ? std::all_of(m_rows.begin(), m_rows.end(), test)
                   : std::any_of(m_rows.begin(), m_rows.end(), test);
}

bool FindTest::matches(const FindItem &item) const
{
    return combine([&](const auto &row) { return row->matches(item); });
}

bool FindTest::matchesCatalog(const CatalogContents &catalog) const
{
    const ItemRecord record = catalogAsItem(catalog);
    return combine([&](const auto &row) { return row->matchesCatalog(catalog, record); });
}

FindTest FindTest::forCatalog(const CatalogContents &catalog) const
{
    // The copy has its own list but shares the matchers, so replacing a pointer here leaves the
    // original ready for other catalogs.
    FindTest test = *this;
    for (std::shared_ptr<const RowMatcher> &row : test.m_rows) {
        if (std::shared_ptr<const RowMatcher> special = row->forCatalog(catalog))
            row = std::move(special);
    }
    // The order doesn't change the result, only how soon combine() can stop.
    std::stable_partition(test.m_rows.begin(), test.m_rows.end(), isOnRecord); // the fastest first
    return test;
}

static bool lacksText(const findQueryRow &row)
{
    constexpr quint16 lastText = 7; // the last comparison that needs a text, for kinds that also have others
    switch (row.kind) {
    case FindKind::AnyText:
    case FindKind::Name:
        // Tests for null, so an empty text that isn't null passes.
        return row.value.isNull();
    case FindKind::Mp3Info:
    case FindKind::Comment:
        return row.value.isNull() && row.comparison <= lastText;
    default:
        return false;
    }
}

static bool isExpression(const findQueryRow &row)
{
    switch (row.kind) {
    case FindKind::AnyText:
    case FindKind::Name:
    case FindKind::Comment:
        return row.comparison == FindText::Regex;
    case FindKind::Content:
        return row.comparison == FindContent::Regex;
    case FindKind::Path:
        return row.comparison == FindPath::Regex;
    default:
        return false;
    }
}

QRegularExpression findInvalidExpression(const findQueryRecord &query)
{
    for (const findQueryRow &row : query.rows) {
        // Other rows get a default expression, which is valid, so they pass the check below.
        const QRegularExpression expression =
            isExpression(row) ? searchExpression(row.value) : QRegularExpression();
        if (!expression.isValid())
            return expression;
    }
    return {};
}

FindSettings currentFindSettings()
{
    FindSettings settings;
    settings.ignoreDiacritics = Prefs::ignoreDiacritics.get();
    settings.panoramaFactor = Prefs::panoramaFactor.get();
    // Read once, so that all rows of a search count recent days from the same moment.
    settings.now = civilFromUnixTime(QDateTime::currentSecsSinceEpoch());
    return settings;
}

// `test` is written only on success. Even then canMatch() can be false, because makeRowMatcher()
// can still reject a row.
int findPrepareParams(const findQueryRecord &query, FindTest *test)
{
    if (query.rows.empty())
        return Result::Failed;
    if (std::any_of(query.rows.begin(), query.rows.end(), lacksText)
        || !findInvalidExpression(query).isValid())
        return Result::BadParameter;
    *test = FindTest(query, currentFindSettings());
    return Result::Ok;
}
