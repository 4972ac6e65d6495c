/*
 * Checks how search conditions read the metadata of items in a catalog, from texts, tags and
 * people to IPTC, EXIF, songs, photos and videos. The helpers at the top encode records into an
 * item's fields, and Rows builds conditions of one kind in a short form. A test adds such items to
 * a catalog and lists, for each condition, the names that it must find. Many cases separate an
 * item without a record from one whose record is empty, since conditions such as "has no keywords"
 * treat the two differently. Dates that depend on today are tested with a fixed present.
 */
#include "findcatalogs.h"

#include "catalog/exifvalues.h"
#include "catalog/id3record.h"
#include "catalog/iptcrecord.h"
#include "catalog/itemdetails.h"
#include "catalog/mediainfo.h"
#include "catalog/token.h"
#include "core/bytes.h"
#include "core/preferences.h"

#include <QPointF>
#include <QSize>
#include <QtMath>
#include <gtest/gtest.h>

namespace {
using Fields = QMap<quint32, QByteArray>;

// The name doubles as the path, so it is also what the expected lists show. Whatever is not set
// here keeps its default.
FindableItem file(const QString &name, const Fields &fields, quint32 flags = 0)
{
    return {.path = name, .flags = flags, .fields = fields};
}

// The keys are ItemDetail numbers, and the result is the encoded form that goes into
// ItemField::Details.
QByteArray detailTexts(const QMap<quint16, QString> &texts)
{
    ItemDetails details;
    for (auto text = texts.begin(); text != texts.end(); ++text)
        details.setText(text.key(), *text);
    return details.encode();
}

// Texts are put on top of a record that may already hold a rating, people or dates. The access
// with at() throws for a key outside the array instead of writing past its end.
QByteArray iptc(const QMap<int, QString> &texts, iptcFullData record = {})
{
    for (auto text = texts.begin(); text != texts.end(); ++text)
        record.texts.at(size_t(text.key())) = *text;
    const QByteArray packed = record.encode();
    // An empty record would encode to null, which could not be told from having no IPTC at all.
    // The explicit empty data keeps the item "empty" different from "none" in the tests below.
    return packed.isNull() ? iptcGetEmptyData() : packed;
}

// The upper 16 bits take the width and the lower 16 the height, so 480 by 640 becomes 0x01E00280.
// Both must fit into 16 bits.
QByteArray picture(quint16 type, quint32 width, quint32 height, quint16 depth = 0)
{
    return tmMediaInfo{type, depth, width << 16 | height}.encode();
}

// Turns a date into the form that the IPTC and EXIF records store.
TMTime minutes(const QDateTime &date)
{
    return convCFDateRefToTamblorTime(date);
}

// The rows of one kind.
struct Rows {
    // The kind is the only state. The call operators pick the form of the value from its type, so
    // a table can write row(Iso, 100) or row(Camera, "z1") alike.
    quint16 kind;
    // For comparisons that need no value; the 0 is just a filler.
    findQueryRow operator()(quint16 comparison) const { return numberRow(kind, comparison, 0); }
    // A literal 0, as in row(Flash, 0), lands here because int is an exact match, and not in the
    // overload for texts.
    findQueryRow operator()(quint16 comparison, int number) const
    {
        return numberRow(kind, comparison, number);
    }
    findQueryRow operator()(quint16 comparison, const QDateTime &date) const
    {
        return dateRow(kind, comparison, date);
    }
    // The second text is the other half of conditions that have two, such as the name and the
    // value of an annotation.
    findQueryRow operator()(quint16 comparison, const QString &text, const QString &second = {}) const
    {
        findQueryRow row = textRow(kind, comparison, text);
        row.value2 = second;
        return row;
    }
};
}

