/*
 * Checks how the values of catalog items are read: by getter name, by numeric string type and
 * through methods of the item. The fixture writes encoded EXIF, IPTC, ID3, media and detail
 * records into the fields of a small sample catalog, and the tests read them back as texts, typed
 * values, sort numbers and metadata maps. One file gets no records, so that the results for absent
 * data can be checked too. The last test reads all getters on several threads at once and expects
 * the same texts on each.
 */
#include "catalog/entries/itemreads.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/fixtures/standins.h"
#include "catalog/items/itemgetters.h"
#include "catalog/library/catalogdata.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"

#include <future>
#include <gtest/gtest.h>

namespace {
// The names that preferences contain for list columns, annotations and sort orders.
const char storedNames[] =
    "CATExtra1 CATExtra2 CATExtra3 CATExtra4 CATExtra5 CATFreeSpace CATLastUpdated CATLocation "
    "CATNumFilesFolders CATSerialNumber CATVolModDate CATVolSize EXIFCameraMaker EXIFCameraModel "
    "EXIFColorProfile EXIFCrDate EXIFDateNoTimeString EXIFDateString EXIFExposureTime EXIFFStop "
    "EXIFFlash EXIFFocalLength EXIFGPS EXIFISOSpeed EXIFImageID EXIFLensName ID3Album ID3Artist "
    "ID3BPM ID3Bitrate ID3Comment ID3Composer ID3Genre ID3ISRC ID3Lyrics ID3Title ID3Tracknumber "
    "ID3Year IPTCByline IPTCCaption IPTCCaptionWriter IPTCCity IPTCCopyright IPTCCountry IPTCJobID "
    "IPTCKeywordsWithComma IPTCLocation IPTCLocationCombo IPTCObjectName IPTCPersons IPTCState "
    "IPTCUsageTerms PATHCol SMPTETimeCode VIDEOAudioChannelInfosSingleLine VIDEOBitrateNumber "
    "VIDEOSubtitleInfo XMPAltTextString XMPBylineTitle XMPContactAddress XMPContactCity "
    "XMPContactCountry XMPContactEmail XMPContactPhone XMPContactPostal XMPContactState "
    "XMPContactWebsite XMPCredit XMPDate XMPExtendedDescrString XMPHeadline XMPInstructions "
    "XMPSource audioChannels audioSampleRate catalogName comment creationDate creationDateString "
    "dimensions fileCheckMD5 fileNameSuffix filekind finderTagsWithComma fullItemPath label "
    "mediaDuration mediaDurationString mediaHeightString mediaInfoSortObject mediaWidthString "
    "modificationDate modificationDateString name objectInfo size sizeInMB starRatingString tags ";

// Gives each test a fresh library with a photo, a song and a movie that carry metadata, and a file
// named plain that carries none. Tests may therefore change the catalog, for example its media
// type, without affecting each other.
class DescribedItems : public testing::Test {
protected:
    // The body runs after the members at the end of the class have been initialized, so the items
    // exist when the records are written to them.
    DescribedItems()
    {
        describePhoto();
        describeSong();
        describeMovie();
    }

    // Media information and details are separate fields, and each is stored together with its own
    // item flag. A record that goes through storeField alone, such as EXIF or IPTC, gets no flag
    // here.
    static void store(const ItemRef &item, const tmMediaInfo &info, const ItemDetails &details)
    {
        storeField(item, ItemField::MediaInfo, info.encode(), ItemFlag::HasMetadata);
        storeField(item, ItemField::Details, details.encode(), ItemFlag::HasDetails);
    }

