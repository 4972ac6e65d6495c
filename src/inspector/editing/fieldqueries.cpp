/*
 * Builds search queries from what a field shows. A query starts in all catalogs without
 * conditions, and the functions here add one to it: for a text, for an annotation's name and text,
 * or for tags and people. buildQueryForTag() chooses by the field's tag, and canBeSearched() tells
 * beforehand whether it will find a condition to add. The table that valueFinds() hands out works
 * differently: its entries pair a field and a menu title with a function that adds the condition
 * for one item's value.
 */
#include "inspector/editing/fieldqueries.h"

#include "core/text/textformats.h"
#include "inspector/editing/editing.texts.h"

using Tag = VXInspectorFieldTag;

findQueryRecord queryInAllCatalogs()
{
    return findPrepareFindQuery(FindSource::All, false, false, true);
}

findQueryRecord queryForText(quint16 kind, quint16 comparison, const QString &text)
{
    findQueryRecord query = queryInAllCatalogs();
    findAddStringParamToQuery(query, kind, comparison, text);
    return query;
}

findQueryRecord queryForAnnotation(const QString &name, quint16 comparison, const QString &text)
{
    findQueryRecord query = queryInAllCatalogs();
    // A null text is passed on as an empty one, so the condition gets a text in both cases.
    findAddTwoStringParamToQuery(
        query, FindKind::Annotations, comparison, name, text.isNull() ? QString("") : text);
    return query;
}

namespace {
// Tags and people have their own comparisons for "none" and "some".
findQueryRecord queryForWords(
    quint16 kind, quint16 none, quint16 some, quint16 contains, const QString &searchString)
{
    // The two markers become comparisons of their own here. For tags, "##" gives HasNoFinderTags
    // and "@@" gives HasFinderTags, both with the number 0, while "red" gives OneContains with the
    // text "red".
    const bool isForNone = searchString == "##";
    if (!isForNone && searchString != "@@")
        return queryForText(kind, contains, searchString);
    findQueryRecord query = queryInAllCatalogs();
    findAddIntegerParamToQuery(query, kind, isForNone ? none : some, 0);
    return query;
}
}

findQueryRecord buildQueryForTag(Tag tag, const QString &searchString)
{
    if (tag == Tag::FinderTags)
        return queryForWords(FindKind::Tags, FindTags::HasNoFinderTags, FindTags::HasFinderTags,
            FindTags::OneContains, searchString);
    if (tag == Tag::People)
        return queryForWords(FindKind::People, FindPeople::HasNoPeople, FindPeople::HasPeople,
            FindPeople::OneContains, searchString);
    // For these fields, the markers stay in the text, and the search engine reads them.
    const InspectorField *field = fieldWithTag(tag);
    return field && field->findComparison ? queryForText(FindKind::Iptc, *field->findComparison, searchString)
                                          : queryInAllCatalogs();
}

bool canBeSearched(Tag tag)
{
    // Must accept the same tags for which buildQueryForTag() adds a condition. Otherwise a search
    // would be offered whose query has none, or a working one would be held back.
    const InspectorField *field = fieldWithTag(tag);
    return tag == Tag::FinderTags || tag == Tag::People || (field && field->findComparison);
}

namespace {
using Query = findQueryRecord &;
using Item = const VextalItem &;
using Words = const QString &;

// Kind and comparison are template arguments because addRow is a plain function pointer, which
// can't carry captured values.
template <quint16 kind, quint16 comparison>
void byText(Query query, Item, Words text)
{
    findAddStringParamToQuery(query, kind, comparison, text);
}

template <StringType::Code type>
QString textOf(Item item, Words)
{
    return item.stringForType(type);
}

// A tag can occur twice: ExifDate is listed once for the day and once for the minute, so whoever
// looks for a tag must not stop at the first match. Dates and sizes are taken from the item, so
// the text that people see is never parsed for them.
constexpr ValueFind table[] = {
    {Tag::SongTitle, Text::FindSongTitle, nullptr, byText<FindKind::Mp3Info, FindMp3::Title>},
    {Tag::Album, Text::FindAlbum, nullptr, byText<FindKind::Mp3Info, FindMp3::Album>},
    {Tag::Artist, Text::FindArtist, nullptr, byText<FindKind::Mp3Info, FindMp3::Artist>},
    {Tag::Genre, Text::FindGenre, nullptr, byText<FindKind::Mp3Info, FindMp3::Genre>},
    {Tag::Composer, Text::FindComposer, nullptr, byText<FindKind::Mp3Info, FindMp3::Composer>},
    {Tag::Isrc, Text::FindIsrc, nullptr, byText<FindKind::Mp3Info, FindMp3::IsrcIs>},
    {Tag::Checksum, Text::FindFileCheck, nullptr, byText<FindKind::Checksum, FindText::Is>},
    {Tag::Codec, Text::FindCodec, nullptr, byText<FindKind::Video, FindVideo::CodecIs>},
    {Tag::CameraModel, Text::FindCapturedWith, nullptr, byText<FindKind::Exif, FindExif::Camera>},
    {Tag::CameraMaker, Text::FindCapturedWith, nullptr, byText<FindKind::Exif, FindExif::Maker>},
    {Tag::Lens, Text::FindCapturedWith, nullptr, byText<FindKind::Exif, FindExif::LensName>},
    {Tag::ImageId, Text::FindImageID, nullptr, byText<FindKind::Exif, FindExif::UniqueId>},
    {Tag::Year, Text::FindYear, nullptr,
        [](Query query, Item, Words text) {
            // A text that isn't a number becomes the year 0.
            findAddIntegerParamToQuery(query, FindKind::Mp3Info, FindMp3::YearIs, text.toInt());
        }},
    {Tag::Created, Text::FindCreatedOn, textOf<StringType::CreatedDay>,
        [](Query query, Item item, Words) {
            findAddDateParamToQuery(query, FindKind::CreationDate, FindDate::Is, item.creationDate());
        }},
    {Tag::Modified, Text::FindModifiedOn, textOf<StringType::ModifiedDay>,
        [](Query query, Item item, Words) {
            findAddDateParamToQuery(query, FindKind::ModificationDate, FindDate::Is, item.modificationDate());
        }},
    {Tag::Size, Text::FindSize,
        [](Item item, Words) { return PMRStringMakeFullSizeString(item.size().value_or(0)); },
        [](Query query, Item item, Words) {
            // An unknown size counts as 0 here and in the menu text above, so both name the same
            // value.
            findAddIntegerParamToQuery(
                query, FindKind::Size, FindAmount::Same, qint64(item.size().value_or(0)));
        }},
    {Tag::ExifDate, Text::FindCapturedOn, [](Item item, Words) { return item.EXIFDateNoTimeString(); },
        [](Query query, Item item, Words) {
            findAddDateParamToQuery(query, FindKind::Exif, FindExif::CreatedIs, item.EXIFCrDate());
        }},
    {Tag::ExifDate, Text::FindCapturedOn, [](Item item, Words) { return item.EXIFDateString(); },
        [](Query query, Item item, Words) {
            findAddDateParamToQuery(query, FindKind::Exif, FindExif::CreatedAtMinute, item.EXIFCrDate());
        }},
    {Tag::CaptureFrameRate, Text::FindWithCaptureRate, nullptr,
        [](Query query, Item, Words) {
            findAddIntegerParamToQuery(query, FindKind::Video, FindVideo::HasCaptureRate, 0);
        }},
};
}

std::span<const ValueFind> valueFinds()
{
    // The table has static storage, so the span stays valid while the program runs.
    return table;
}
