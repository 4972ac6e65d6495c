/*
 * Tests how search conditions treat items that lack metadata. The fixture's catalog has five
 * entries without any fields; its tests turn kinds and comparisons into rows, run them through
 * found and compare the joined names. One test walks the comparison numbers of all kinds, the
 * other tries prefixes on text fields. The last test works without the fixture: it hands three
 * items straight to matchesAt, with a condition and then its opposite, and expects the two results
 * to split the items between them.
 */
#include "metadatarows.h"

#include "catalog/media/mediainfo.h"
#include "catalog/records/exifvalues.h"
#include "catalog/records/iptcrecord.h"
#include "search/query/findvocabulary.h"

#include <gtest/gtest.h>

namespace {
// A condition for a value that no file here has.
findQueryRow rowOf(quint16 kind, quint16 comparison, const QString &text = "qq")
{
    // The caller doesn't know which operand a comparison reads, so both texts, number, date and
    // ratio are all filled. textRow comes first because the other fields are set on the row it
    // returns.
    findQueryRow row = textRow(kind, comparison, text);
    row.value2 = "qq";
    row.number = 1;
    row.packedDate = convNSDateToTMLongDateTime(civil(2020, 5, 17));
    row.ratioNumerator = row.ratioDenominator = 1;
    return row;
}

// Files of which only the names are known.
class MissingValues : public testing::Test {
protected:
    MissingValues()
    {
        catalogs.add(
            "Disk", {{"box/", 0}, {"photo.jpg", 0}, {"film.mov", 0}, {"song.mp3", 0}, {"note.pages", 0}});
    }
    // Names come in the order in which find returns them, here that of the constructor's list, so
    // an expected string must keep this order. No match gives an empty string.
    std::string found(const findQueryRow &row) const { return catalogs.find(row).join(' ').toStdString(); }

    FindCatalogs catalogs;
};
}

TEST_F(MissingValues, CountAsEmptyWhereThatMakesSense)
{
    // media holds the two entries that photo and video conditions apply to. A negative condition
    // on rating or people thus leaves out the folder, the song and the note, although these have
    // no rating or people either.
    const std::string all = "box photo.jpg film.mov song.mp3 note.pages", media = "photo.jpg film.mov";
    // All other comparisons find nothing.
    const std::map<std::pair<quint16, quint16>, std::string> expected = {
        {{FindKind::AnyText, FindText::IsNot}, all},
        {{FindKind::AnyText, FindText::DoesntContain}, all},
        {{FindKind::Kind, FindChoice::Is}, media + " song.mp3"},
        {{FindKind::Kind, FindChoice::IsNot}, "box note.pages"},
        {{FindKind::Name, FindText::IsNot}, all},
        {{FindKind::Name, FindText::DoesntContain}, all},
        {{FindKind::Rating, FindRating::IsNot}, media},
        {{FindKind::Rating, FindRating::Less}, media},
        {{FindKind::Tags, FindTags::NoneIs}, all},
        {{FindKind::Tags, FindTags::NoneContains}, all},
        {{FindKind::Tags, FindTags::HasNoTags}, all},
        {{FindKind::Tags, FindTags::HasNoFinderTags}, all},
        {{FindKind::Tags, FindTags::HasNoKeywords}, all},
        {{FindKind::People, FindPeople::NoneIs}, media},
        {{FindKind::People, FindPeople::NoneContains}, media},
        {{FindKind::People, FindPeople::HasNoPeople}, media},
        {{FindKind::Annotations, FindAnnotation::OneDoesntContain}, media},
        {{FindKind::Annotations, FindAnnotation::OneIsNot}, media},
        {{FindKind::Annotations, FindAnnotation::IsEmpty}, media},
        {{FindKind::Photo, FindPhoto::HasNoPreview}, all},
        {{FindKind::Iptc, FindIptc::HasNoXmp}, "photo.jpg film.mov song.mp3 note.pages"},
        {{FindKind::Exif, FindExif::Flash}, media}, // flash that didn't fire
        {{FindKind::Exif, FindExif::HasNoDate}, media},
        {{FindKind::Exif, FindExif::HasNoPosition}, media},
        {{FindKind::Video, FindVideo::CodecIsNot}, "film.mov"},
        {{FindKind::Video, FindVideo::FramesPerSecondIsNot}, "film.mov"},
        {{FindKind::Comment, FindText::IsNot}, all},
        {{FindKind::Comment, FindText::DoesntContain}, all},
        {{FindKind::Comment, FindText::HasNoComment}, all},
        {{FindKind::Size, FindAmount::Less}, all},
        {{FindKind::CreationDate, FindDate::IsNot}, all},
        {{FindKind::ModificationDate, FindDate::IsNot}, all},
        {{FindKind::Path, FindPath::DoesntContain}, all},
        {{FindKind::Path, FindPath::DepthIsLess}, "box"},
        {{FindKind::Label, FindChoice::IsNot}, all},
    };
    // If a kind gets a comparison numbered 64 or higher, this limit must grow, or that comparison
    // isn't tried.
    constexpr quint16 moreThanAnyKindHas = 64;
    size_t tested = 0;
    for (quint16 kind = 0; kind <= FindKind::Last; ++kind) {
        for (quint16 comparison = 0; comparison < moreThanAnyKindHas; ++comparison) {
            const QString name = findQueryGetStringFromComparison(kind, comparison);
            // A number without a name is no comparison of this kind. The loop goes on instead of
            // stopping, so that a gap in the numbering doesn't hide the comparisons after it.
            if (name.isNull())
                continue;
            const auto entry = expected.find({kind, comparison});
            tested += entry != expected.end();
            EXPECT_EQ(found(rowOf(kind, comparison)), entry == expected.end() ? "" : entry->second)
                << findQueryGetStringFromKind(kind).toStdString() << ' ' << name.toStdString();
        }
    }
    // The loops reach each key at most once, so equal counts prove that every entry was used.
    // Without this, an entry whose comparison lost its name would be skipped unnoticed.
    EXPECT_EQ(tested, expected.size());
    // rowOf asks for a rating of 1, which finds nothing with Is. Asked for 0, the same comparison
    // finds both media files: no rating counts as 0, which also fits the Less entry above, since 0
    // < 1.
    EXPECT_EQ(found(numberRow(FindKind::Rating, FindRating::Is, 0)), media);
}

