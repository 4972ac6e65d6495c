/*
 * Tests readIView() with XML that the helpers put together: itemAt() makes one media item and
 * exportOf() wraps items into a whole export. The tests follow the values from there to the places
 * where the catalog keeps them: paths become volumes and folders, and the other elements end up in
 * the item record, the media info or the IPTC, Exif, ID3 and detail fields. The last tests cover
 * thumbnails beside the export, damaged files and Stop.
 */
#include "importers/markup/markup.h"

#include "catalog/fixtures/testdatabase.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "importers/foreignfile.h"
#include "support/pictures.h"

#include <QDir>

// The order of the user fields matters: an item refers to them by number, so UserField_1 is "Room"
// and UserField_2 is "Mood".
static QByteArray exportOf(const QByteArray &items, const QByteArray &pathType = "Posix")
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<CatalogType>\n <Catalog pathType=\"" + pathType
        + "\"/>\n <UserFieldList><UserField>Room</UserField><UserField>Mood</UserField></UserFieldList>\n"
          " <MediaItemList>\n"
        + items + " </MediaItemList>\n</CatalogType>\n";
}

// The file name is what follows the last separator. The slash is looked for first and the colon
// last, because "D:\a\b.jpg" also contains a colon and has to give "b.jpg". The text in more goes
// inside AssetProperties after the size of 10, and groups follows behind that element.
static QByteArray itemAt(const QByteArray &path, const QByteArray &more = {}, const QByteArray &groups = {})
{
    return "<MediaItem><AssetProperties><Filepath>" + path + "</Filepath><Filename>"
        + path.mid(path.lastIndexOf(path.contains('/') ? '/'
                           : path.contains('\\')       ? '\\'
                                                       : ':')
            + 1)
        + "</Filename><FileSize>10</FileSize>" + more + "</AssetProperties>" + groups + "</MediaItem>\n";
}

TEST(IView, PutsEveryItemOnItsVolumeAndIntoItsFolders)
{
    ForeignFile file("Pictures.xml",
        exportOf(itemAt("file:///Volumes/A/x/y/p.jpg") + itemAt("file:///Volumes/B%20%26%20C/M%C3%BCll/q.jpg")
            + itemAt("file:///volumes/A/y/r.jpg") + itemAt("file:///Volumes/A/top.jpg")
            + itemAt("file://localhost/Volumes/A/x/y/z.jpg") + itemAt("file:///Users/jo/home.jpg")
            + "<MediaItem><AssetProperties><Filename>nowhere</Filename></AssetProperties></MediaItem>"));
    EXPECT_EQ(file.read(readIView).kind, ImportOutcome::Imported);
    // Volumes A, "B & C" and one for the path outside of /Volumes. The item without a Filepath is
    // left out.
    ASSERT_EQ(file.catalogs.size(), 3);
    EXPECT_EQ(file.catalogs[0].text(CatalogField::VolumeName), "A");
    EXPECT_EQ(file.catalogs[0].text(CatalogField::Comment), "Catalog imported from iView");
    // A folder gets its ID when the first item inside needs it, which is why "x/" and "x/y/" come
    // before "p.jpg". Sizes add up through all parents: "x/" has 20 from "p.jpg" and "z.jpg".
    // "/volumes" in small letters and the host "localhost" lead to the same volume A.
    EXPECT_EQ(file.catalogs[0].tree(),
        QStringList(
            {"x/ 20", "x/y/ 20", "x/y/p.jpg 10", "y/ 10", "y/r.jpg 10", "top.jpg 10", "x/y/z.jpg 10"}));
    // Percent escapes are decoded as UTF-8, in names of volumes and of folders.
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "B & C");
    EXPECT_EQ(file.catalogs[1].tree(), QStringList({"Müll/ 10", "Müll/q.jpg 10"}));
    // Without a volume in the path, the catalog is named after the export file, and the whole path
    // is kept as folders.
    EXPECT_EQ(file.catalogs[2].text(CatalogField::Name), "Pictures");
    EXPECT_EQ(file.catalogs[2].tree(), QStringList({"Users/ 10", "Users/jo/ 10", "Users/jo/home.jpg 10"}));

    // The pathType of the export decides how a path is split. The first part is the volume, and
    // for DOS it keeps its colon.
    const struct {
        QByteArray type, path;
        QString volume;
    } others[] = {{"MAC", "Disk:a:b.jpg", "Disk"}, {"DOS", "D:\\a\\b.jpg", "D:"}};
    for (const auto &[type, path, volume] : others) {
        file.write(exportOf(itemAt(path), type));
        file.read(readIView);
        ASSERT_EQ(file.catalogs.size(), 1);
        EXPECT_EQ(file.catalogs[0].text(CatalogField::Name), volume);
        EXPECT_EQ(file.catalogs[0].tree(), QStringList({"a/ 10", "a/b.jpg 10"}));
    }
}

