#include "search/live/liverows.h"

#include "search/text/textpattern.h"

#include <algorithm>

namespace {
bool isAmong(qint64 value, std::initializer_list<qint64> values)
{
    return std::ranges::find(values, value) != values.end();
}

std::optional<LiveRow> rowIf(bool counts, LiveRow row)
{
    return counts ? std::optional(std::move(row)) : std::nullopt;
}

std::optional<LiveRow> liveTagsRow(quint16 comparison)
{
    using namespace FindTags;
    if (isAmong(comparison, {HasFinderTags, HasNoFinderTags}))
        return LiveRow{LiveStage::Facts};
    LiveRow row{LiveStage::Contents, {ReaderStep::Photo, ReaderStep::Movie}}; // keywords count as tags
    row.finalAnswer = !isAmong(comparison, {NoneIs, NoneContains, HasNoTags});
    return rowIf(isAmong(comparison, {OneIs, OneContains, NoneIs, NoneContains, HasTags, HasNoTags}), row);
}

bool isLiveOfSongs(quint16 comparison)
{
    using namespace FindMp3;
    return isAmong(comparison,
        {Title, Artist, Album, Comment, CreatedBy, Genre, Composer, BitRateIs, BitRateAtMost, BitRateAtLeast,
            YearIs, YearBefore, YearAfter});
}

bool isLiveOfPhotos(quint16 comparison)
{
    using namespace FindPhoto;
    return isAmong(comparison,
        {IsLandscape, IsPortrait, IsSquare, HeightMore, HeightLess, HeightIs, WidthMore, WidthLess, WidthIs,
            BlackAndWhite, Bits8, Bits16, Bits24});
}

bool isLiveOfIptc(quint16 comparison)
{
    using namespace FindIptc;
    return isAmong(comparison,
        {AnyContains, Caption, CaptionWriter, Headline, ObjectName, Keyword, Category, Author, AuthorTitle,
            Credit, Source, Instructions, DateIs, DateBefore, DateAfter, City, State, Country, Reference,
            Copyright, PriorityIs, HasIptc});
}

bool isLiveOfExif(quint16 comparison)
{
    using namespace FindExif;
    return isAmong(comparison,
        {AnyContains, Flash, Iso, IsoLower, IsoHigher, CreatedIs, CreatedBefore, CreatedAfter,
            CreatedAtMinute, ExposureIs, ExposureLess, ExposureMore, FStopIs, FStopLess, FStopMore,
            FocalLengthIs, FocalLengthLess, FocalLengthMore, HasExif});
}
}

std::optional<LiveRow> liveRowFor(const findQueryRow &row)
{
    using enum LiveStage;
    using enum ReaderStep;
    const quint16 comparison = row.comparison;
    switch (row.kind) {
    case FindKind::Name:
        return rowIf(comparison <= FindText::DoesntContain, {Name});
    case FindKind::Kind:
        return rowIf(!isAmong(row.number, {FindFileKind::DiskImage, FindFileKind::Email}),
            {row.number == FindFileKind::Alias ? Facts : Name});
    case FindKind::Size:
        return rowIf(comparison <= FindAmount::More, {Facts});
    case FindKind::CreationDate:
    case FindKind::ModificationDate:
        return rowIf(comparison <= FindDate::IsAfter, {Facts});
    case FindKind::Label:
    case FindKind::Comment:
        return LiveRow{Facts};
    case FindKind::Tags:
        return liveTagsRow(comparison);
    case FindKind::AnyText:
        return LiveRow{Contents, {Photo, Movie, Song, Text}, positiveComparison(comparison) == comparison};
    case FindKind::Duration:
        return rowIf(comparison <= FindAmount::More, {Contents, {Song, Movie}});
    case FindKind::Mp3Info:
        return rowIf(isLiveOfSongs(comparison), {Contents, {Song, Movie}});
    case FindKind::Photo:
        return rowIf(isLiveOfPhotos(comparison), {Contents, {Photo}});
    case FindKind::Iptc:
        return rowIf(isLiveOfIptc(comparison), {Contents, {Photo, Movie}});
    case FindKind::Exif:
        return rowIf(isLiveOfExif(comparison), {Contents, {Photo, Movie}});
    default:
        return {};
    }
}
