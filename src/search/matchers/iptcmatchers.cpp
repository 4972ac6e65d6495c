// Conditions on what people or a tagging program have written about a file.
#include "search/matchers/metadatamatchers.h"

#include "catalog/records/iptcrecord.h"
#include "search/matchers/civiltime.h"
#include "search/matchers/mediakind.h"
#include "search/text/storedtexts.h"

#include <algorithm>

namespace {
// Links a comparison of the search row to the text it is about. The text is an IptcText code in
// recordTexts but an ItemDetail in the other two tables, so a result must be used with the
// matching reader.
struct TextCondition {
    quint16 comparison;
    quint16 text;
};

// Texts inside the packed record. Keyword is listed too, but makeTextMatcher handles it before it
// looks here.
constexpr TextCondition recordTexts[] = {
    {FindIptc::Caption, IptcText::Caption},
    {FindIptc::CaptionWriter, IptcText::CaptionWriter},
    {FindIptc::Headline, IptcText::Headline},
    {FindIptc::ObjectName, IptcText::ObjectName},
    {FindIptc::Keyword, IptcText::Keywords},
    {FindIptc::Category, IptcText::Category},
    {FindIptc::Author, IptcText::Byline},
    {FindIptc::AuthorTitle, IptcText::BylineTitle},
    {FindIptc::Credit, IptcText::Credit},
    {FindIptc::Source, IptcText::Source},
    {FindIptc::UsageTerms, IptcText::UsageTerms},
    {FindIptc::Instructions, IptcText::Instructions},
    {FindIptc::Location, IptcText::SubLocation},
    {FindIptc::City, IptcText::City},
    {FindIptc::State, IptcText::State},
    {FindIptc::Country, IptcText::Country},
    {FindIptc::Reference, IptcText::TransmissionReference},
    {FindIptc::Copyright, IptcText::CopyrightNotice},
};

// Texts kept in the item's details instead of the packed record. makeAnyMatcher goes through the
// whole table, so a new row is also searched by AnyContains.
constexpr TextCondition iptcDetailTexts[] = {
    {FindIptc::AltText, ItemDetail::AltText},
    {FindIptc::ExtendedDescription, ItemDetail::ExtendedDescription},
    {FindIptc::ContactAddress, ItemDetail::ContactAddress},
    {FindIptc::ContactCity, ItemDetail::ContactCity},
    {FindIptc::ContactState, ItemDetail::ContactState},
    {FindIptc::ContactPostalCode, ItemDetail::ContactPostalCode},
    {FindIptc::ContactCountry, ItemDetail::ContactCountry},
    {FindIptc::ContactPhone, ItemDetail::ContactPhone},
    {FindIptc::ContactEmail, ItemDetail::ContactEmail},
    {FindIptc::ContactWebsite, ItemDetail::ContactWebsite},
};

constexpr TextCondition taggerTexts[] = {
    {FindTagger::Description, ItemDetail::SidecarDescription},
    {FindTagger::Tags, ItemDetail::SidecarTags},
    {FindTagger::Transcription, ItemDetail::SidecarTranscription},
    {FindTagger::Speakers, ItemDetail::SidecarSpeakers},
};

// Empty if the table doesn't have the comparison; the factories use that to try another table or
// to return null.
std::optional<quint16> textOf(std::span<const TextCondition> table, quint16 comparison)
{
    const auto found = std::ranges::find(table, comparison, &TextCondition::comparison);
    return found == table.end() ? std::nullopt : std::optional(found->text);
}

// The test gets the packed record, which is empty if the item has none.
template <typename Test>
RowMatcherRef makeIptcRecordMatcher(Test test)
{
    return makeMatcher([=](const FindItem &item) {
        // The test comes first and may accept an empty record, as the one for priority 0 can.
        // canHaveRecord then keeps out items that couldn't have a record at all.
        return test(item.field(ItemField::Iptc)) && canHaveRecord(item, ItemField::Iptc);
    });
}

// Collects the texts of the packed record and of the details and matches them as one set, so the
// pattern isn't tied to a single field.
RowMatcherRef makeAnyMatcher(const FieldPattern &pattern)
{
    return makeMatcher([=](const FindItem &item) {
        StoredTexts texts;
        texts.addIptc(item.field(ItemField::Iptc));
        // Kept in a variable so that views into the details stay valid until the match below is
        // done.
        const ItemDetails details = item.details();
        for (const TextCondition &condition : iptcDetailTexts)
            texts.add({details.view(condition.text)});
        // A pattern may also accept an empty set. That counts only for items that could have had a
        // record.
        return pattern.matchesTogether(texts.all())
            && (!texts.isEmpty() || canHaveRecord(item, ItemField::Iptc));
    });
}

// Tries keywords first, then the other texts of the packed record, then the details. A comparison
// found nowhere gives null.
RowMatcherRef makeTextMatcher(const findQueryRow &row, const FieldPattern &pattern)
{
    if (row.comparison == FindIptc::Keyword) {
        // Decided once for the row: "Animals|Dogs" is also looked up in the hierarchical keywords,
        // plain "Dogs" isn't.
        return makeIptcRecordMatcher([=, isPath = row.value.contains('|')](QByteArrayView packed) {
            // A whole pattern has to be compared with one keyword at a time; for others the list
            // can stay in one piece.
            StoredTexts keywords(pattern.isWhole() ? StoredTexts::ByLine : StoredTexts::Whole);
            keywords.addList(iptcTextOf(packed, IptcText::Keywords));
            if (isPath)
                keywords.addList(iptcTextOf(packed, IptcText::HierarchicalKeywords));
            return pattern.matchesTogether(keywords.all());
        });
    }
    if (const std::optional<quint16> index = textOf(recordTexts, row.comparison)) {
        return makeIptcRecordMatcher([=](QByteArrayView packed) {
            return pattern.matches(iptcTextOf(packed, IptcText::Code(*index)));
        });
    }
    const std::optional<quint16> tag = textOf(iptcDetailTexts, row.comparison);
    return tag ? makeDetailMatcher(*tag, pattern) : nullptr;
}

// `wanted` is minutesSince1904(row), which is too slow to compute for every item.
bool dateFits(TMTime date, const findQueryRow &row, quint32 wanted)
{
    // Before and after compare minutes and exclude the wanted minute itself. The other two
    // comparisons work on calendar days and don't use `wanted`.
    switch (row.comparison) {
    case FindIptc::DateBefore:
        return minutesSince1904(date) < wanted;
    case FindIptc::DateAfter:
        return minutesSince1904(date) > wanted;
    case FindIptc::DateIs:
        return CivilTime::of(date).day == CivilTime::of(row.packedDate, row.catalogMinutes).day;
    default:
        // This is DateIsAnyYear, the one remaining comparison that makeIptcMatcher sends here.
        return CivilTime::of(date).isSameDayOfYear(CivilTime::of(row.packedDate, row.catalogMinutes));
    }
}
}

