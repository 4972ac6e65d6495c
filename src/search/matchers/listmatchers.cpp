// Conditions on the lists of an item, which have one entry per line: tags and keywords, people, annotations.
#include "search/matchers/metadatamatchers.h"

#include "catalog/records/iptcrecord.h"
#include "search/matchers/mediakind.h"
#include "search/text/storedtexts.h"

#include <algorithm>

namespace {
constexpr QChar levelSeparator = u'|';

StoredText iptcList(const FindItem &item, IptcText::Code index)
{
    return iptcTextOf(item.field(ItemField::Iptc), index);
}

// Splits the list so that a pattern is compared with each entry; "is" would otherwise have to
// equal the whole list.
StoredTexts linesOf(const StoredText &list)
{
    StoredTexts lines(StoredTexts::ByLine);
    lines.addList(list);
    return lines;
}

bool hasFinderTags(const FindItem &item)
{
    return !item.field(ItemField::FinderTags).isEmpty();
}

// Looks at the plain keywords only; an item with nothing but hierarchical ones has no keywords
// here.
bool hasKeywords(const FindItem &item)
{
    return !iptcList(item, IptcText::Keywords).bytes.isEmpty();
}

// Joins three sources. An entry may occur in more than one of them, which doesn't matter as long
// as callers just ask whether any line matches.
StoredTexts tagsAndKeywords(const FindItem &item)
{
    StoredTexts lines = linesOf(iptcList(item, IptcText::Keywords));
    lines.addList(iptcList(item, IptcText::HierarchicalKeywords));
    lines.addList({item.field(ItemField::FinderTags)});
    return lines;
}

// "Is" also finds everything below a keyword: "Animals" finds "Animals|Dogs".
RowMatcherRef makeOneTagMatcher(const QString &text, quint16 comparison, LetterRules rules)
{
    const TextPattern tag(text, comparison, rules);
    // The separator at the end keeps the search to real levels: "Animals|" begins "Animals|Dogs"
    // but not "Animalsitter". It isn't added twice if the text already ends with one.
    const QString path = text.endsWith(levelSeparator) ? text : text + levelSeparator;
    // For other comparisons this stays a default pattern, which must not match any text, or the
    // "or" below would accept every item that has tags.
    const TextPattern above =
        comparison == FindText::Is ? TextPattern(path, FindText::BeginsWith, rules) : TextPattern();
    return makeMatcher([=](const FindItem &item) {
        const StoredTexts tags = tagsAndKeywords(item);
        return tags.anyMatches(tag) || tags.anyMatches(above);
    });
}

// Whether the test is true for one of the item's annotations. The test gets a name and a value.
template <typename Test>
RowMatcherRef makeAnyAnnotationMatcher(Test test)
{
    return makeMatcher([=](const FindItem &item) {
        const StoredTexts lines = linesOf(iptcList(item, IptcText::CustomFields));
        return std::ranges::any_of(lines.all(), [&](const StoredText &line) {
            // The first equals sign divides the line, so a value may contain more of them:
            // "Note=a=b" has the name "Note" and the value "a=b". Lines without a sign are
            // skipped.
            const qsizetype sign = line.bytes.indexOf('=');
            return sign >= 0 && test(line.bytes.first(sign), line.bytes.sliced(sign + 1));
        });
    });
}

// All items can have tags.
RowMatcherRef makeNoTagMatcher(RowMatcherRef unwanted)
{
    // The condition is always true, so an item without any tags fits "none is" and "none
    // contains".
    return makeOppositeMatcher(std::move(unwanted), [](const FindItem &) { return true; });
}

// Photos and videos can have people and annotations.
RowMatcherRef makeNoEntryMatcher(RowMatcherRef unwanted)
{
    // An item that can't have such a record doesn't fit a negative condition, although it has no
    // matching entry either.
    return makeOppositeMatcher(
        std::move(unwanted), [](const FindItem &item) { return canHaveRecord(item, ItemField::Iptc); });
}

// Asks just for any text in the list, so a line without an equals sign counts here, unlike in
// makeAnyAnnotationMatcher.
bool hasAnnotations(const FindItem &item)
{
    return !iptcList(item, IptcText::CustomFields).bytes.isEmpty();
}
}