TEST(MetadataMatchers, AnyText)
{
    FindCatalogs catalogs;
    exifDataRecord exif;
    // The strings are told apart by position: the second is the maker and the third the camera.
    exif.exifStrings = {"", "Zürich Optik", "Model"};
    // In Mac Roman the byte 0x9A is "ö". The letter is swapped in after encoding, so the record
    // holds old text that is not valid UTF-8 and must still be found as "björk".
    QByteArray oldSong = mp3CompressedTags{.title = "Bjork"}.encode().replace('o', '\x9A');
    oldSong[41] = 0;
    // Each item has "lake" in another place, or in none that counts. "hidden" has the word only in
    // its download URL, which this condition does not search.
    catalogs.add("Disk",
        {
            file("lake", {}),
            file("comment", {{ItemField::Comment, "at the lake"}, {ItemField::Version, "9.1"}}),
            file("excerpt", {{ItemField::TextExcerpt, "Lake district"}, {ItemField::Isrc, "DE123"}}),
            file("tags", {{ItemField::FinderTags, "red\nlake"}}),
            file("song", {{ItemField::Id3, mp3CompressedTags{.title = "Swan", .artist = "Lake"}.encode()}}),
            file("old", {{ItemField::Id3, oldSong}}),
            file("iptc",
                {{ItemField::Iptc, iptc({{IptcText::Keywords, "boat\rlake\nsun"}}, {.persons = "Anna"})}}),
            file("exif", {{ItemField::Exif, exif.encode()}}),
            file("details", {{ItemField::Details, detailTexts({{ItemDetail::AltText, "lakes"}})}}),
            file("hidden", {{ItemField::Details, detailTexts({{ItemDetail::DownloadUrl, "lake"}})}}),
        });
    const Rows any = {FindKind::AnyText};
    using namespace FindText;
    // Fields are compared one by one, so "SwanLake" does not match a title next to an artist. Tags
    // and keywords count as separate texts too: "red\nlake" is a match for exactly "lake", whether
    // the separator is a newline or a carriage return. The negative comparisons return just the
    // items that their positive twins leave out. An empty text finds nothing, and "^lake." needs
    // one more character, which "lakes" has and "lake" lacks.
    catalogs.checkEveryComparison({
        {any(Contains, "LAKE"), "lake comment excerpt tags song iptc details"},
        {any(Contains, "zürich"), "exif"},
        {any(Contains, "björk"), "old"},
        {any(Contains, "9.1"), "comment"},
        {any(Contains, "de123"), "excerpt"},
        {any(Contains, "anna"), "iptc"},
        {any(Contains, "SwanLake"), ""},
        {any(Contains, "OptikModel"), ""},
        {any(Contains, "ipt1"), ""},
        {any(Contains, ""), ""},
        {any(BeginsWith, "lake"), "lake excerpt tags song iptc details"},
        {any(EndsWith, "lake"), "lake comment tags song iptc"},
        {any(Is, "lake"), "lake tags song iptc"},
        {any(IsNot, "lake"), "comment excerpt old exif details hidden"},
        {any(DoesntContain, "lake"), "old exif hidden"},
        {any(Regex, "^lake."), "excerpt details"},
    });

    // The preference belongs to the whole process, so it is switched off again, and the last check
    // shows that "zurich" then no longer finds "Zürich".
    VXPrefsManager::singleton().prefSetBOOL(true, "ignoreDiacriticals");
    catalogs.check({{any(Contains, "zurich"), "exif"}});
    VXPrefsManager::singleton().prefSetBOOL(false, "ignoreDiacriticals");
    catalogs.check({{any(Contains, "zurich"), ""}});
}

TEST(MetadataMatchers, TagsPeopleAnnotationsAndRatings)
{
    FindCatalogs catalogs;
    // The note "a=b" contains an equals sign itself. It must come out whole, so a line is split at
    // its first equals sign only.
    const iptcFullData anna = {.rating = 3,
        .persons = "Anna Berg\nTom",
        .customFields = "Client=Acme Ltd\nNote=a=b",
        .hierarchicalKeywords = "Places|Sweden"};
    // Client is there but has no value, and the lines are separated by a carriage return instead
    // of a newline. "Tommy" is near enough to "Tom" to match a part but not the whole name.
    const iptcFullData tom = {.rating = 5, .persons = "Tommy", .customFields = "Client=\rJob=Acme"};
    // "none" has no fields, "empty" has an IPTC record without content, and "tagged" has Finder
    // tags but no IPTC. Conditions that need a record can be told from those that need only an
    // item.
    catalogs.add("Disk",
        {
            file("none", {}),
            file("empty", {{ItemField::Iptc, iptc({})}}),
            file("tagged", {{ItemField::FinderTags, "Red\nWork"}}),
            file("anna", {{ItemField::Iptc, iptc({{IptcText::Keywords, "Sweden\nwork"}}, anna)}}),
            file("tom",
                {{ItemField::FinderTags, "Red"},
                    {ItemField::Iptc, iptc({{IptcText::Keywords, "homework"}}, tom)}}),
        });
    // Four kinds share one set of items, because they draw on the same IPTC record, the tags on
    // Finder tags as well.
    const Rows tags = {FindKind::Tags}, people = {FindKind::People}, notes = {FindKind::Annotations},
               rating = {FindKind::Rating};
    // "None is" leaves out items without any tags, so "work" gives just tom, whose "homework" is
    // another word. A keyword path matches by each part and across the bar, as "ces|swe" shows.
    // For people, an empty record is enough to count as having none, but an item without a record
    // is not. Annotation searches look at values, so "client" as a value finds nothing, and a
    // missing client counts as empty. A record without a rating counts as 0: it is below 3 and is
    // not 3.
    catalogs.checkEveryComparison({
        {tags(FindTags::OneIs, "work"), "tagged anna"},
        {tags(FindTags::OneIs, "places"), "anna"},
        {tags(FindTags::OneIs, "sweden"), "anna"},
        {tags(FindTags::OneContains, "work"), "tagged anna tom"},
        {tags(FindTags::OneContains, "ces|swe"), "anna"},
        {tags(FindTags::NoneIs, "work"), "tom"},
        {tags(FindTags::NoneIs, "red"), "anna"},
        {tags(FindTags::NoneContains, "home"), "tagged anna"},
        {tags(FindTags::HasTags), "tagged anna tom"},
        {tags(FindTags::HasNoTags), "none empty"},
        {tags(FindTags::HasFinderTags), "tagged tom"},
        {tags(FindTags::HasNoFinderTags), "none empty anna"},
        {tags(FindTags::HasKeywords), "anna tom"},
        {tags(FindTags::HasNoKeywords), "empty"},

        {people(FindPeople::OneIs, "tom"), "anna"},
        {people(FindPeople::OneContains, "tom"), "anna tom"},
        {people(FindPeople::NoneIs, "tom"), "empty tom"},
        {people(FindPeople::NoneContains, "tom"), "empty"},
        {people(FindPeople::HasPeople), "anna tom"},
        {people(FindPeople::HasNoPeople), "empty"},

        {notes(FindAnnotation::AnyContains, "acme"), "anna tom"},
        {notes(FindAnnotation::AnyContains, "client"), ""},
        {notes(FindAnnotation::AnyIs, "acme"), "tom"},
        {notes(FindAnnotation::AnyIs, "a=b"), "anna"},
        {notes(FindAnnotation::HasAnnotations), "anna tom"},
        {notes(FindAnnotation::OneContains, "client", "acme"), "anna"},
        {notes(FindAnnotation::OneDoesntContain, "ltd"), "tom"},
        {notes(FindAnnotation::OneDoesntContain, "job", "acme"), "anna"},
        {notes(FindAnnotation::OneIs, "job", "ACME"), "tom"},
        {notes(FindAnnotation::OneIsNot, "client", "acme ltd"), "tom"},
        {notes(FindAnnotation::OneIsNot, "job", "other"), "tom"},
        {notes(FindAnnotation::BeginsWith, "client", "ac"), "anna"},
        {notes(FindAnnotation::EndsWith, "client", "ltd"), "anna"},
        {notes(FindAnnotation::EndsWith, "client", "acme"), ""},
        {notes(FindAnnotation::IsEmpty, "client"), "empty tom"},
        {notes(FindAnnotation::NotEmpty, "client"), "anna"},

        {rating(FindRating::Is, 3), "anna"},
        {rating(FindRating::IsNot, 3), "empty tom"},
        {rating(FindRating::Less, 3), "empty"},
        {rating(FindRating::More, 3), "tom"},
    });
}

