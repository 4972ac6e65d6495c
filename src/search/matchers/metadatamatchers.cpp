/*
 * Builds two matchers that several kinds of conditions can share: one compares a number chosen
 * from a table, the other a text from an item's details.
 */
#include "search/matchers/metadatamatchers.h"

#include "search/matchers/mediakind.h"

#include <algorithm>

RowMatcherRef makeNumberMatcher(std::span<const NumberCondition> table, const findQueryRow &row)
{
    const auto found = std::ranges::find(table, row.comparison, &NumberCondition::comparison);
    if (found == table.end())
        return nullptr;
    // Copies the entry and the number, because the matcher can outlive the caller's row.
    return makeMatcher([condition = *found, wanted = row.number](const FindItem &item) {
        const qint64 value = condition.read(item);
        // Without the test for 0, "less than 500" would find items whose number is unknown.
        return value != 0 && holds(value, condition.relation, wanted);
    });
}

RowMatcherRef makeDetailMatcher(quint16 tag, const FieldPattern &pattern)
{
    return makeMatcher([=](const FindItem &item) {
        return pattern.matches({item.details().view(tag)}) && canHaveRecord(item, ItemField::Details);
    });
}