RowMatcherRef makeTagsMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // The comparisons up to NoneContains need a text. This depends on the order of their values:
    // those that work without a text, such as HasTags, must come after NoneContains.
    if (row.comparison <= FindTags::NoneContains && row.value.isEmpty())
        return nullptr;
    switch (row.comparison) {
    case FindTags::OneIs:
        return makeOneTagMatcher(row.value, FindText::Is, settings.letters());
    case FindTags::OneContains:
        return makeOneTagMatcher(row.value, FindText::Contains, settings.letters());
    case FindTags::NoneIs:
        // Built from the positive matcher, so both treat levels alike: an item tagged
        // "Animals|Dogs" doesn't fit "none is Animals".
        return makeNoTagMatcher(makeOneTagMatcher(row.value, FindText::Is, settings.letters()));
    case FindTags::NoneContains:
        return makeNoTagMatcher(makeOneTagMatcher(row.value, FindText::Contains, settings.letters()));
    case FindTags::HasTags:
        return makeMatcher([](const FindItem &item) { return hasFinderTags(item) || hasKeywords(item); });
    case FindTags::HasNoTags:
        // Applies to every item, folders included, whereas the negative conditions on people leave
        // out items that can't have a record.
        return makeMatcher([](const FindItem &item) { return !hasFinderTags(item) && !hasKeywords(item); });
    case FindTags::HasFinderTags:
        return makeMatcher(hasFinderTags);
    case FindTags::HasNoFinderTags:
        return makeMatcher(std::not_fn(hasFinderTags));
    case FindTags::HasKeywords:
        return makeMatcher(hasKeywords);
    case FindTags::HasNoKeywords:
        return makeMatcher(std::not_fn(hasKeywords));
    default:
        return nullptr;
    }
}

RowMatcherRef makePeopleMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // Builds the pattern once for the row; the matcher keeps its own copy and compares it with
    // each person's line.
    const auto one = [&](quint16 comparison) {
        return makeMatcher(
            [name = TextPattern(row.value, comparison, settings.letters())](const FindItem &item) {
                return linesOf(iptcList(item, IptcText::Persons)).anyMatches(name);
            });
    };
    const auto anybody = [](const FindItem &item) {
        return !iptcList(item, IptcText::Persons).bytes.isEmpty();
    };
    switch (row.comparison) {
    case FindPeople::OneIs:
        return one(FindText::Is);
    case FindPeople::OneContains:
        return one(FindText::Contains);
    case FindPeople::NoneIs:
        return makeNoEntryMatcher(one(FindText::Is));
    case FindPeople::NoneContains:
        return makeNoEntryMatcher(one(FindText::Contains));
    case FindPeople::HasPeople:
        return makeMatcher(anybody);
    case FindPeople::HasNoPeople:
        // Goes through makeNoEntryMatcher instead of a plain negation, so that items which can't
        // have people aren't reported as lacking them.
        return makeNoEntryMatcher(makeMatcher(anybody));
    default:
        return nullptr;
    }
}

RowMatcherRef makeAnnotationMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // Looks for row.value in the values and ignores the names of the annotations.
    const auto anyValue = [&](quint16 comparison) {
        return makeAnyAnnotationMatcher(
            [wanted = TextPattern(row.value, comparison, settings.letters())](
                QByteArrayView, QByteArrayView value) { return wanted.matches(value); });
    };
    // Here row.value is the name of the annotation. Name and value are tested on the same line, so
    // a fitting value under another name doesn't count.
    const auto named = [&](auto valueFits) {
        return makeAnyAnnotationMatcher(
            [valueFits, wanted = TextPattern(row.value, FindText::Is, settings.letters())](
                QByteArrayView name, QByteArrayView value) {
                return wanted.matches(name) && valueFits(value);
            });
    };
    // Makes the test for the second text, row.value2. The returned lambda owns its pattern, while
    // the helpers themselves refer to the row and must not be kept beyond this call.
    const auto compared = [&](quint16 comparison) {
        return [wanted = TextPattern(row.value2, comparison, settings.letters())](
                   QByteArrayView value) { return wanted.matches(value); };
    };
    const auto saysSomething = [](QByteArrayView value) { return !value.isEmpty(); };
    switch (row.comparison) {
    case FindAnnotation::AnyContains:
        return anyValue(FindText::Contains);
    case FindAnnotation::AnyIs:
        return anyValue(FindText::Is);
    case FindAnnotation::HasAnnotations:
        return makeMatcher(hasAnnotations);
    case FindAnnotation::OneContains:
        return named(compared(FindText::Contains));
    case FindAnnotation::OneDoesntContain: // the first of two texts is the field's name
        // With an empty second text, the first isn't a name but the text that no annotation may
        // contain.
        return makeNoEntryMatcher(
            row.value2.isEmpty() ? anyValue(FindText::Contains) : named(compared(FindText::Contains)));
    case FindAnnotation::OneIs:
        return named(compared(FindText::Is));
    case FindAnnotation::OneIsNot:
        // Also fits an item that has no annotation of this name, since there is nothing that
        // equals the text.
        return makeNoEntryMatcher(named(compared(FindText::Is)));
    case FindAnnotation::BeginsWith:
        return named(compared(FindText::BeginsWith));
    case FindAnnotation::EndsWith:
        return named(compared(FindText::EndsWith));
    case FindAnnotation::IsEmpty:
        // True both for a missing annotation and for one with nothing after the sign, such as
        // "Note=". If the name occurs twice, one value with text is enough to make it false.
        return makeNoEntryMatcher(named(saysSomething));
    case FindAnnotation::NotEmpty:
        return named(saysSomething);
    default:
        return nullptr;
    }
}
