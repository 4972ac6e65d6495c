// Files as digiKam 7.9 and darktable 4.2 really write them.
#include "cataloged.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/metadatawriter.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

// The same keywords appear as plain words in dc:subject and as paths in four other lists, with "/"
// in TagsList and LastKeywordXMP but "|" in hierarchicalSubject and CatalogSets. An edit has to
// keep each list in its own notation. The line breaks belong to the data.
static constexpr char digiKamPacket[] = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/" x:xmptk="XMP Core 4.4.0-Exiv2">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
 xmlns:digiKam="http://www.digikam.org/ns/1.0/" xmlns:dc="http://purl.org/dc/elements/1.1/"
 xmlns:exif="http://ns.adobe.com/exif/1.0/" xmlns:acdsee="http://ns.acdsee.com/iptc/1.0/"
 xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" xmlns:xap="http://ns.adobe.com/xap/1.0/"
 xmlns:MicrosoftPhoto_1_="http://ns.microsoft.com/photo/1.0/" xmlns:lr="http://ns.adobe.com/lightroom/1.0/"
 xmlns:mediapro="http://ns.iview-multimedia.com/mediapro/1.0/" digiKam:PickLabel="0" digiKam:ColorLabel="1"
 exif:DateTimeOriginal="2020-12-28T05:56:43" acdsee:notes="On the lake" acdsee:rating="4"
 acdsee:categories="&lt;Categories&gt;&lt;Category Assigned=&quot;1&quot;&gt;Orte&lt;Category Assigned=&quot;1&quot;&gt;Lindau&lt;/Category&gt;&lt;/Category&gt;&lt;Category Assigned=&quot;1&quot;&gt;Ferien&lt;/Category&gt;&lt;/Categories&gt;"
 photoshop:DateCreated="2020-12-28T05:56:43" photoshop:Urgency="1" xap:CreateDate="2020-12-28T05:56:43"
 xap:ModifyDate="2020-12-28T05:56:43" xap:Label="Red" xap:Rating="4" MicrosoftPhoto_1_:Rating="75">
<digiKam:TagsList><rdf:Seq><rdf:li>Ferien</rdf:li><rdf:li>Orte/Lindau</rdf:li><rdf:li>Orte</rdf:li></rdf:Seq></digiKam:TagsList>
<dc:description><rdf:Alt><rdf:li xml:lang="x-default">On the lake</rdf:li></rdf:Alt></dc:description>
<dc:subject><rdf:Bag><rdf:li>Ferien</rdf:li><rdf:li>Lindau</rdf:li><rdf:li>Orte</rdf:li></rdf:Bag></dc:subject>
<MicrosoftPhoto_1_:LastKeywordXMP><rdf:Bag><rdf:li>Ferien</rdf:li><rdf:li>Orte/Lindau</rdf:li><rdf:li>Orte</rdf:li></rdf:Bag></MicrosoftPhoto_1_:LastKeywordXMP>
<lr:hierarchicalSubject><rdf:Bag><rdf:li>Ferien</rdf:li><rdf:li>Orte|Lindau</rdf:li><rdf:li>Orte</rdf:li></rdf:Bag></lr:hierarchicalSubject>
<mediapro:CatalogSets><rdf:Bag><rdf:li>Ferien</rdf:li><rdf:li>Orte|Lindau</rdf:li><rdf:li>Orte</rdf:li></rdf:Bag></mediapro:CatalogSets>
</rdf:Description></rdf:RDF></x:xmpmeta>)";