TEST_F(MissingValues, MatchTheSpecialPrefixesOfTextFields)
{
    using namespace FindIptc;
    // lacking names the files that a kind applies to and that have no value there, so it differs
    // between Mp3Info and the other two.
    const struct {
        quint16 kind;
        std::vector<quint16> comparisons;
        std::string lacking;
    } fields[] = {
        {FindKind::Mp3Info, {0, 1, 2, 3, 4, 5, 6, 7}, "film.mov song.mp3"},
        {FindKind::Iptc,
            {AnyContains, Caption, CaptionWriter, Headline, ObjectName, Keyword, Category, Author,
                AuthorTitle, Credit, Source, UsageTerms, AltText, ExtendedDescription, Instructions, Location,
                City, State, Country, Reference, Copyright, ContactEmail},
            "photo.jpg film.mov"},
        {FindKind::Exif, {0, 2, 3, 4, 5, 6, 7}, "photo.jpg film.mov"},
    };
    for (const auto &[kind, comparisons, lacking] : fields) {
        for (const quint16 comparison : comparisons) {
            // A missing value satisfies these three forms and fails the two below. With "!=qq" the
            // absent text differs from "qq", so the file is found; with "==qq" it isn't.
            for (const char *text : {"##", "!!qq", "!=qq"})
                EXPECT_EQ(found(rowOf(kind, comparison, text)), lacking) << kind << ' ' << comparison << text;
            for (const char *text : {"@@", "==qq"})
                EXPECT_EQ(found(rowOf(kind, comparison, text)), "") << kind << ' ' << comparison << text;
        }
    }
}