    // Several values here are chosen to conflict or to be borderline, so that the tests can tell
    // which source wins.
    void describePhoto() const
    {
        exifDataRecord exif;
        exif.exifVersion = exif.exifGPSVersion = 1;
        exif.exifStrings[ExifText::CameraMake] = "Maker";
        exif.exifStrings[ExifText::CameraModel] = "Model";
        exif.exifFNumber = makeRational(8, 1);
        // This date loses against the capture date in the details below: the tests expect month
        // 03, seconds 07 and the year 1955, not January 2001.
        exif.exifDateTime = makeTamblorFullDateTime(2001, 1, 1, 1, 1, 0);
        // A latitude of zero is a real position on the equator and must not be taken for a missing
        // one. GPSValueString therefore starts with 0.000000.
        exif.exifGPSLattitude = {makeRational(0, 1), makeRational(0, 1), makeRational(0, 1), 'N'};
        // Degrees, minutes and seconds are added up, and W makes the result negative: 12 + 30/60
        // is 12.5, which is read as -12.5.
        exif.exifGPSLongitude = {makeRational(12, 1), makeRational(30, 1), makeRational(0, 1), 'W'};
        storeField(photo, ItemField::Exif, exif.encode());

        iptcFullData iptc;
        iptc.rating = 3;
        iptc.texts[IptcText::Caption] = "Caption";
        iptc.texts[IptcText::City] = "Köln";
        iptc.texts[IptcText::TransmissionReference] = "Job";
        // Keywords are separated by line feeds in the record. The getters join them again, with a
        // comma and a space for IPTCKeywordsWithComma and with a space for tags.
        iptc.texts[IptcText::Keywords] = "sea\nsand";
        iptc.subLocation = "Harbour";
        iptc.persons = "Ann\nBob";
        // Fields are separated by carriage returns, and the first equals sign ends the name, so
        // the value of Job is a=b. The middle entry has no equals sign and must not appear among
        // the annotations.
        iptc.customFields = "Client=ACME\rnonsense\rJob=a=b";
        storeField(photo, ItemField::Iptc, iptc.encode());

        ItemDetails details;
        details.setText(ItemDetail::LensName, "Lens");
        details.setText(ItemDetail::ContactWebsite, "example.org");
        details.setText(ItemDetail::DataMining, "never");
        // The year 1955 lies before the reference dates of both Unix (1970) and NSDate (2001), so
        // this also checks that dates before them survive the conversion.
        details.setNumber(ItemDetail::CaptureDate, convNSDateToTMLongDateTime(captured));
        // The width is in the upper 16 bits and the height in the lower ones, which is read as 640
        // x 480.
        store(photo, {MediaType::Jpeg, 24, 640 << 16 | 480, 72}, details);
    }

    void describeSong() const
    {
        mp3CompressedTags tags;
        tags.artist = "Artist";
        tags.year = 1999;
        tags.channelMode = mp3CompressedTags::Mono;
        // The line with the Unique-ID is found inside the comment: fileCheckBEXT returns ABC123
        // without the label and the line feed.
        tags.comment = "Take 2\nUnique-ID: ABC123\n";
        storeField(song, ItemField::Id3, tags.encode());
        storeField(song, ItemField::FinderTags, "red\rblue");
        ItemDetails details;
        // The number of disks is in the upper half and the number of this disk in the lower one,
        // so the text is "1 of 2".
        details.setNumber(ItemDetail::DiskNumber, 2 << 16 | 1);
        details.setNumber(ItemDetail::BeatsPerMinute, 120);
        // The length is in seconds: 245 is 4 * 60 + 5 and is shown as 4:05.
        store(song, {MediaType::Mp3, 245}, details);
    }

    void describeMovie() const
    {
        ItemDetails details;
        // Each line has a start in seconds, then a tab and a title. 3725 seconds become 1:02:05,
        // while the first line has no title and is missing from VIDEOChaptersString.
        details.setText(ItemDetail::Chapters, "90\n3725\tPart 2");
        details.setNumber(ItemDetail::VideoBitRate, 800);
        details.setNumber(ItemDetail::Duration, 72000);
        // This value wins over the rounded 13 in the media information. 12.5 has an exact binary
        // form, so the test can compare it without a tolerance.
        details.setDecimal(ItemDetail::FramesPerSecond, 12.5);
        exifDataRecord exif; // many videos have only the date of their header, without seconds
        exif.exifVersion = 1;
        exif.exifDateTime = makeTamblorFullDateTime(2005, 8, 11, 14, 3, 0);
        storeField(movie, ItemField::Exif, exif.encode());
        // 65535 is the largest value of the 16-bit field and can't express the real length. The
        // text shows the 72000 seconds from the details instead, as 20:00:00.
        store(movie, {MediaType::QuickTime, 65535, 720 << 16 | 576, 13}, details);
    }

