/*
 * Builds small catalogs of files whose metadata is packed by hand and checks which files a search
 * row finds. A Rows object is set up with one kind of condition and then makes rows from a
 * comparison and a value; the string beside each row names the files expected, or is empty when
 * there should be no hit. The file names double as hints to what is stored in each. Files with no
 * metadata at all stand beside files with an empty record, because negative conditions treat the
 * two differently.
 */
#include "metadatarows.h"

#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/preferences/preferences.h"

#include <gtest/gtest.h>

// Puts each text into the slot given by its key, on top of whatever the record already holds, and
// packs the result. The record comes by value, so a constant such as anna below can be passed
// without being changed.
static QByteArray iptc(const QMap<int, QString> &texts, iptcFullData record = {})
{
    for (auto text = texts.begin(); text != texts.end(); ++text)
        record.texts.at(size_t(text.key())) = *text;
    // Packing a record can give a null array. The empty data takes its place, so iptc({}) still
    // makes a file that has IPTC data, which is what sets "empty" apart from "none" in the tests
    // below.
    const QByteArray packed = record.encode();
    return packed.isNull() ? iptcGetEmptyData() : packed;
}

// Checks which stored texts a search in any text reaches, and that each text is compared on its
// own. "SwanLake" finds nothing although the song has the title "Swan" and the artist "Lake", and
// "OptikModel" doesn't join two neighbouring Exif strings.
TEST(TextMatchers, AnyText)
{
    FindCatalogs catalogs;
    exifDataRecord exif;
    exif.exifStrings = {"", "Zürich Optik", "Model"};
    // 0x9A is "ö" in Mac OS Roman, so the title becomes "Björk" in the old encoding. As UTF-8 this
    // byte would be invalid on its own, so the search for "björk" succeeds only if the text is
    // decoded as Mac Roman.
    QByteArray oldSong = mp3CompressedTags{.title = "Bjork"}.encode().replace('o', '\x9A');
    oldSong[41] = 0;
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
    // The negative comparisons judge the whole file: one matching text is enough to drop it.
    // "IsNot lake" therefore lists exactly the files that "Is lake" leaves out. Texts with several
    // lines count line by line, so "red\nlake" both begins with, ends with and is "lake", but
    // "^lake." misses it because nothing follows the word. The download address in "hidden" isn't
    // searched, so that file turns up under "DoesntContain lake".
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

    // The preference is shared by the whole program. With it on, "zurich" finds "Zürich Optik"; it
    // is then turned off again and the same search has to come back empty. The row is made anew
    // after each change.
    VXPrefsManager::singleton().prefSetBOOL(true, "ignoreDiacriticals");
    catalogs.check({{any(Contains, "zurich"), "exif"}});
    VXPrefsManager::singleton().prefSetBOOL(false, "ignoreDiacriticals");
    catalogs.check({{any(Contains, "zurich"), ""}});
}

