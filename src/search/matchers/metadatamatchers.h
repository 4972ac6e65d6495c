#pragma once

#include "search/matchers/rowmatcher.h"

#include <span>

// Conditions on what was read from files, and what people have said about them. canHaveRecord() tells where a
// missing record counts as an empty one; tags are empty wherever there are none.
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

// How the number of an item must stand to that of a condition.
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

// A condition on one number of an item, for the tables of the matchers.
struct NumberCondition {
    quint16 comparison;
    qint64 (*read)(const FindItem &item); // 0: not known, which fulfils nothing
    Relation relation;
};
// Null when the row's comparison is not in the table.
RowMatcherRef makeNumberMatcher(std::span<const NumberCondition> table, const findQueryRow &row);
RowMatcherRef makeDetailMatcher(quint16 tag, const FieldPattern &pattern); // ItemDetail
// The exact opposite of another condition, among the items that this test leaves.
template <typename Test>
RowMatcherRef makeOppositeMatcher(RowMatcherRef unwanted, Test applies)
{
    return makeMatcher([applies, unwanted = std::move(unwanted)](
                           const FindItem &item) { return !unwanted->matches(item) && applies(item); });
}