TEST(MetadataMatchers, IptcAndTagger)
{
    using namespace FindIptc;
    // The values differ from field to field, so a condition that looks into the wrong field fails;
    // searching the caption for "headline" proves that for one pair.
    const QMap<int, QString> texts = {{IptcText::Caption, "caption!"}, {IptcText::CaptionWriter, "writer"},
        {IptcText::Headline, "headline"}, {IptcText::ObjectName, "object"}, {IptcText::Keywords, "one\ntwo"},
        {IptcText::Category, "category"}, {IptcText::Byline, "author"}, {IptcText::BylineTitle, "doctor"},
        {IptcText::Credit, "credit"}, {IptcText::Source, "source"}, {IptcText::Instructions, "careful"},
        {IptcText::City, "Zürich"}, {IptcText::State, "canton"}, {IptcText::Country, "Swiss"},
        {IptcText::TransmissionReference, "job"}, {IptcText::CopyrightNotice, "mine"}};
    // These values are no entries of the texts array but members of their own, so they are set
    // through the record that iptc() takes as its start.
    const iptcFullData rest = {.urgency = 2,
        .dateCreated = minutes(civil(2020, 5, 17, 10, 30)),
        .usageTerms = "terms",
        .subLocation = "harbour",
        .hierarchicalKeywords = "numbers|one"};
    // The "x" holds the place of a letter that is put in after encoding, since the encoder would
    // not write it as Mac Roman.
    QByteArray macRoman =
        iptc({{IptcText::City, "Zxrich Nord"}}, {.dateCreated = minutes(civil(1999, 5, 17))});
    // 0x9F is "ü" in Mac Roman, so the city must be read as "Zürich Nord". The call returns the
    // changed array itself, which is why the byte can be set in the same statement.
    macRoman.replace('x', '\x9F')[67] = 0;
    // None of these texts is in an IPTC record. The IPTC conditions for alternative text and
    // contact and the tagger conditions must find them in the details instead.
    const QMap<quint16, QString> details = {{ItemDetail::AltText, "alternative"},
        {ItemDetail::ExtendedDescription, "extended"}, {ItemDetail::ContactEmail, "a@example.org"},
        {ItemDetail::SidecarDescription, "described"}, {ItemDetail::SidecarTags, "tagged"},
        {ItemDetail::SidecarTranscription, "spoken"}, {ItemDetail::SidecarSpeakers, "Anna"}};
    FindCatalogs catalogs;
    // The folder appears in none of the expected lists, not even for "has no XMP", so these
    // conditions pass over folders.
    catalogs.add("Disk",
        {{"folder/"}, file("none", {}), file("empty", {{ItemField::Iptc, iptc({})}}),
            file("full", {{ItemField::Iptc, iptc(texts, rest)}}), file("old", {{ItemField::Iptc, macRoman}}),
            file("details", {{ItemField::Details, detailTexts(details)}})});
    const Rows row = {FindKind::Iptc}, tagger = {FindKind::VeridaneTagger};
    // A text may start with a sign that changes the comparison. With the cities "Zürich" and
    // "Zürich Nord", "==zürich" finds the first and "!=zürich" the second, "!!nord" finds the one
    // without that word, "##" the record with no city, and "@@" those with one. A date in any year
    // compares day and month, so 17 May 2001 finds both 1999 and 2020. DateAfter still finds a
    // picture taken at 10:30 on the very day that is asked for.
    catalogs.checkEveryComparison({
        {row(AnyContains, "zürich"), "full old"},
        {row(AnyContains, "example"), "details"},
        {row(AnyContains, "!!harbour"), "old details"},
        {row(Caption, "caption!"), "full"},
        {row(Caption, "headline"), ""},
        {row(CaptionWriter, "writer"), "full"},
        {row(Headline, "headline"), "full"},
        {row(ObjectName, "object"), "full"},
        {row(Keyword, "two"), "full"},
        {row(Keyword, "numbers|one"), "full"},
        {row(Category, "category"), "full"},
        {row(Author, "author"), "full"},
        {row(AuthorTitle, "doctor"), "full"},
        {row(Credit, "credit"), "full"},
        {row(Source, "source"), "full"},
        {row(UsageTerms, "terms"), "full"},
        {row(Instructions, "careful"), "full"},
        {row(Location, "harbour"), "full"},
        {row(City, "ZÜRICH"), "full old"},
        {row(City, "==zürich"), "full"},
        {row(City, "!=zürich"), "old"},
        {row(City, "!!nord"), "full"},
        {row(City, "##"), "empty"},
        {row(City, "@@"), "full old"},
        {row(State, "canton"), "full"},
        {row(Country, "swiss"), "full"},
        {row(Reference, "job"), "full"},
        {row(Copyright, "mine"), "full"},
        {row(AltText, "alternative"), "details"},
        {row(ExtendedDescription, "extended"), "details"},
        {row(ContactEmail, "example"), "details"},
        {row(ContactPhone, "##"), "details"},
        {row(DateIs, civil(2020, 5, 17)), "full"},
        {row(DateIsAnyYear, civil(2001, 5, 17)), "full old"},
        {row(DateBefore, civil(2020, 5, 17)), "old"},
        {row(DateAfter, civil(2020, 5, 17)), "full"},
        {row(PriorityIs, 2), "full"},
        {row(HasIptc), "empty full old"},
        {row(HasNoXmp), "none details"},
        {tagger(FindTagger::Description, "described"), "details"},
        {tagger(FindTagger::Description, "spoken"), ""},
        {tagger(FindTagger::Tags, "tagged"), "details"},
        {tagger(FindTagger::Transcription, "spoken"), "details"},
        {tagger(FindTagger::Speakers, "anna"), "details"},
    });
}