// A photo or video matches either a condition or its opposite, whatever values it has.
TEST(Opposites, NeverMatchTheSameItemAndMissNone)
{
    const iptcFullData anna = {.rating = 3,
        .persons = "Anna\nTom",
        .customFields = "Client=Acme\nJob=qq",
        .hierarchicalKeywords = "Anna|Acme"};
    ItemDetails details;
    details.setDecimal(ItemDetail::FramesPerSecond, 25);
    // bare.mov has no fields, while empty.mov has Iptc and Exif records without the values
    // searched for; both must give the same answers. anna.mov has something for each condition:
    // its label 3 sits in the flags, shifted by LabelShift, and since its Finder tag is Tom, the
    // tag conditions for "anna" and "cm" rely on its keywords.
    const std::vector<FindableItem> items = {
        file("bare.mov", {}),
        file("empty.mov",
            {{ItemField::Iptc, iptcGetEmptyData()}, {ItemField::Exif, exifDataRecord{1}.encode()}}),
        {"anna.mov", 3, ItemFlag::HasComment | 3 << ItemFlag::LabelShift,
            {{ItemField::Iptc, anna.encode()}, {ItemField::FinderTags, "Tom"}, {ItemField::Comment, "Anna"},
                {ItemField::MediaInfo,
                    tmMediaInfo{MediaType::QuickTime, 9, 0, 25, ItemClass::code("avc1")}.encode()},
                {ItemField::Details, details.encode()}},
            civil(2021, 3, 7), civil(2021, 3, 7)},
    };
    // For annotations, value is the annotation's name and second its content: "client" with "acme"
    // matches the line Client=Acme, as case doesn't count.
    const auto text = [](quint16 kind, quint16 comparison, const QString &value, const QString &second = {}) {
        findQueryRow row = textRow(kind, comparison, value);
        row.value2 = second;
        return row;
    };
    const QDateTime day = civil(2021, 3, 7);
    const std::pair<findQueryRow, quint16> pairs[] = {
        // a condition and the opposite comparison
        {text(FindKind::AnyText, FindText::Is, "anna"), FindText::IsNot},
        {text(FindKind::AnyText, FindText::Contains, "nn"), FindText::DoesntContain},
        {text(FindKind::Name, FindText::Is, "anna.mov"), FindText::IsNot},
        {text(FindKind::Name, FindText::Contains, "nn"), FindText::DoesntContain},
        {text(FindKind::Comment, FindText::Is, "anna"), FindText::IsNot},
        {text(FindKind::Comment, FindText::Contains, "nn"), FindText::DoesntContain},
        {text(FindKind::Comment, FindText::HasComment, ""), FindText::HasNoComment},
        {numberRow(FindKind::Label, FindChoice::Is, 3), FindChoice::IsNot},
        {numberRow(FindKind::Rating, FindRating::Is, 3), FindRating::IsNot},
        {text(FindKind::Tags, FindTags::OneIs, "anna"), FindTags::NoneIs},
        {text(FindKind::Tags, FindTags::OneContains, "cm"), FindTags::NoneContains},
        {text(FindKind::Tags, FindTags::HasTags, ""), FindTags::HasNoTags},
        {text(FindKind::Tags, FindTags::HasFinderTags, ""), FindTags::HasNoFinderTags},
        {text(FindKind::People, FindPeople::OneIs, "tom"), FindPeople::NoneIs},
        {text(FindKind::People, FindPeople::OneContains, "nn"), FindPeople::NoneContains},
        {text(FindKind::People, FindPeople::HasPeople, ""), FindPeople::HasNoPeople},
        {text(FindKind::Annotations, FindAnnotation::OneIs, "client", "acme"), FindAnnotation::OneIsNot},
        {text(FindKind::Annotations, FindAnnotation::OneContains, "client", "cm"),
            FindAnnotation::OneDoesntContain},
        {text(FindKind::Annotations, FindAnnotation::NotEmpty, "client"), FindAnnotation::IsEmpty},
        {text(FindKind::Video, FindVideo::CodecIs, "avc1"), FindVideo::CodecIsNot},
        {numberRow(FindKind::Video, FindVideo::FramesPerSecondIs, 25), FindVideo::FramesPerSecondIsNot},
        {dateRow(FindKind::CreationDate, FindDate::Is, day), FindDate::IsNot},
        {dateRow(FindKind::ModificationDate, FindDate::Is, day), FindDate::IsNot},
    };
    // row is a copy, because pairs is const and the comparison is replaced below while kind and
    // operands stay the same.
    for (auto [row, opposite] : pairs) {
        EXPECT_EQ(matchesAt({}, row, items), "anna.mov") << row.kind << ' ' << row.comparison;
        row.comparison = opposite;
        EXPECT_EQ(matchesAt({}, row, items), "bare.mov empty.mov") << row.kind << ' ' << opposite;
    }
}