    // The order of these members matters: the items come from the disk and the disk comes from the
    // library, so each must be declared after the one it uses.
    SampleLibrary library;
    const QDateTime captured = civilDateTime(1955, 3, 4, 5, 6, 7);
    // The path a/photo.jpg also creates the folder a. The catalog therefore has five items, and
    // the song is number 3, after the folder and the photo.
    const ItemRef disk = library.add("Disk", {{"a/photo.jpg", 5}, {"song.mp3"}, {"movie.mov"}, {"plain"}});
    const ItemRef photo = itemAt(disk, "a/photo.jpg"), song = itemAt(disk, "song.mp3");
    const ItemRef movie = itemAt(disk, "movie.mov"), plain = itemAt(disk, "plain");
};
}

// Preferences refer to getters by these names, so renaming or removing a getter would leave stored
// columns or sort orders without a match.
TEST(ItemGetters, KnowEveryStoredNameOnce)
{
    // Each piece of the literal ends with a space, which keeps the names apart where the pieces
    // join. The last space would yield an empty name if empty parts weren't skipped.
    for (const QString &name : QString(storedNames).split(' ', Qt::SkipEmptyParts))
        EXPECT_NE(ItemGetter::named(name), nullptr) << qPrintable(name);
    // Comparing addresses finds duplicates: if two getters shared a name, the lookup could return
    // one of them at most, and the other would fail here.
    for (const ItemGetter &getter : ItemGetter::all())
        EXPECT_EQ(ItemGetter::named(getter.name()), &getter) << qPrintable(getter.name());
    // The lookup distinguishes upper and lower case, since "name" is in the list above.
    EXPECT_EQ(ItemGetter::named(u"Name"), nullptr);
}

TEST_F(DescribedItems, AreReadByName)
{
    // The text is stored with the catalog, yet the rows below expect it from the photo as well as
    // from the disk.
    EXPECT_EQ(dbSetCatalogString(disk->itemID(), CatalogString::Extra5, "Shelf"), 0);
    const struct {
        ItemRef item;
        const char16_t *getter;
        const char *text;
    } cases[] = {
        {photo, u"nameNoSuffix", "photo"},
        {photo, u"fileNameSuffix", "JPG"},
        {photo, u"PATHCol", "/Disk/a/photo.jpg"},
        {photo, u"dimensions", "640 x 480"},
        {photo, u"mediaHeightString", "480"},
        {photo, u"mediaFPS", ""},
        {photo, u"objectInfo", "f8, 640 x 480"},
        {photo, u"EXIFCameraMaker", "Maker"},
        {photo, u"EXIFCameraModel", "Model"},
        {photo, u"EXIFLensName", "Lens"},
        {photo, u"EXIFCaptureDateSecondsString", "07"},
        {photo, u"GPSValueString", "0.000000, -12.500000"},
        {photo, u"IPTCCity", "Köln"},
        {photo, u"IPTCLocation", "Harbour"},
        {photo, u"IPTCPersons", "Ann, Bob"},
        {photo, u"IPTCKeywordsWithComma", "sea, sand"},
        {photo, u"tags", "sea sand"},
        {photo, u"XMPContactWebsite", "example.org"},
        {photo, u"starRatingString", "★★★☆☆"},
        {photo, u"CATExtra5", "Shelf"},
        {disk, u"CATExtra5", "Shelf"},
        {disk, u"CATNumFilesFolders", "5"},
        {song, u"ID3Artist", "Artist"},
        {song, u"ID3Year", "1999"},
        {song, u"ID3BPM", "120"},
        {song, u"ID3DiskNumber", "1 of 2"},
        {song, u"audioChannels", "1"},
        {song, u"fileCheckBEXT", "ABC123"},
        {song, u"mediaDurationString", "4:05"},
        {song, u"finderTagsWithComma", "red, blue"},
        {movie, u"VIDEOChaptersString", "1:02:05\tPart 2"},
        {movie, u"VIDEOBitrateNumber", "800 kb/s"},
        {movie, u"EXIFDateNoTimeString", "Thu Aug 11, 2005"},
        {movie, u"objectInfo", "20:00:00, 720 x 576"},
        {itemAt(disk, "a"), u"starRatingString", ""},
    };
    for (const auto &row : cases)
        EXPECT_EQ(itemText(*row.item, row.getter).toStdString(), row.text)
            << qPrintable(QString::fromUtf16(row.getter));
}