// Builds photos that differ in each EXIF value, so that a limit set between two of them separates
// them. The two named after years keep their date outside the EXIF record.
static std::vector<FindableItem> photosWithExif()
{
    // In order: the flash did not fire, the date, ISO 100, 1/250 of a second, aperture 8 and a
    // focal length of 50.
    exifDataRecord day = {
        1, false, minutes(civil(2021, 3, 7, 9, 30)), 100, makeRational(1, 250), makeRational(8, 1), 50};
    // The position decides the meaning: maker, camera and software follow the empty first entry,
    // and the comment and the unique ID come last.
    day.exifStrings = {"", "Zürich Optik", "Z1", "Darkroom", "", "", "nice", "ID-7"};
    exifSetPosition(day, 12, -3.5);
    // The opposite of the day photo in most values: with flash, at 23:00, ISO 3200, two seconds,
    // aperture 28/10 and a focal length of 24.
    exifDataRecord night = {
        1, true, minutes(civil(2019, 5, 7, 23, 0)), 3200, makeRational(2, 1), makeRational(28, 10), 24};
    night.exifStrings = {"", "Zürich"};
    // The position differs from the day photo by 0.02 degrees, which is about 2220 metres on the
    // ground. The search radii of 2200 and 2250 metres lie on either side of that.
    exifSetPosition(night, 12.02, -3.5);
    // The EXIF record is bare and the date is in the details, so date conditions must look there
    // as well. These items also have details without a lens, which is what an empty lens name
    // matches.
    const auto takenAt = [](const QDateTime &date) {
        ItemDetails details;
        details.setNumber(ItemDetail::CaptureDate, convNSDateToTMLongDateTime(date));
        return Fields{{ItemField::Exif, exifDataRecord{1}.encode()}, {ItemField::Details, details.encode()}};
    };
    return {file("none", {}), file("bare", {{ItemField::Exif, exifDataRecord{1}.encode()}}),
        file("day",
            {{ItemField::Exif, day.encode()},
                {ItemField::Details, detailTexts({{ItemDetail::LensName, "Tele"}})}}),
        file("night", {{ItemField::Exif, night.encode()}}), file("1955", takenAt(civil(1955, 9, 30, 12, 0))),
        file("1999", takenAt(civil(1999, 10, 1, 12, 0)))};
}