RowMatcherRef makeRatingMatcher(const findQueryRow &row, const FindSettings &)
{
    // Indexed by row.comparison, so the order must follow the values of the comparison: 2 gives
    // Less. From 4 on there is no relation and no matcher.
    constexpr Relation relations[] = {Relation::Is, Relation::IsNot, Relation::Less, Relation::More};
    if (row.comparison >= std::size(relations))
        return nullptr;
    return makeIptcRecordMatcher(
        [relation = relations[row.comparison], stars = row.number](
            QByteArrayView packed) { return holds(iptcGetRating(packed), relation, stars); });
}

RowMatcherRef makeIptcMatcher(const findQueryRow &row, const FindSettings &settings)
{
    const FieldPattern pattern(row.value, settings.letters());
    switch (row.comparison) {
    case FindIptc::AnyContains:
        return makeAnyMatcher(pattern);
    case FindIptc::DateIs:
    case FindIptc::DateBefore:
    case FindIptc::DateAfter:
    case FindIptc::DateIsAnyYear:
        // The row is captured as a copy, because the matcher outlives the reference, and `wanted`
        // is computed once along with it.
        return makeIptcRecordMatcher([row, wanted = minutesSince1904(row)](QByteArrayView packed) {
            const std::optional<iptcFullData> record = iptcFullData::decodeNumbers(packed);
            // A date of 0 means that none is set. Without this check, DateBefore would find items
            // without a date.
            return record && record->dateCreated != 0 && dateFits(record->dateCreated, row, wanted);
        });
    case FindIptc::PriorityIs:
        return makeIptcRecordMatcher([priority = row.number](QByteArrayView packed) {
            const std::optional<iptcFullData> record = iptcFullData::decodeNumbers(packed);
            // A record that can't be decoded counts as priority 0.
            return (record ? record->urgency : 0) == priority;
        });
    case FindIptc::HasIptc:
        return makeMatcher([](const FindItem &item) { return !item.field(ItemField::Iptc).isEmpty(); });
    // Not the exact opposite of HasIptc: a folder without a record fits neither of them.
    case FindIptc::HasNoXmp:
        return makeMatcher([](const FindItem &item) {
            return !item.record().isFolder() && item.field(ItemField::Iptc).isEmpty();
        });
    default:
        return makeTextMatcher(row, pattern);
    }
}

RowMatcherRef makeTaggerMatcher(const findQueryRow &row, const FindSettings &settings)
{
    const std::optional<quint16> tag = textOf(taggerTexts, row.comparison);
    if (!tag)
        return nullptr;
    // The details are a temporary that lives until the end of the full expression, so the view is
    // valid while the pattern reads it. Storing the view for later would leave it dangling.
    return makeMatcher([tag, pattern = TextPattern(row.value, FindText::Contains, settings.letters())](
                           const FindItem &item) { return pattern.matches(item.details().view(*tag)); });
}
