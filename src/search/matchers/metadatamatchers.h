#pragma once

#include "search/matchers/rowmatcher.h"

#include <span>

// Conditions on metadata from files and on what people have written about them. canHaveRecord() says where a
// missing record counts as empty. For tags, it always does.
RowMatcherRef makeAnyTextMatcher(const findQueryRow &row, const FindSettings &settings);

RowMatcherRef makeTagsMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makePeopleMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeAnnotationMatcher(const findQueryRow &row, const FindSettings &settings);

RowMatcherRef makeRatingMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeIptcMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeTaggerMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeExifMatcher(const findQueryRow &row, const FindSettings &settings);

RowMatcherRef makeDurationMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeMp3Matcher(const findQueryRow &row, const FindSettings &settings);

RowMatcherRef makePhotoMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeResolutionMatcher(const findQueryRow &row, const FindSettings &settings);
RowMatcherRef makeVideoMatcher(const findQueryRow &row, const FindSettings &settings);

// How an item's number must compare to the condition's number.
enum class Relation { Is, IsNot, Less, More, AtMost, AtLeast };

constexpr bool holds(qint64 value, Relation relation, qint64 wanted)
{
    switch (relation) {
    case Relation::Is:
        return value == wanted;
    case Relation::IsNot:
        return value != wanted;
    case Relation::Less:
        return value < wanted;
    case Relation::More:
        return value > wanted;
    case Relation::AtMost:
        return value <= wanted;
    case Relation::AtLeast:
        return value >= wanted;
    }
    return false;
}

// A condition on a number of an item, for the matchers' tables.
struct NumberCondition {
    quint16 comparison;
    qint64 (*read)(const FindItem &item); // 0: unknown, so no condition is fulfilled
    Relation relation;
};
// Null if the table doesn't have the row's comparison.
RowMatcherRef makeNumberMatcher(std::span<const NumberCondition> table, const findQueryRow &row);
RowMatcherRef makeDetailMatcher(quint16 tag, const FieldPattern &pattern); // ItemDetail
// Finds the items for which `applies` is true and the other condition isn't fulfilled.
template <typename Test>
RowMatcherRef makeOppositeMatcher(RowMatcherRef unwanted, Test applies)
{
    return makeMatcher([applies, unwanted = std::move(unwanted)](
                           const FindItem &item) { return !unwanted->matches(item) && applies(item); });
}