// It has the caption, the rating and the keywords including "Oma", but no city, no people and no
// xmp:Label. Those make it visible whether values of the photo survive beside a sidecar that
// doesn't mention them.
static constexpr char darktableSidecar[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<x:xmpmeta xmlns:x="adobe:ns:meta/" x:xmptk="XMP Core 4.4.0-Exiv2">
 <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
    xmlns:exif="http://ns.adobe.com/exif/1.0/" xmlns:xmp="http://ns.adobe.com/xap/1.0/"
    xmlns:xmpMM="http://ns.adobe.com/xap/1.0/mm/" xmlns:darktable="http://darktable.sf.net/"
    xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:acdsee="http://ns.acdsee.com/iptc/1.0/"
    xmlns:lr="http://ns.adobe.com/lightroom/1.0/"
   exif:DateTimeOriginal="2021:06:01 10:20:30.000" xmp:Rating="4" xmpMM:DerivedFrom="a.jpg"
   darktable:import_timestamp="63934034890051159" darktable:xmp_version="5" darktable:history_end="0"
   acdsee:notes="On the lake">
   <darktable:colorlabels><rdf:Seq><rdf:li>0</rdf:li></rdf:Seq></darktable:colorlabels>
   <darktable:history><rdf:Seq/></darktable:history>
   <dc:description><rdf:Alt><rdf:li xml:lang="x-default">On the lake</rdf:li></rdf:Alt></dc:description>
   <dc:subject><rdf:Bag><rdf:li>Ferien</rdf:li><rdf:li>Lindau</rdf:li><rdf:li>Oma</rdf:li><rdf:li>Orte</rdf:li></rdf:Bag></dc:subject>
   <lr:hierarchicalSubject><rdf:Bag><rdf:li>Ferien</rdf:li><rdf:li>Lindau</rdf:li><rdf:li>Oma</rdf:li><rdf:li>Orte</rdf:li><rdf:li>Orte|Lindau</rdf:li></rdf:Bag></lr:hierarchicalSubject>
  </rdf:Description></rdf:RDF>
</x:xmpmeta>)";

TEST(OtherPrograms, EditsSurviveDigiKamAndDarktable)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("a.jpg"), packet = folder.filePath("packet");
    writeFile(photo, savedAs(quarteredPicture(16, 12), "jpg"));
    writeFile(packet, digiKamPacket);
    // "<=" takes the value from a file, here the whole packet. The photo so gets the given XML
    // instead of tags that ExifTool arranges itself.
    setTags(photo, {"-XMP<=" + packet});
    // CatalogSets usually names albums, but here it repeats the keyword paths and so must not be
    // shown as albums.
    EXPECT_EQ(Cataloged(photo).iptc.catalogSets, "") << "keywords aren't albums";

    const QDateTime date({2021, 6, 1}, {10, 20, 30}, Qt::UTC);
    // One call changes texts, lists, label and date together, because the packet holds copies of
    // several of them under other names.
    ASSERT_EQ(writeMetadata(photo,
                  {.texts = {{IptcText::City, "Lindau"}},
                      .keywords = {.add = {"Oma"}},
                      .people = {.add = {"Ann"}},
                      .label = "Blue",
                      .captureDate = date})
                  .error,
        0);
    const auto inPhoto = [&](const char *tag) { return ExifTool::singleton().value(photo, tag); };
    // The new word is appended to both lists of paths. "Orte/Lindau" must not be flattened to the
    // plain words from dc:subject.
    EXPECT_EQ(inPhoto("XMP-digiKam:TagsList"), "Ferien\nOrte/Lindau\nOrte\nOma");
    EXPECT_EQ(inPhoto("XMP-microsoft:LastKeywordXMP"), "Ferien\nOrte/Lindau\nOrte\nOma");
    // The packet had the label "Red" with the number 1. If just the name changed, the two would
    // contradict each other.
    EXPECT_EQ(inPhoto("XMP-digiKam:ColorLabel"), "5") << "digiKam reads the new label";
    // The packet had a date in 2020. The new one must replace it and appear without a shift to
    // another time zone.
    EXPECT_EQ(inPhoto("XMP-exif:DateTimeOriginal"), "2021:06:01 10:20:30");

    // From here on a sidecar named a.jpg.xmp lies beside the photo, and the next edit has to cope
    // with both.
    writeFile(photo + ".xmp", darktableSidecar);
    ASSERT_EQ(writeMetadata(photo, {.people = {.add = {"Bob"}}}).error, 0);
    const Cataloged now(photo);
    // Keywords and caption are in the sidecar too, whereas the city, "Ann" and "Blue" were written
    // to the photo before it existed. They must still be shown, with "Bob" next to "Ann".
    EXPECT_EQ(now.iptc.texts[IptcText::Keywords], "Ferien\rLindau\rOma\rOrte");
    EXPECT_EQ(now.iptc.texts[IptcText::Caption], "On the lake");
    EXPECT_EQ(now.iptc.texts[IptcText::City], "Lindau");
    EXPECT_EQ(now.iptc.persons, "Ann\rBob");
    EXPECT_EQ(now.details.text(HelperDetail::Label), "Blue");
    EXPECT_EQ(now.iptc.rating, 4);
}