TEST(IView, KeepsTheValuesOfAPhoto)
{
    ForeignFile file("photos.xml",
        exportOf(itemAt("file:///Volumes/A/p.jpg",
            "<FileSize>5000000000</FileSize><MediaType>JPEG</MediaType><Rating>4</Rating><Label>3</Label>"
            "<Created>2005:03:7 10:20:30</Created><Modified>2006:03:07 10:20:30</Modified>",
            "<UserFields><UserField_2>calm</UserField_2><UserField_1>hall</UserField_1></UserFields>"
            "<MediaProperties><Height>300</Height><Width>400</Width><Depth>24</Depth></MediaProperties>"
            "<MetaDataFields><ExifVersion>2.2</ExifVersion><Model>Box 3</Model><ISOSpeedRating>200"
            "</ISOSpeedRating><ExposureTime>1/250</ExposureTime><Aperture>f2.8</Aperture><Lens>Wide</Lens>"
            "<CaptureDate>2005:03:07 10:20:30</CaptureDate><Flash>ON, red eye</Flash>"
            "<Latitude>N 051° 30' 12.34</Latitude><Longitude>W 000° 07' 30.00</Longitude></MetaDataFields>"
            "<AnnotationFields><Caption>Tom &amp; "
            "<b>Jerry</b></Caption><Keyword>a</Keyword><Keyword>b</Keyword>"
            "<City>Bern</City></AnnotationFields>")));
    file.read(readIView);
    ASSERT_EQ(file.catalogs.size(), 1);
    const ForeignCatalog &disk = file.catalogs[0];
    const ItemRecord photo = disk.record("p.jpg");
    // The second FileSize replaces the 10 from itemAt(). The value does not fit into 32 bits, so
    // it would show a size cut off on the way.
    EXPECT_EQ(photo.size(), 5000000000u);
    EXPECT_EQ(labelOf(photo), 3);
    EXPECT_EQ(photo.type, fileCode("JPEG"));
    // The day is written as "7" without a zero and still has to be read. The 30 seconds of the
    // text do not show up in the expected time.
    EXPECT_EQ(photo.created, makeTamblorFullDateTime(2005, 3, 7, 10, 20, 0));
    EXPECT_EQ(photo.modified, makeTamblorFullDateTime(2006, 3, 7, 10, 20, 0));
    EXPECT_TRUE(photo.flags & ItemFlag::HasMetadata);
    EXPECT_TRUE(photo.flags & ItemFlag::HasDetails);
    // Width and height share one number, with the width in the upper 16 bits: 400 << 16 | 300 is
    // 26214700.
    EXPECT_EQ(disk.field("p.jpg", ItemField::MediaInfo),
        (tmMediaInfo{MediaType::Jpeg, 24, 400 << 16 | 300, 0, 0}.encode()));

    const auto iptc = iptcFullData::decode(disk.field("p.jpg", ItemField::Iptc)).value();
    // The text inside the nested element belongs to the caption, and only the tags go away.
    EXPECT_EQ(iptc.texts[IptcText::Caption], "Tom & Jerry");
    // Repeated Keyword elements become one text, separated by carriage returns.
    EXPECT_EQ(iptc.texts[IptcText::Keywords], "a\rb");
    EXPECT_EQ(iptc.texts[IptcText::City], "Bern");
    EXPECT_EQ(iptc.rating, 4);
    // The numbers are replaced by the names from the head of the export, in the order in which the
    // item lists them: UserField_2 comes first and is "Mood".
    EXPECT_EQ(iptc.customFields, "Mood=calm\nRoom=hall");

    const QByteArray packed = disk.field("p.jpg", ItemField::Exif);
    const auto exif = exifDataRecord::decode(packed).value();
    EXPECT_EQ(exif.exifVersion, 0x30323200); // like for a photo on a disk; shown as "2.2"
    EXPECT_EQ(exif.exifStrings[ExifText::CameraModel], "Box 3");
    EXPECT_EQ(exif.exifISOSpeedRating, 200);
    EXPECT_EQ(exif.exifExposureTime, makeRational(1, 250));
    // "f2.8" is kept as the fraction 28/10, without rounding.
    EXPECT_EQ(exif.exifFNumber, makeRational(28, 10));
    // Text after "ON" does not matter.
    EXPECT_TRUE(exif.exifFlash);
    const ExifPosition position = exifGetGPSValues(packed).value();
    // 51° 30' 12.34" is 51 + 30/60 + 12.34/3600, about 51.5034.
    EXPECT_NEAR(position.latitude, 51.5034, 0.0001);
    // West is negative: 7' 30" is 7/60 + 30/3600 = 0.125.
    EXPECT_NEAR(position.longitude, -0.125, 0.0001);
    // The lens goes to the item details and not to the Exif record, hence the flag HasDetails
    // above.
    EXPECT_EQ(
        ItemDetails::decode(disk.field("p.jpg", ItemField::Details)).text(ItemDetail::LensName), "Wide");
}