TEST_F(DescribedItems, HaveTheirTypes)
{
    // The result of the lookup is used without a check, so a misspelt name here would crash the
    // test rather than fail it.
    const auto itemValue = [](const VextalItem &item, QStringView getter) {
        return ItemGetter::named(getter)->value(item);
    };
    EXPECT_EQ(itemValue(*photo, u"size"), QVariant(qint64(5)));
    EXPECT_EQ(itemValue(*photo, u"EXIFCrDate"), captured);
    EXPECT_EQ(itemValue(*photo, u"creationDate"), convTMTimeToNSDate(30'000'002));
    EXPECT_EQ(itemValue(*photo, u"GPSLongitude"), -12.5);
    EXPECT_EQ(itemValue(*movie, u"mediaFPS"), 12.5);
    // Absent data must give an invalid QVariant, not a zero or an empty text that could pass for a
    // real value.
    for (const char16_t *getter :
        {u"EXIFCrDate", u"modificationDate", u"mediaWidth", u"comment", u"GPSLatitude"})
        EXPECT_FALSE(itemValue(*plain, getter).isValid()) << qPrintable(QString::fromUtf16(getter));

    // The sort numbers put a file without media information first, then audio, then photos. The
    // movie comes after the photo in compareMediaInfo.
    const ItemGetter *media = ItemGetter::named(u"mediaInfoSortObject");
    EXPECT_LT(media->number(*plain), media->number(*song));
    EXPECT_LT(media->number(*song), media->number(*photo));
    EXPECT_EQ(movie->compareMediaInfo(*photo), 1);
}

// True if stringForType can be called with a value of this type. The check happens during
// compilation, so a wrong overload stops the build instead of failing a test.
template <typename Code>
constexpr bool isStringType = requires(const VextalItem &item, Code code)
{
    item.stringForType(code);
};
// Plain integers and the codes of ItemString must not be accepted, because the same number may
// select another text there.
static_assert(isStringType<StringType::Code> && !isStringType<ItemString::Code> && !isStringType<int>);

TEST_F(DescribedItems, AreReadByTheirStringTypes)
{
    EXPECT_EQ(dbSetCatalogString(disk->itemID(), CatalogString::Location, "Attic"), 0);
    const std::pair<int, const char *> cases[] = {{12, "photo.jpg"}, {16, "-"}, {22, "Attic"}, {39, ""},
        {40, "Caption"}, {41, "Köln"}, {44, "Harbour"}, {55, ""}, {56, "Job"}, {83, ""},
        {1127, "example.org"}, {1131, "never"}, {1132, ""}};
    // The conversion to std::string makes null and empty texts equal, so these rows don't tell one
    // from the other.
    for (const auto &[type, text] : cases)
        EXPECT_EQ(photo->stringForType(StringType::Code(type)).toStdString(), text) << type;
    EXPECT_EQ(library.addFolder("Shelf")->stringForType(StringType::Created), "");
    // The parts of a date have leading zeros. March comes from the capture date in the details, as
    // the EXIF record says January.
    EXPECT_EQ(photo->exifTag(ExifTag::Month), "03");
    EXPECT_EQ(plain->exifTag(ExifTag::Year), "2017"); // the year the file was created
}