// gThumb and Geeqie change only the plain keywords.
TEST(OtherPrograms, AKeywordThatWasCorrectedThereStaysAway)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("a.jpg");
    writeFile(photo, savedAs(quarteredPicture(16, 12), "jpg"));
    // A path also puts its parts into the plain list, so dc:Subject gets "Places", "Lindau" and
    // "Oma".
    ASSERT_EQ(writeMetadata(photo, {.keywords = {.add = {"Places|Lindau", "Oma"}}}).error, 0);
    // Corrects "Oma" to "Opa" in the plain list and leaves the hierarchical one alone, so the two
    // may now disagree.
    setTags(photo, {"-XMP-dc:Subject-=Oma", "-XMP-dc:Subject+=Opa"});
    EXPECT_EQ(Cataloged(photo).iptc.hierarchicalKeywords, "Places|Lindau");
    ASSERT_EQ(writeMetadata(photo, {.keywords = {.add = {"sea"}}}).error, 0);
    // The plain list decides: "Oma" must not return from the hierarchical one when another word is
    // added. "Opa" stays in the plain list without getting a path, and "sea" goes into both.
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-lr:HierarchicalSubject"), "Places|Lindau\nsea");
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject"), "Places\nLindau\nOpa\nsea");
}

// darktable leaves out empty values when it writes a sidecar.
TEST(OtherPrograms, WhatPeopleRemoveDoesNotComeBackFromThePhotoOrAnotherSidecar)
{
    const QTemporaryDir folder;
    // The two files take different ways: edits are written into the JPEG itself, but the DNG must
    // stay untouched.
    const QString photo = folder.filePath("a.jpg"), raw = folder.filePath("b.dng");
    writeFile(photo, savedAs(quarteredPicture(16, 12), "jpg"));
    writeRawPhoto(raw, quarteredPicture(32, 24));
    for (const QString &path : {photo, raw}) {
        setTags(path,
            {"-XMP-dc:Description=Old", "-XMP-dc:Subject=old", "-IPTC:Keywords=old", "-XMP-xmp:Rating=2",
                "-XMP-photoshop:City=Rome"});
        // Both common names are used, a.jpg.xmp and a.xmp; cutting off three characters leaves
        // "a.". Each sidecar starts with the old values, so each could bring them back.
        for (const QString &sidecar : {path + ".xmp", path.chopped(3) + "xmp"})
            writeFile(sidecar, ExifTool::singleton().value(path, "XMP"));
        const QByteArray before = contentOf(path);
        const MetadataWritten written = writeMetadata(path,
            {.texts = {{IptcText::Caption, ""}},
                .keywords = {.remove = {"old"}},
                .rating = 0,
                .isRemembered = true});
        ASSERT_EQ(written.error, 0);
        // The equation holds in two ways: the JPEG must have changed, and the raw photo must still
        // be identical byte for byte.
        EXPECT_EQ(contentOf(path) == before, path == raw);
        // Imitates a program that saves the first sidecar without the emptied values. No mark of
        // the removal is left in it, so the other sidecar and the photo may no longer offer "Old",
        // "old" or the rating 2 either.
        writeFile(path + ".xmp", R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"/>)");
        if (path == raw)
            setTags(path, {"-XMP:all=", "-IPTC:all="}); // the raw photo itself keeps its texts
        const Cataloged now(path);
        EXPECT_EQ(now.iptc.texts[IptcText::Caption] + now.iptc.texts[IptcText::Keywords], "");
        EXPECT_EQ(now.iptc.rating, 0);
        // The city wasn't edited and is missing from the emptied sidecar, so it has to come from
        // elsewhere. For the raw photo, whose own XMP was just deleted, b.xmp is the one source
        // left.
        EXPECT_EQ(now.iptc.texts[IptcText::City], "Rome");
    }
}

TEST(OtherPrograms, RemovingAPositionAlsoRemovesThatOfADrone)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath("a.jpg");
    writeFile(photo, savedAs(quarteredPicture(16, 12), "jpg"));
    // The drone's tags repeat the position under several names. GPSLongtitude is a tag of its own
    // beside GPSLongitude, so both spellings have to go.
    setTags(photo,
        {"-GPS:GPSLatitude=48.1", "-GPS:GPSLongitude=11.5", "-XMP-drone-dji:GPSLatitude=48.1",
            "-XMP-drone-dji:GPSLongitude=11.5", "-XMP-drone-dji:GPSLongtitude=11.5",
            "-XMP-drone-dji:Latitude=48.1", "-XMP-drone-dji:Longitude=11.5",
            "-XMP-drone-dji:RelativeAltitude=30"});
    writeFile(photo + ".xmp", ExifTool::singleton().value(photo, "XMP"));
    ASSERT_EQ(writeMetadata(photo, {.removesPosition = true}).error, 0);
    for (const QString &path : {photo, photo + ".xmp"}) {
        // The wildcard also covers the reference tags for north and east. The relative altitude is
        // a height and says nothing about the place, so it stays.
        const QStringList question = {"-s", "-G1", "-GPS:GPSL*", "-XMP-drone-dji:all"};
        EXPECT_EQ(ExifTool::singleton().ask(question, path).output.simplified(),
            "[XMP-drone-dji] RelativeAltitude : 30")
            << qPrintable(path);
    }
}