TEST(MetadataMatchers, Exif)
{
    using namespace FindExif;
    FindCatalogs catalogs;
    catalogs.add("Disk", photosWithExif());
    const Rows row = {FindKind::Exif};
    // The two parts of the fraction are kept apart instead of being divided, so a test can also
    // pass a denominator of 0.
    const auto ratio = [](quint16 comparison, quint16 numerator, quint16 denominator) {
        return findQueryRow{
            FindKind::Exif, comparison, FindValue::Rational, {}, {}, 0, 0, 0, numerator, denominator};
    };
    // The area helper fills in the coordinates of a row, and the radius is written over its number
    // afterwards. The order matters because the row does not exist before that call.
    const auto place = [](quint16 comparison, qint64 metres, QPointF one, QPointF other = {}) {
        findQueryRecord query;
        findAddGPSAreaParamToQuery(query, FindKind::Exif, comparison, one.x(), one.y(), other.x(), other.y());
        query.rows[0].number = metres;
        return query.rows[0];
    };
    // The centre is given in radians, while the corners of the area case below are plain degrees,
    // as are the positions stored in the photos.
    const QPointF here(qDegreesToRadians(12.0), qDegreesToRadians(-3.5));
    // 7 March 2021 was a Sunday, which is weekday 0 in the cases below.
    const QDateTime sunday = civil(2021, 3, 7, 9, 30);
    // Fractions compare by value: 4/1000 equals 1/250, 14/5 equals 28/10, and a denominator of 0
    // finds nothing. Before and after go by whole days, so night, taken at 23:00, is neither
    // before 23:59 of its own day nor after its start. 30 September still counts as summer and 1
    // October as autumn. In the area case the first coordinate must lie between 12.01 and 13,
    // which takes 12.02 and leaves out 12. The second list names the comparisons that have no case
    // here because their result changes with the current day.
    catalogs.checkEveryComparison(
        {
            {row(AnyContains, "zürich"), "day night"},
            {row(AnyContains, "tele"), "day"},
            {row(Maker, "zürich"), "day night"},
            {row(Maker, "==ZÜRICH"), "night"},
            {row(Camera, "z1"), "day"},
            {row(Camera, "##"), "bare night 1955 1999"},
            {row(LensName, "tele"), "day"},
            {row(LensName, "##"), "1955 1999"},
            {row(Software, "dark"), "day"},
            {row(UserComment, "nice"), "day"},
            {row(UniqueId, "id-7"), "day"},
            {row(Flash, 0), "night"},
            {row(Flash, 1), "bare day 1955 1999"},
            {row(Iso, 100), "day"},
            {row(IsoLower, 3200), "day"},
            {row(IsoHigher, 100), "night"},
            {row(FocalLengthIs, 50), "day"},
            {row(FocalLengthLess, 50), "night"},
            {row(FocalLengthMore, 24), "day"},
            {ratio(ExposureIs, 4, 1000), "day"},
            {ratio(ExposureLess, 2, 1), "day"},
            {ratio(ExposureMore, 1, 250), "night"},
            {ratio(ExposureMore, 1, 0), ""},
            {ratio(FStopIs, 14, 5), "night"},
            {ratio(FStopLess, 8, 1), "night"},
            {ratio(FStopMore, 28, 10), "day"},
            {row(CreatedIs, civil(2021, 3, 7)), "day"},
            {row(CreatedIs, civil(1955, 9, 30)), "1955"},
            {row(CreatedAtMinute, sunday), "day"},
            {row(CreatedAtMinute, sunday.addSecs(60)), ""},
            {row(CreatedBefore, civil(2019, 5, 7, 23, 59)), "1955 1999"},
            {row(CreatedAfter, civil(2019, 5, 7)), "day"},
            {row(CreatedInYear, civil(2019, 1, 1)), "night"},
            {row(CreatedInMonth, civil(2000, 3, 1)), "day"},
            {row(CreatedAnyYear, civil(2000, 5, 7)), "night"},
            {row(CreatedInWinter), "day"},
            {row(CreatedInSpring), "night"},
            {row(CreatedInSummer), "1955"},
            {row(CreatedInAutumn), "1999"},
            {row(HasNoDate), "bare"},
            {row(CreatedOnWeekday, 0), "day"},
            {row(CreatedTimeBefore, 12 * 60), "day"},
            {row(CreatedTimeAfter, 12 * 60), "night"},
            {row(HasExif), "bare day night 1955 1999"},
            {row(HasPosition), "day night"},
            {row(HasNoPosition), "bare 1955 1999"},
            {place(NearPosition, 1, here), "day"},
            {place(NearPosition, 2200, here), "day"},
            {place(NearPosition, 2250, here), "day night"},
            {place(InArea, 0, {13, -4}, {12.01, -3}), "night"},
        },
        {CreatedOnThisDay, CreatedInRecentDays});
}

TEST(MetadataMatchers, CaptureDatesThatGoByToday)
{
    // The present is passed in, so the results do not change with the day on which the test runs.
    const QDateTime now = civil(2024, 2, 10, 8, 0);
    const auto takenAt = [](const QString &name, const QDateTime &date) {
        return file(name, {{ItemField::Exif, exifDataRecord{1, false, minutes(date)}.encode()}});
    };
    // "three" and "four" are two minutes apart, on either side of midnight.
    const std::vector<FindableItem> items = {takenAt("today", now), takenAt("lastYear", now.addYears(-1)),
        takenAt("three", civil(2024, 2, 7, 0, 1)), takenAt("four", civil(2024, 2, 6, 23, 59))};
    const Rows row = {FindKind::Exif};
    EXPECT_EQ(matchesAt(now, row(FindExif::CreatedOnThisDay), items), "today lastYear");
    // The days are counted by the calendar and not in hours: "three" is 3 days and almost 8 hours
    // old and still falls within 3 days, while "four" lies on the day before and does not.
    EXPECT_EQ(matchesAt(now, row(FindExif::CreatedInRecentDays, 3), items), "today three");
}