TEST_F(DescribedItems, KeywordsAndAnnotations)
{
    EXPECT_EQ(photo->keywords(), QStringList({"sea", "sand"}));
    // The song has no IPTC record, so its keywords are the Finder tags.
    EXPECT_EQ(song->keywords(), QStringList({"red", "blue"}));
    EXPECT_EQ(photo->customFieldValue("Job"), "a=b");
    EXPECT_TRUE(photo->customFieldValue("job").isNull());
    // The next line depends on these names, so the test stops here if they can't be stored.
    ASSERT_EQ(library.database->setAnnotationFieldNames({"Fee", "Job"}), 0);
    // The fields of the item come first, in their stored order, then the names from the database
    // that it lacks. Job is in both and is listed once.
    EXPECT_EQ(photo->Annotations(), QStringList({"Client", "Job", "Fee"}));
}

TEST_F(DescribedItems, ReturnTheRequestedMetadata)
{
    const QVariantMap all = photo->metaDataDictWithXMP(true, true, true);
    EXPECT_TRUE(all["mddXMPData"].toString().contains("<xmpCity>Köln</xmpCity>"));
    EXPECT_EQ(all["mddEXIFDate"], captured);
    EXPECT_TRUE(all["mddGPSGeoTag"].toString().endsWith(
        "<XMLGeoTag>\n<longitude>-12.50000000000000</longitude>\n</XMLGeoTag>\n"));
    // The second argument alone selects the date, and parts that weren't requested have no key at
    // all, not even an empty one.
    EXPECT_EQ(photo->metaDataDictWithXMP(false, true, false).keys(), QStringList{"mddEXIFDate"});
    EXPECT_TRUE(plain->metaDataDictWithXMP(true, true, true).isEmpty());
}

TEST_F(DescribedItems, AnAudioCDHasNeitherSizesNorDates)
{
    // Nothing but the type of the catalog changes; the items and their fields stay as the fixture
    // wrote them.
    EXPECT_EQ(dbSetCatalogMediaType(disk->itemID(), VolumeType::AudioCD), 0);
    // Track names begin with the item number, which is 3 because the folder and the photo come
    // before the song. PlainName leaves the number out.
    EXPECT_EQ(song->name(), "3. song.mp3");
    EXPECT_EQ(song->stringForType(StringType::PlainName), "song.mp3");
    EXPECT_FALSE(song->size() || disk->size() || song->creationDate().isValid());
    EXPECT_EQ(song->sizeInMB(), "");
    EXPECT_EQ(song->stringForType(StringType::Modified), "");
}

// Even for items that were deleted or never existed.
TEST_F(DescribedItems, CanBeReadOnAnyThreadWithoutAskingForTheMedium)
{
    // Takes the place of the code that asks for a medium and counts the requests until the end of
    // the test.
    const Installed<MediumAt> away;
    // Besides ordinary items, the list has a library folder, an unknown item, an unknown catalog
    // and an item from an empty token. Reading them must give stable values too.
    const ItemList items = {photo, song, movie, plain, disk, library.addFolder("Shelf"),
        VextalItem::itemWithCatItem(disk->itemID(), 999), VextalItem::itemWithCatalog(999),
        VextalItem::itemWithPMRToken({})};
    // The lambda refers to the local items, so they must outlive the threads. They do, because the
    // futures are declared later and their destructors wait for the threads.
    const auto readAll = [&] {
        QStringList texts;
        for (const ItemGetter &getter : ItemGetter::all()) {
            for (const ItemRef &item : items)
                texts << getter.text(*item) << getter.value(*item).toString();
        }
        return texts;
    };
    std::vector<std::future<QStringList>> others;
    // Without std::launch::async the work could be deferred until get() and then run on this
    // thread, and nothing would be read in parallel.
    for (int i = 0; i < 3; ++i)
        others.push_back(std::async(std::launch::async, readAll));
    // This thread reads while the other three may still be running, so up to four readers overlap.
    const QStringList mine = readAll();
    for (auto &other : others)
        EXPECT_EQ(other.get(), mine);
    // Checked last, when get() has waited for all the threads and no further request can arrive.
    EXPECT_EQ(away->timesAskedFor, 0);
}