// Covers conditions on lists: tags from two sources, names of people, and annotations made of a
// field name and a value. In each, "one" needs a single matching entry and "none" needs all
// entries to differ.
TEST(TextMatchers, TagsPeopleAnnotationsAndRatings)
{
    FindCatalogs catalogs;
    // "Note=a=b" is split at its first equals sign, so the value is "a=b", as the AnyIs row
    // expects. The hierarchical keyword can be found by the whole path or by either of its parts.
    const iptcFullData anna = {.rating = 3,
        .persons = "Anna Berg\nTom",
        .customFields = "Client=Acme Ltd\nNote=a=b",
        .hierarchicalKeywords = "Places|Sweden"};
    // The Client field is present but empty, and a carriage return instead of a line feed ends it.
    // "Tommy" contains "tom" without being equal to it, which separates OneContains from OneIs.
    const iptcFullData tom = {.rating = 5, .persons = "Tommy", .customFields = "Client=\rJob=Acme"};
    catalogs.add("Disk",
        {
            file("none", {}),
            file("empty", {{ItemField::Iptc, iptc({})}}),
            file("tagged", {{ItemField::FinderTags, "Red\nWork"}}),
            file("anna", {{ItemField::Iptc, iptc({{IptcText::Keywords, "Sweden\nwork"}}, anna)}}),
            file("tom",
                {{ItemField::FinderTags, "Red"},
                    {ItemField::Iptc, iptc({{IptcText::Keywords, "homework\nRoom|Kitchen"}}, tom)}}),
        });
    const Rows tags = {FindKind::Tags}, people = {FindKind::People}, notes = {FindKind::Annotations},
               rating = {FindKind::Rating};
    // Rows for people, annotations and ratings never list "none": without IPTC data a file fails
    // even the negative ones, while "empty" passes them. Tags differ, as "none" does count as
    // having no tags. A missing rating is below 3, and a missing annotation field counts as empty,
    // so "job is not other" also finds anna, who has no Job.
    catalogs.checkEveryComparison({
        {tags(FindTags::OneIs, "work"), "tagged anna"},
        {tags(FindTags::OneIs, "places"), "anna"},
        {tags(FindTags::OneIs, "sweden"), "anna"},
        {tags(FindTags::OneIs, "room"), "tom"},
        {tags(FindTags::OneIs, "room|kitchen"), "tom"},
        {tags(FindTags::OneIs, "ro"), ""},
        {tags(FindTags::OneContains, "work"), "tagged anna tom"},
        {tags(FindTags::OneContains, "ces|swe"), "anna"},
        {tags(FindTags::NoneIs, "work"), "none empty tom"},
        {tags(FindTags::NoneIs, "red"), "none empty anna"},
        {tags(FindTags::NoneIs, "places"), "none empty tagged tom"},
        {tags(FindTags::NoneContains, "home"), "none empty tagged anna"},
        {tags(FindTags::HasTags), "tagged anna tom"},
        {tags(FindTags::HasNoTags), "none empty"},
        {tags(FindTags::HasFinderTags), "tagged tom"},
        {tags(FindTags::HasNoFinderTags), "none empty anna"},
        {tags(FindTags::HasKeywords), "anna tom"},
        {tags(FindTags::HasNoKeywords), "none empty tagged"},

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
        {notes(FindAnnotation::OneDoesntContain, "ltd"), "empty tom"},
        {notes(FindAnnotation::OneDoesntContain, "job", "acme"), "empty anna"},
        {notes(FindAnnotation::OneIs, "job", "ACME"), "tom"},
        {notes(FindAnnotation::OneIsNot, "client", "acme ltd"), "empty tom"},
        {notes(FindAnnotation::OneIsNot, "job", "other"), "empty anna tom"},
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

// Checks each IPTC field by itself. Almost every slot holds a word of its own, so a row that read
// the wrong slot would miss its file or find it by the wrong word.
TEST(TextMatchers, IptcAndTagger)
{
    using namespace FindIptc;
    const QMap<int, QString> texts = {{IptcText::Caption, "caption!"}, {IptcText::CaptionWriter, "writer"},
        {IptcText::Headline, "headline"}, {IptcText::ObjectName, "object"}, {IptcText::Keywords, "one\ntwo"},
        {IptcText::Category, "category"}, {IptcText::Byline, "author"}, {IptcText::BylineTitle, "doctor"},
        {IptcText::Credit, "credit"}, {IptcText::Source, "source"}, {IptcText::Instructions, "careful"},
        {IptcText::City, "Zürich"}, {IptcText::State, "canton"}, {IptcText::Country, "Swiss"},
        {IptcText::TransmissionReference, "job"}, {IptcText::CopyrightNotice, "mine"}};
    // The time of day matters for some rows. 10:30 on 17 May 2020 lies on that day for DateIs, but
    // also after its midnight, so DateAfter with the same date finds the file too.
    const iptcFullData rest = {.urgency = 2,
        .dateCreated = minutes(civil(2020, 5, 17, 10, 30)),
        .usageTerms = "terms",
        .subLocation = "harbour",
        .hierarchicalKeywords = "numbers|one"};
    QByteArray macRoman = iptc({{IptcText::City, "Zxrich Nord"}, {IptcText::Keywords, "this|that"}},
        {.dateCreated = minutes(civil(1943, 5, 17))});
    // 0x9F is "ü" in Mac OS Roman, which turns the city into "Zürich Nord". The replacement
    // returns the array itself, so the index that follows writes into the same bytes.
    macRoman.replace('x', '\x9F')[67] = 0;
    const QMap<quint16, QString> details = {{ItemDetail::AltText, "alternative"},
        {ItemDetail::ExtendedDescription, "extended"}, {ItemDetail::ContactEmail, "a@example.org"},
        {ItemDetail::SidecarDescription, "described"}, {ItemDetail::SidecarTags, "tagged"},
        {ItemDetail::SidecarTranscription, "spoken"}, {ItemDetail::SidecarSpeakers, "Anna"}};
    FindCatalogs catalogs;
    // "folder/" is in none of the expected lists, so conditions that are met by missing data must
    // not return it either.
    catalogs.add("Disk",
        {{"folder/"}, file("none", {}), file("empty", {{ItemField::Iptc, iptc({})}}),
            file("full", {{ItemField::Iptc, iptc(texts, rest)}}), file("old", {{ItemField::Iptc, macRoman}}),
            file("details", {{ItemField::Details, detailTexts(details)}})});
    const Rows row = {FindKind::Iptc}, tagger = {FindKind::VeridaneTagger};
    // Prefixes in the sought text choose the comparison. For the city, "==zürich" finds only full,
    // because old has "Zürich Nord"; "!=zürich" finds empty and old; "##" finds the file whose
    // city is empty and "@@" the two that have one. For keywords, "!=two" drops full since one of
    // its keywords is "two". DateIsAnyYear looks at day and month, so 2001 and 1899 both find the
    // files from 2020 and 1943.
    catalogs.checkEveryComparison({
        {row(AnyContains, "zürich"), "full old"},
        {row(AnyContains, "example"), "details"},
        {row(AnyContains, "!!harbour"), "empty old details"},
        {row(Caption, "caption!"), "full"},
        {row(Caption, "headline"), ""},
        {row(CaptionWriter, "writer"), "full"},
        {row(Headline, "headline"), "full"},
        {row(ObjectName, "object"), "full"},
        {row(Keyword, "two"), "full"},
        {row(Keyword, "==two"), "full"},
        {row(Keyword, "==tw"), ""},
        {row(Keyword, "!=two"), "empty old"},
        {row(Keyword, "!=numbers|one"), "empty old"},
        {row(Keyword, "numbers|one"), "full"},
        {row(Keyword, "this|that"), "old"},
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
        {row(City, "!=zürich"), "empty old"},
        {row(City, "!!nord"), "empty full"},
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
        {row(DateIsAnyYear, civil(1899, 5, 17)), "full old"},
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