TEST(IView, KeepsTheValuesOfSongsAndVideos)
{
    ForeignFile file("media.xml",
        exportOf(itemAt("file:///Volumes/A/s.mp3", "<MediaType>MP3 </MediaType><Label>16</Label>",
                     "<MediaProperties><Duration>03:25</Duration></MediaProperties><AnnotationFields>"
                     "<Product>Song</Product><Author>Band</Author><Headline>Album</Headline>"
                     "<Caption>Live</Caption></AnnotationFields>")
            + itemAt("file:///Volumes/A/f.mov", "<MediaType>MooV</MediaType>",
                "<MediaProperties><Height>480</Height><Width>640</Width><Duration>01:02:03</Duration>"
                "<AverageFrameRate>25000</AverageFrameRate></MediaProperties>")));
    file.read(readIView);
    ASSERT_EQ(file.catalogs.size(), 1);
    const ForeignCatalog &disk = file.catalogs[0];
    // A label of 16 is not taken over and leaves the item without one, unlike the 3 of the photo
    // above.
    EXPECT_EQ(labelOf(disk.record("s.mp3")), 0);
    const QByteArray song = disk.field("s.mp3", ItemField::Id3);
    // Song values arrive in fields meant for pictures: Product is the title, Author the artist,
    // Headline the album and Caption the comment.
    EXPECT_EQ(mp3GetStringRef(song, Id3Text::Title), "Song");
    EXPECT_EQ(mp3GetStringRef(song, Id3Text::Artist), "Band");
    EXPECT_EQ(mp3GetStringRef(song, Id3Text::Album), "Album");
    EXPECT_EQ(mp3GetStringRef(song, Id3Text::Comment), "Live");
    // 03:25 is 3 * 60 + 25 = 205 seconds.
    EXPECT_EQ(
        disk.field("s.mp3", ItemField::MediaInfo), (tmMediaInfo{MediaType::Mp3, 205, 0, 0, 0}.encode()));
    // 01:02:03 is 3600 + 120 + 3 = 3723 seconds, and the frame rate of 25000 is given in
    // thousandths.
    EXPECT_EQ(disk.field("f.mov", ItemField::MediaInfo),
        (tmMediaInfo{MediaType::QuickTime, 3723, 640 << 16 | 480, 25, 0}.encode()));
}