// Deleted texts and people must not turn up again in another program.
TEST(OtherPrograms, CopiesOfTextsAndPeopleChangeWithThem)
{
    // Each row gives a tag with its value before and after the same change. Copies of the edited
    // value follow it or are deleted, as with tiff:ImageDescription, while ExifIFD:UserComment
    // differs from the caption and is left alone. Ratings also exist as percentages: 4 goes with
    // 75 and 2 with 25. Of two names, the one that wasn't removed stays.
    static constexpr struct {
        const char *tag;
        const char *before;
        const char *after;
        // False for tags outside XMP, which a sidecar made from the photo's XMP can't contain.
        bool isInSidecar = true;
    } copies[] = {
        {"XMP-dc:Description", "Über alles", "Neu"},
        {"XMP-exif:UserComment", "Über alles", "Neu"},
        {"XMP-tiff:ImageDescription", "Über alles", ""},
        {"XMP-acdsee:Notes", "Über alles", "Neu"},
        {"File:Comment", "Über alles", "Neu", false},
        {"IFD0:XPComment", "Über alles", "Neu", false},
        {"ExifIFD:UserComment", "from the camera", "from the camera", false},
        {"XMP-dc:Title", "Old", ""},
        {"XMP-acdsee:Caption", "Old", ""},
        {"IFD0:XPTitle", "Old", "", false},
        {"XMP-dc:Rights", "Mine", ""},
        {"XMP-tiff:Copyright", "Mine", ""},
        {"XMP-xmp:Rating", "4", "2"},
        {"XMP-acdsee:Rating", "4", "2"},
        {"XMP-microsoft:RatingPercent", "75", "25"},
        {"IFD0:Rating", "4", "2", false},
        {"IFD0:RatingPercent", "75", "25", false},
        {"XMP-mwg-rs:RegionName", "Ann\nBo", "Ann"},
        {"XMP-MP:RegionPersonDisplayName", "Ann\nBo", "Ann"},
    };
    const QTemporaryDir folder;
    const QString photo = folder.filePath("a.jpg"), sidecar = folder.filePath("b.xmp");
    // b.jpg gets no tags, so for it the copies exist in b.xmp alone.
    for (const char *name : {"a.jpg", "b.jpg"})
        writeFile(folder.filePath(name), savedAs(quarteredPicture(16, 12), "jpg"));
    QStringList tags = {"-E"};
    for (const auto &copy : copies) {
        // "#" writes the value as it is, without ExifTool's conversion from readable form, and -E
        // makes it decode the entities. Assigning the same tag repeatedly builds a list, here
        // "Ann" and "Bo".
        for (const QString &value : QString(copy.before).split('\n'))
            tags << '-' + QString(copy.tag) + "#=" + exifToolEntities(value);
    }
    setTags(photo, tags);
    writeFile(sidecar, ExifTool::singleton().value(photo, "XMP"));
    const MetadataChange change = {
        .texts = {{IptcText::Caption, "Neu"}, {IptcText::ObjectName, ""}, {IptcText::CopyrightNotice, ""}},
        .people = {.remove = {"Bo"}},
        .rating = 2};
    for (const QString &holder : {photo, sidecar}) {
        // The writer is given the photo in both cases: b.xmp leads to b.jpg, and the edit has to
        // reach the sidecar from there.
        ASSERT_EQ(writeMetadata(folder.filePath(QFileInfo(holder).baseName() + ".jpg"), change).error, 0);
        for (const auto &copy : copies) {
            if (copy.isInSidecar || holder == photo) {
                EXPECT_EQ(ExifTool::singleton().value(holder, copy.tag), copy.after) << copy.tag;
            }
        }
    }
}
