/*
 * Tells for each kind of condition how much must be learned about a file on disk before it can be
 * judged: its name, its facts or what readers find inside. For the last it also names the readers
 * that are worth running. Some conditions can be settled early, because reading the contents only
 * adds values.
 */
#include "search/live/liverows.h"

#include "catalog/records/catalogprefs.h"
#include "search/text/textpattern.h"

#include <algorithm>

namespace {
const std::vector<ReaderStep> everyMedium{ReaderStep::Photo, ReaderStep::Movie, ReaderStep::Song};

bool isAmong(qint64 value, std::initializer_list<qint64> values)
{
    return std::ranges::find(values, value) != values.end();
}

LiveRow liveTagsRow(quint16 comparison)
{
    using namespace FindTags;
    if (isAmong(comparison, {HasFinderTags, HasNoFinderTags}))
        return {LiveStage::Facts};
    LiveRow row{LiveStage::Contents, everyMedium}; // keywords count as tags
    // Keywords can only add to the tags. If a tag already contains the wanted word, the answer
    // stays true; for a comparison such as NoneContains it stays false. The opposite answers
    // remain open until the file is read. Whether there are keywords can't be told from Finder
    // tags, so those two get no early answer.
    if (!isAmong(comparison, {HasKeywords, HasNoKeywords}))
        row.finalAnswer = !isAmong(comparison, {NoneIs, NoneContains, HasNoTags});
    return row;
}
}

std::optional<LiveRow> liveRowFor(const findQueryRow &row)
{
    using enum LiveStage;
    using enum ReaderStep;
    const quint16 comparison = row.comparison;
    switch (row.kind) {
    case FindKind::Name:
        return LiveRow{Name};
    case FindKind::Kind:
        // Whether a file is an alias isn't known from its name, unlike the other kinds.
        return LiveRow{row.number == FindFileKind::Alias ? Facts : Name};
    case FindKind::Size:
    case FindKind::CreationDate:
    case FindKind::ModificationDate:
    case FindKind::Comment:
        return LiveRow{Facts};
    case FindKind::Label:
        // With this setting, a label can also come from inside the file, so the facts aren't
        // enough.
        return Prefs::readColorLabels.get() ? LiveRow{Contents, everyMedium} : LiveRow{Facts};
    case FindKind::Tags:
        return liveTagsRow(comparison);
    case FindKind::AnyText:
        // True for a positive comparison: text that was found stays found. For a negated one this
        // is false, as one match is enough to refuse the file.
        return LiveRow{Contents, {Photo, Movie, Song, Text}, positiveComparison(comparison) == comparison};
    case FindKind::Content:
        return LiveRow{Contents, {Photo, Text}}; // photos include PDF files
    case FindKind::Duration:
    case FindKind::Mp3Info:
        return LiveRow{Contents, {Song, Movie}};
    case FindKind::Photo:
        if (isAmong(comparison, {FindPhoto::HasPreview, FindPhoto::HasNoPreview}))
            return {}; // only catalogs have previews
        return LiveRow{Contents, {Photo, Movie}};
    case FindKind::Resolution:
    case FindKind::Exif:
        return LiveRow{Contents, {Photo, Movie}};
    case FindKind::Video:
        return LiveRow{Contents, {Movie}};
    case FindKind::Rating:
    case FindKind::People:
    case FindKind::Annotations:
    case FindKind::Iptc:
    case FindKind::VeridaneTagger:
        return LiveRow{Contents, everyMedium};
    default:
        return {};
    }
}