TEST(IView, FindsThumbnailsBesideTheFileAndNowhereElse)
{
    TestDatabase database; // thumbnails are kept in its folder meanwhile
    database.open();
    const auto withThumbnail = [](const QByteArray &name, const QByteArray &source) {
        return itemAt("file:///Volumes/A/" + name, "<ThumbnailSource>" + source + "</ThumbnailSource>");
    };
    // Only "a.jpg" has a picture inside the folder of the export. The source of "b.jpg" does not
    // exist, that of "c.jpg" climbs out with "..", and that of "d.jpg" is a link in the folder
    // that points outside.
    ForeignFile file("photos.xml",
        exportOf(withThumbnail("a.jpg", "thumbs/1.jpg") + withThumbnail("b.jpg", "thumbs/none.jpg")
            + withThumbnail("c.jpg", "../outside.jpg") + withThumbnail("d.jpg", "thumbs/link.jpg")));
    const QString outside = file.folder() + "/../outside.jpg";
    QDir(file.folder()).mkdir("thumbs");
    writeFile(file.folder() + "/thumbs/1.jpg", savedAs(quarteredPicture(160, 120), "jpg"));
    writeFile(outside, savedAs(quarteredPicture(160, 120), "jpg"));
    QFile::link(outside, file.folder() + "/thumbs/link.jpg");
    file.read(readIView);
    // Only after reading: without a real picture there, "c.jpg" and "d.jpg" would pass merely
    // because nothing was found. It lies beside the temporary folder and is not deleted with it.
    QFile::remove(outside);
    ASSERT_EQ(file.catalogs.size(), 1);
    const ForeignCatalog &disk = file.catalogs[0];
    // The letters name the colors of the four quarters, so this also shows that the picture was
    // not turned or mixed up.
    EXPECT_EQ(quarterColors(QImage::fromData(disk.thumbnail("a.jpg"), "jpg")), "rgbw");
    EXPECT_TRUE(disk.record("a.jpg").flags & ItemFlag::HasBlocks);
    for (const char *none : {"b.jpg", "c.jpg", "d.jpg"})
        EXPECT_FALSE(disk.record(none).flags & ItemFlag::HasBlocks) << none;
}

TEST(IView, DistinguishesOtherFilesFromDamagedOnes)
{
    const QByteArray two = exportOf(itemAt("file:///Volumes/A/1") + itemAt("file:///Volumes/A/2"));
    // Without the Catalog element a file belongs to another format. A complete export without
    // items is a success with no catalog, and one that breaks off is Trouble, with whatever was
    // read until then.
    const struct {
        QByteArray content;
        ImportOutcome::Kind kind;
        size_t catalogs;
    } cases[] = {
        {"<plist/>", ImportOutcome::OtherFormat, 0},
        {"no XML", ImportOutcome::OtherFormat, 0},
        {"<CatalogType><MediaItemList/></CatalogType>", ImportOutcome::OtherFormat, 0},
        {exportOf({}), ImportOutcome::Imported, 0},
        {two.first(two.indexOf("<MediaItem>")), ImportOutcome::Trouble, 0},
        {two.first(two.lastIndexOf("<Filename>")), ImportOutcome::Trouble, 1},
    };
    ForeignFile file("a.xml");
    for (const auto &[content, kind, catalogs] : cases) {
        file.write(content);
        EXPECT_EQ(file.read(readIView).kind, kind) << content.constData();
        EXPECT_EQ(file.catalogs.size(), catalogs) << content.constData();
    }
    // From the last case, which is cut within the second item: only the first, complete item is
    // listed.
    EXPECT_EQ(file.catalogs[0].tree(), QStringList("1 10"));

    QByteArray many;
    for (int i = 0; i < 1000; ++i)
        many += itemAt("file:///Volumes/A/" + QByteArray::number(i));
    file.write(exportOf(many));
    StoppedProgress progress(300);
    // Stop is not a failure: the items found so far are kept and the outcome is the same as for a
    // full import.
    EXPECT_EQ(file.read(readIView, progress).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 1);
    // A range, because the reader may take in a few more items before it notices the Stop.
    EXPECT_GE(file.catalogs[0].tree().size(), 300);
    EXPECT_LT(file.catalogs[0].tree().size(), 1000);
}