TEST(MetadataMatchers, SongsAndDurations)
{
    using namespace FindMp3;
    // The values are given by position; those that the cases below use are the bit rate 192, the
    // sample rate 44100, mono and the year 1999, followed by the texts.
    const mp3CompressedTags tags = {192, 44100, 200, mp3CompressedTags::Mono, 3, 1, false, 1999, 0, 0,
        "Tïtle", "Artist", "Album", "Remark", "Jazz", "Coder", "Writer", "Words"};
    // 70,000 does not fit into 16 bits. The film's media info carries 0xFFFF instead, and the
    // details supply the real length.
    ItemDetails longer;
    longer.setNumber(ItemDetail::Duration, 70'000);
    const auto info = [](const tmMediaInfo &values) { return values.encode(); };
    FindCatalogs catalogs;
    // The second number is the duration, 200, 100 and 300 for the three songs. The ones after it
    // change their meaning with the type, so the values of one kind of file cannot be copied to
    // another.
    catalogs.add("Disk",
        {
            file("none", {}),
            file("mp3",
                {{ItemField::Id3, tags.encode()}, {ItemField::Isrc, "DE123"},
                    {ItemField::MediaInfo, info({MediaType::Mp3, 200, 192, 44100})}}),
            file("flac",
                {{ItemField::Id3, mp3CompressedTags{.year = 2005}.encode()},
                    {ItemField::MediaInfo, info({MediaType::Flac, 100, 0, 96000, 1})}}),
            file("wav", {{ItemField::MediaInfo, info({MediaType::Wav, 300, 48000, 2, 24})}}),
            file("track", {{ItemField::MediaInfo, info({MediaType::AudioCdTrack, 0xFFFF})}}),
            file("film",
                {{ItemField::MediaInfo, info({MediaType::QuickTime, 0xFFFF})},
                    {ItemField::Details, longer.encode()}}),
            file("photo", {{ItemField::MediaInfo, picture(MediaType::Jpeg, 1, 1, 24)}}),
        });
    const Rows row = {FindKind::Mp3Info}, duration = {FindKind::Duration};
    // The CD track matches 44100, 16 bits and stereo without having any of them in its record, so
    // its type supplies them. It has no known duration, since 0xFFFF alone does not count as
    // longer than 200. The sample size of 24 in the photo's record is ignored, because a photo is
    // no sound. Limits of rates and sizes include the value itself, those of years do not.
    catalogs.checkEveryComparison({
        {row(Title, "tïtle"), "mp3"},
        {row(Title, "##"), "flac"},
        {row(Title, "track"), ""},
        {row(Artist, "==artist"), "mp3"},
        {row(Album, "album"), "mp3"},
        {row(Comment, "remark"), "mp3"},
        {row(CreatedBy, "coder"), "mp3"},
        {row(Genre, "jazz"), "mp3"},
        {row(Composer, "writer"), "mp3"},
        {row(Lyrics, "words"), "mp3"},
        {row(IsMono), "mp3 flac"},
        {row(IsStereo), "wav track"},
        {row(BitRateIs, 192), "mp3"},
        {row(BitRateAtMost, 192), "mp3"},
        {row(BitRateAtLeast, 192), "mp3 track"},
        {row(SampleRateIs, 44100), "mp3 track"},
        {row(SampleRateAtMost, 48000), "mp3 wav track"},
        {row(SampleRateAtLeast, 48000), "flac wav"},
        {row(SampleSizeIs, 24), "wav"},
        {row(SampleSizeAtMost, 16), "track"},
        {row(SampleSizeAtLeast, 16), "wav track"},
        {row(YearIs, 1999), "mp3"},
        {row(YearBefore, 2005), "mp3"},
        {row(YearAfter, 1999), "flac"},
        {row(IsrcIs, "de123"), "mp3"},
        {row(IsrcIs, "de12"), ""},
        {row(HasIsrc), "mp3"},
        {duration(FindAmount::Same, 200), "mp3"},
        {duration(FindAmount::Less, 200), "flac"},
        {duration(FindAmount::More, 200), "wav film"},
    });
}

TEST(MetadataMatchers, CataloguesAndAudioCDs)
{
    FindCatalogs catalogs;
    // Both catalogs get identical song fields. What differs is the volume type, which decides
    // whether these fields answer song conditions.
    const auto describe = [](const CatalogRef &catalog, quint32 type, const QByteArray &location) {
        catalog->editFields([&](dbmemCatBlock &block, CatalogFields &fields) {
            block.mVolumeType = type;
            // The disc record starts with 2700 as a big-endian number and is filled up with zeros
            // to 24 bytes. A duration above 2000 must find the disc by it.
            fields.insert({{CatalogField::Genre, "Jazz"}, {CatalogField::Year, "1959"},
                {CatalogField::Location, location},
                {CatalogField::AudioDisc, ByteWriter(ByteReader::BigEndian).u32(2700).zeros(20).result()}});
            return 0;
        });
    };
    // The names overlap on purpose: "blue" and "green" also occur in the second catalog, which is
    // no audio CD and must therefore stay out of the song results.
    describe(catalogs.add("Blue", {{"Green"}}), VolumeType::AudioCD, "shelf");
    describe(catalogs.add("Blueprints", {{"Greenhouse"}}), 0, "cellar");
    const Rows song = {FindKind::Mp3Info}, any = {FindKind::AnyText};
    // A title matches the item on the disc, and the other song conditions match the catalog. A
    // year after 1959 finds nothing because the limit itself does not count. The location is found
    // as plain text in a catalog of either type.
    const FindCase cases[] = {
        {song(FindMp3::Title, "green"), "Green"},
        {song(FindMp3::Album, "blue"), "Blue"},
        {song(FindMp3::Genre, "JAZZ"), "Blue"},
        {song(FindMp3::YearBefore, 1960), "Blue"},
        {song(FindMp3::YearAfter, 1959), ""},
        {numberRow(FindKind::Duration, FindAmount::More, 2000), "Blue"},
        {any(FindText::Contains, "cellar"), "Blueprints"},
    };
    for (const FindCase &test : cases)
        EXPECT_EQ(catalogs.find(queryOf({test.row})).join(' ').toStdString(), test.found.toStdString());
}

TEST(MetadataMatchers, PhotosAndResolutions)
{
    const auto photo = [](const QString &name, const QByteArray &info, quint32 flags = 0) {
        return file(name, {{ItemField::MediaInfo, info}}, flags);
    };
    FindCatalogs catalogs;
    // The sizes lie close to the limits: 2000 by 1000 is a ratio of exactly 2, and 1999 by 999 is
    // slightly more. "unknown" has a size of 0 by 0 and must not count as square although both
    // sides are equal.
    catalogs.add("Disk",
        {photo("unknown", picture(MediaType::Jpeg, 0, 0)), photo("pdf", picture(MediaType::Pdf, 5, 9, 8)),
            photo("wide", picture(MediaType::Jpeg, 2000, 1000, 24), ItemFlag::HasBlocks),
            photo("wider", picture(MediaType::Tiff, 1999, 999, 8)),
            photo("tall", picture(MediaType::Tiff, 480, 640, 7)),
            photo("square", picture(MediaType::Png, 100, 100, 8)),
            photo("fax", picture(MediaType::Tiff, 200, 300, 1)),
            photo("film", picture(MediaType::QuickTime, 1920, 1080, 24))});
    const Rows row = {FindKind::Photo}, resolution = {FindKind::Resolution};
    // Only the ratio above 2 is a panorama. The PDF is left out of the conditions on shape and
    // size although its record has numbers in that place, and the film answers those on shape and
    // size but not those on colour depth. Number 7 for a TIFF stands for 16 bits, and 8 for 24.
    catalogs.checkEveryComparison({
        {row(FindPhoto::IsLandscape), "wide wider film"},
        {row(FindPhoto::IsPortrait), "tall fax"},
        {row(FindPhoto::IsSquare), "square"},
        {row(FindPhoto::IsPanorama), "wider"},
        {row(FindPhoto::HeightIs, 640), "tall"},
        {row(FindPhoto::HeightLess, 640), "square fax"},
        {row(FindPhoto::HeightMore, 999), "wide film"},
        {row(FindPhoto::WidthIs, 480), "tall"},
        {row(FindPhoto::WidthLess, 200), "square"},
        {row(FindPhoto::WidthMore, 1920), "wide wider"},
        {row(FindPhoto::BlackAndWhite), "fax"},
        {row(FindPhoto::Bits8), "square"},
        {row(FindPhoto::Bits16), "tall"},
        {row(FindPhoto::Bits24), "wide wider"},
        {row(FindPhoto::HasPreview), "wide"},
        {row(FindPhoto::HasNoPreview), "unknown pdf wider tall square fax film"},
    });
    // Medium takes a number that selects the range. "tall" is in the results for 1 and for 2, and
    // a number of 3 finds nothing instead of falling back to another range.
    catalogs.check({
        {resolution(FindResolution::Medium, 1), "wide wider tall film"},
        {resolution(FindResolution::Medium, 2), "tall square fax"},
        {resolution(FindResolution::Medium, 3), ""},
    });
}

TEST(MetadataMatchers, EveryResolution)
{
    // The index is used as the comparison, so an entry that is added or moved shifts the ones
    // after it. The default QSize is invalid, and its place must find nothing.
    const QSize sizes[] = {{2000, 1000}, {2000, 2000}, {3000, 2000}, {4000, 2000}, {5000, 2000}, {4000, 3000},
        {5000, 3000}, {5000, 4000}, {8000, 4000}, {}, {320, 240}, {640, 480}, {768, 576}, {1280, 720},
        {1920, 1080}, {3840, 2160}, {7680, 4320}};
    for (quint16 comparison = 0; comparison < std::size(sizes); ++comparison) {
        // For the invalid entry the sides are -1 and wrap to the largest unsigned number; the
        // photos made from them are still searched, but none may match.
        const quint32 wide = quint32(sizes[comparison].width()), high = quint32(sizes[comparison].height());
        const auto photo = [](const QString &name, quint32 width, quint32 height) {
            return file(name, {{ItemField::MediaInfo, picture(MediaType::Jpeg, width, height)}});
        };
        // The first group asks for at least this size, so the photo that is one pixel wider
        // matches too. From there on only the exact size counts. One pixel less is too small in
        // both groups, and turning the photo makes no difference.
        const char *found = comparison <= FindResolution::Megapixels32 ? "it upright larger" : "it upright";
        EXPECT_EQ(matchesAt({}, numberRow(FindKind::Resolution, comparison, 0),
                      {photo("smaller", wide - 1, high), photo("it", wide, high),
                          photo("upright", high, wide), photo("larger", wide + 1, high)}),
            sizes[comparison].isValid() ? found : "")
            << comparison;
    }
}

TEST(MetadataMatchers, Videos)
{
    using namespace FindVideo;
    const auto code = ItemClass::code;
    // The frame rate and codec go into the media info, and the rest comes from the details. With a
    // fixed width of 1920 the height sets the aspect ratio, 1920 / 804 being 2.388.
    const auto video = [](const QString &name, quint32 height, quint32 rate, quint32 codec,
                           const ItemDetails &details) {
        Fields fields = {{ItemField::MediaInfo,
            tmMediaInfo{MediaType::QuickTime, 9, 1920 << 16 | height, rate, codec}.encode()}};
        // Leaving the field out keeps "unread" from looking like a video that was read and has no
        // sound.
        if (!details.encode().isEmpty())
            fields.insert(ItemField::Details, details.encode());
        return file(name, fields);
    };
    ItemDetails cinema, phone, silent;
    // The tracks have six and eight channels, so the film is found for 5.1, for 7.1 and for
    // several tracks, but not for a single one.
    cinema.setAudioTracks({{code("ac-3"), "en", 6}, {code("lpcm"), "de", 8}});
    cinema.setText(ItemDetail::Subtitles, "en");
    cinema.setText(ItemDetail::TimeCode, "01:00:00:00");
    cinema.setNumber(ItemDetail::VideoBitRate, 9000);
    cinema.setDecimal(ItemDetail::FramesPerSecond, 24);
    // The same rate as the normal one, so this must not count as a capture rate of its own.
    cinema.setDecimal(ItemDetail::SecondFrameRate, 24);
    phone.setAudioTracks({{code("lpcm"), "", 2}});
    phone.setNumber(ItemDetail::VideoBitRate, 2000);
    // The phone's details give no normal frame rate, so its 240 has to be compared with the 30
    // from the media info.
    phone.setDecimal(ItemDetail::SecondFrameRate, 240);
    silent.setDecimal(ItemDetail::FramesPerSecond, 60);
    FindCatalogs catalogs;
    // The photo shares the details of "silent". It shows that these conditions ask for the type
    // first, since it would otherwise turn up as a 60 frame video without sound.
    catalogs.add("Disk",
        {video("cinema", 804, 24, code("hvc1"), cinema), video("phone", 1080, 30, code("avc1"), phone),
            video("silent", 1080, 60, code("avc1"), silent), video("unread", 0, 0, 0, {}),
            file("photo",
                {{ItemField::MediaInfo, tmMediaInfo{MediaType::Jpeg, 8, 1, 24}.encode()},
                    {ItemField::Details, silent.encode()}})});
    const Rows row = {FindKind::Video};
    // More and less include the limit for bit rates but not for frame rates: 9000 and 2000 find
    // the films with exactly these values, while 30 is neither below nor above 30. Codec names
    // work in either spelling, the code "avc1" or the common name "H.264".
    catalogs.checkEveryComparison({
        {row(CodecIs, "avc1"), "phone silent"},
        {row(CodecIs, "h.265"), "cinema"},
        {row(CodecIsNot, "H.264"), "cinema unread"},
        {row(AspectRatioIs, "16:9"), "phone silent"},
        {row(AspectRatioIs, "2.39:1"), "cinema"},
        {row(FramesPerSecondIs, 24), "cinema"},
        {row(FramesPerSecondIsNot, 24), "phone silent"},
        {row(FramesPerSecondLess, 30), "cinema"},
        {row(FramesPerSecondMore, 30), "silent"},
        {row(BitRateIs, 2000), "phone"},
        {row(BitRateMore, 9000), "cinema"},
        {row(BitRateLess, 2000), "phone"},
        {row(HasSubtitles), "cinema"},
        {row(HasTimeCode), "cinema"},
        {row(HasCaptureRate), "phone"},
        {row(HasNoAudio), "silent"},
        {row(HasOneAudio), "phone"},
        {row(HasMultipleAudio), "cinema"},
        {row(HasAudio51), "cinema"},
        {row(HasAudio71), "cinema"},
        {row(AudioCodecIs, "ac-3"), "cinema"},
    });
}
