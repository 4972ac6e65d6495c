/*
 * Puts names, dates, places and other values into videos and the sidecars beside them, then checks
 * where ReadVideo stores them and which source wins when several disagree. The helpers at the top
 * build atoms, XMP and XML, and videoWith puts such atoms into a movie, while video leaves the
 * tags to ffmpeg. The MakerData tests and part of one other call the parsers without a video.
 * Sidecars are found by the name of the video and must be written before it is read.
 */
#include "metadata/movies/videos.h"

#include "cataloging/timezone.h"
#include "metadata/movies/makerdata.h"
#include "metadata/xmpsamples.h"
#include "support/fuzz.h"

#include <QDir>

namespace {
// The upper 16 bits of the leading number hold the length and the lower 16 the language, here 0.
// Five letters give 0x00050000, and more than 65535 bytes wouldn't fit.
QByteArray userText(const QByteArray &type, const QByteArray &text)
{
    return atomOf(type, lettersOf(quint32(text.size()) << 16) + text);
}

// The attributes land inside an open tag, so their values need quotes, and p and tiff are the
// prefixes declared for them.
QByteArray xmpSaying(const QByteArray &attributes)
{
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
           "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
           "<rdf:Description rdf:about='' xmlns:p='http://ns.adobe.com/photoshop/1.0/' "
           "xmlns:tiff='http://ns.adobe.com/tiff/1.0/' "
        + attributes + "/></rdf:RDF></x:xmpmeta>";
}

// An entry is a 32-bit tag, a 16-bit type, a 16-bit count and the values, all big-endian. Type and
// count must match the bytes that follow, or the next entry would be looked for in the wrong
// place. Type 2 is text including its closing zero, 3 a 16-bit number and 5 a pair of 32-bit
// numbers.
QByteArray nikonBlock()
{
    ByteWriter block(ByteReader::BigEndian);
    block.bytes("....NCTG").u32(1).u16(2).u16(6).field("Nikon", 6).u32(9).u16(3).u16(2).u32(0);
    block.u32(0x12)
        .u16(2)
        .u16(20)
        .field("2019:07:28 14:03:59", 20)
        .u32(0x1200001)
        .u16(2)
        .u16(2)
        .field("S", 2);
    // The latitude is 33/1 degrees, 3000/100 = 30 minutes and 0/0 seconds. A pair with a zero
    // denominator must count as nothing, so with S this is -33.5.
    block.u32(0x1200002).u16(5).u16(3).u32(33).u32(1).u32(3000).u32(100).u32(0).u32(0);
    block.u32(0x1200003).u16(2).u16(2).field("E", 2).u32(0x1200004).u16(5).u16(3).u32(151).u32(1).zeros(16);
    return block.u32(0x1200006).u16(5).u16(1).u32(12345).u32(100).result();
}

const QByteArray credits =
    "<plist><dict><key>cast</key><array><dict><key>name</key><string>Ann</string></dict>"
    "</array><key>studio</key><string>Lake</string></dict></plist>";

// Only the way the latitude is written varies between the tests. The longitude 139;30:0 with W is
// -139.5.
QByteArray clipSidecar(const QByteArray &latitude)
{
    return "<NonRealTimeMeta><Device manufacturer='Sony' modelName='A7'/><AcquisitionRecord><Group "
           "name='ExifGPS'>"
           "<Item name='LatitudeRef' value='N'/><Item name='Latitude' value='"
        + latitude
        + "'/><Item name='Longitude' value='139;30:0'/><Item name='LongitudeRef' value='W'/>"
          "<Item name='Altitude' value='40.5'/></Group></AcquisitionRecord></NonRealTimeMeta>";
}
}

TEST_F(Videos, QuickTimeItemsAreReadInAllFormats)
{
    const QByteArray version = lettersOf(0);
    // Four zero bytes serve as version and flags of an atom, and once more in front of the
    // credits.
    const QByteArray named = atomOf("----",
        atomOf("mean", version + "com.apple.iTunes") + atomOf("name", version + "iTunMOVI")
            + atomOf("data", lettersOf(1) + version + credits));
    // The literal is split because the A would otherwise be read as another digit of the hex
    // escape.
    const QByteArray list = itemAtomOf("\xA9"
                                       "ART",
                                "Bea")
        + itemAtomOf("sdes", "Short") + itemAtomOf("rtng", "\4", 21) + named;
    // The old text atoms use Mac Roman, where 8C is å. In titl two more bytes stand between the
    // version and the text and must not end up in the title.
    const QByteArray userData = userText("\xA9nam", "\x8Clbum") + userText("\xA9mak", "Earlier")
        + atomOf("titl", version + "\x55\xC4Title") + atomOf("meta", version + atomOf("ilst", list));
    // quicktime.make must win over the maker in the user data before it and the manufacturer after
    // it, and a second location of 0, 0 must not move the place. The empty scene name adds no line
    // to the comment, and the last comma no keyword.
    const ReadVideo read(videoWith("a.mov",
        atomOf("udta", userData)
            + keyed({{"com.apple.quicktime.make", "Maker"}, {"com.apple.proapps.manufacturer", "Other"},
                {"com.apple.quicktime.keywords", "sea, sun,"}, {"com.arri.camera.LensType", "Prime"},
                {"com.apple.quicktime.creationdate", "2021-03-04T05:06:07+0100"},
                {"com.apple.quicktime.location.ISO6709", "+48.8577+002.2950-010.000/"},
                {"com.arri.camera.ReelName", "A001"}, {"com.arri.camera.SceneName", ""},
                {"com.arri.camera.TakeName", "3"}, {"com.blackmagic-design.shutterSpeed", "1/50"}})
            + keyed({{"com.apple.quicktime.location.ISO6709", "+00.0000+000.0000/"}})
            + keyed({{"com.blackmagic-design.camera.iso", lettersOf(800)}}, 22)));
    EXPECT_EQ(read.iptc.texts[IptcText::ObjectName], "ålbum");
    EXPECT_EQ(read.iptc.texts[IptcText::Keywords], "sea\rsun");
    EXPECT_EQ(read.iptc.rating, 4);
    EXPECT_EQ(read.tags.title + read.tags.artist, "TitleBea");
    EXPECT_EQ(read.tags.comment, "Cast:\nAnn\n\nStudio:\nLake\n\n");
    EXPECT_EQ(read.tags.year, 2021);
    // The time of day stays as the camera wrote it. The +0100 doesn't shift it.
    EXPECT_EQ(read.date(), "2021-03-04 05:06");
    EXPECT_EQ(read.details.number(ItemDetail::CaptureDate), exifParseLongDateAndTime("2021:03:04 05:06:07"));
    EXPECT_EQ(read.details.text(ItemDetail::ExtendedDescription), "Short");
    EXPECT_EQ(read.details.text(ItemDetail::LensName), "Prime");
    EXPECT_EQ(read.exif.exifStrings[ExifText::CameraMake], "Maker");
    EXPECT_EQ(read.exif.exifStrings[ExifText::UserComment], "Reel name: A001\nTake: 3\n");
    EXPECT_EQ(read.exif.exifISOSpeedRating, 800);
    EXPECT_EQ(read.exif.exifExposureTime, makeRational(1, 50));
    EXPECT_NEAR(read.place.latitude, 48.8577, 1e-5);
    EXPECT_EQ(read.place.altitude, -10);
}

TEST_F(Videos, ACompressedHeaderIsReadToo)
{
    const QByteArray plain = contentOf(videoWith("a.mov", atomOf("udta", userText("\xA9nam", "Trailer"))));
    // The name of an atom follows its 4-byte size, so the atom starts 4 bytes earlier. It must be
    // the last one in the file, because everything from there on is packed.
    const qsizetype moov = plain.lastIndexOf("moov") - 4;
    // qCompress puts the unpacked size in 4 big-endian bytes before the zlib data, which is just
    // the layout of cmvd.
    const QByteArray packed = atomOf("dcom", "zlib") + atomOf("cmvd", qCompress(plain.sliced(moov)));
    // The bytes before the header keep their places, so its offsets to the frames remain valid.
    writeFile(path("b.mov"), plain.first(moov) + atomOf("moov", atomOf("cmov", packed)));
    EXPECT_EQ(ReadVideo(path("b.mov")).iptc.texts[IptcText::ObjectName], "Trailer");
}

TEST_F(Videos, TheDateOfTheHeaderIsLocalTime)
{
    const ReadVideo read(video("a.mp4", quarters() + "-metadata creation_time=2020-06-01T10:30:00Z"));
    const QDateTime moment({2020, 6, 1}, {10, 30}, Qt::UTC);
    EXPECT_EQ(read.date(), moment.toLocalTime().toString("yyyy-MM-dd HH:mm"));
    // Without a creation time the date must stay 0 and not become the first day of the container's
    // calendar.
    EXPECT_EQ(ReadVideo(videoWith("b.mp4", {})).exif.exifDateTime, 0);
}

TEST_F(Videos, ContainerKeysMatchInAnyCase)
{
    const TimeZone zone("XST5"); // west of UTC, which containers use for their times
    // The composer is set on the video stream and not on the file. The date gives only the year,
    // while creation_time, 10:30 UTC, becomes 05:30 in a zone five hours behind.
    const ReadVideo read(video("a.mkv",
        quarters()
            + "-metadata comment=Head -metadata synopsis=Story -metadata genre=Drama -metadata "
              "album_artist=All "
              "-metadata:s:v composer=Cleo -metadata date=1999-01-02 -metadata "
              "creation_time=2020-06-01T10:30:00Z"));
    EXPECT_EQ(read.iptc.texts[IptcText::Headline] + read.iptc.texts[IptcText::Caption], "HeadStory");
    EXPECT_EQ(read.tags.genre + read.tags.artist + read.tags.composer, "DramaAllCleo");
    EXPECT_EQ(read.tags.year, 1999);
    EXPECT_EQ(read.date(), "2020-06-01 05:30");
    EXPECT_TRUE(read.exif.exifStrings[ExifText::Software].startsWith("Lavf"));
}

TEST_F(Videos, ExifToolFindsADateThatTheKeysLack)
{
    const QString file = video("a.3gp", quarters() + "-c:v mpeg4");
    setTags(file, {"-XMP:DateTimeOriginal=2005:08:11 14:03:54"});
    EXPECT_EQ(ReadVideo(file).date(), "2005-08-11 14:03");
}

TEST(MakerData, Places)
{
    // The number of digits before the point decides the units: 4851.46 is 48 + 51.46 / 60 =
    // 48.85767, and 354122.2 is 35 + 41 / 60 + 22.2 / 3600 = 35.6895. Three digits such as 480 fit
    // no latitude, so the last two rows expect 0, 0 and no altitude.
    const struct {
        const char *text;
        double latitude, longitude;
        std::optional<double> altitude;
    } cases[] = {
        {"+48.8577+002.2950+035.000/", 48.8577, 2.295, 35},
        {"+4851.46+00217.70/", 48.85767, 2.295},
        {"-4851.46-00217.70+1560.123/+1", -48.85767, -2.295, 1560.123},
        {"+48+002+5.0", 48, 2, 5},
        {"+4851+00217/", 48.85, 2.28333},
        {"+354122.2+1394130.1/", 35.6895, 139.69169},
        {"+480+002"},
        {"nowhere"},
    };
    for (const auto &row : cases) {
        const Iso6709Place place = avConvParseISO6709(row.text);
        EXPECT_NEAR(place.latitude, row.latitude, 1e-5) << row.text;
        EXPECT_NEAR(place.longitude, row.longitude, 1e-5) << row.text;
        EXPECT_EQ(place.altitude, row.altitude) << row.text;
    }
}

TEST_F(Videos, FromNikon)
{
    const ReadVideo read(videoWith("a.mov", atomOf("udta", atomOf("NCDT", nikonBlock()))));
    EXPECT_EQ(read.exif.exifStrings[ExifText::CameraMake], "Nikon");
    EXPECT_EQ(read.date(), "2019-07-28 14:03");
    EXPECT_EQ(std::pair(read.place.latitude, read.place.longitude), std::pair(-33.5, 151.0));
    // 12345 / 100 is 123.45, which is kept in tenths without rounding up.
    EXPECT_EQ(read.exif.exifGPSAltitude, makeRational(1234, 10));
}

TEST(MakerData, SurvivesDamagedBytes)
{
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        exifDataRecord exif;
        miParseNikonNCDT(fuzzer.damaged(nikonBlock()), exif);
        ASSERT_LE(std::abs(exifConvertCoordinatesToFloat(exif.exifGPSLattitude)), 180);
        // Latin-1 turns each byte into one character, so damaged bytes reach the parser instead of
        // being replaced.
        const QString text = QString::fromLatin1(fuzzer.damaged("+4851.46+00217.70+1560.123/"));
        ASSERT_LE(std::abs(avConvParseISO6709(text).latitude), 90);
    }
}

TEST_F(Videos, FromSonyAndArri)
{
    // The root element is never closed, so the values must be taken without waiting for its end.
    const QByteArray xml = R"(<NonRealTimeMeta><VideoFrame videoCodec="AVC_3840" captureFps="50.00p"/>
        <Lens modelName="FE 24"/><Device manufacturer="Sony" modelName="FX3"/>)";
    // The spaces make this atom larger than 140,000 bytes. The same XML in a small free atom isn't
    // read, as the exifVersion of 0 below shows.
    const ReadVideo read(videoWith("a.MP4", {}, atomOf("free", QByteArray(140'000, ' ') + xml)));
    EXPECT_EQ(read.exif.exifStrings[ExifText::CameraMake] + read.exif.exifStrings[ExifText::CameraModel],
        "SonyFX3");
    EXPECT_EQ(read.exif.exifStrings[ExifText::UserComment], "Sony Video Codec: AVC_3840");
    EXPECT_EQ(read.details.text(ItemDetail::LensName), "FE 24");
    EXPECT_EQ(lettersOf(read.info.tmmiValue2), "AVC_");
    EXPECT_EQ(ReadVideo(videoWith("small.MP4", {}, atomOf("free", xml))).exif.exifVersion, 0);

    MovieRecords mxf;
    processSonyXML(
        xml + R"(<Metadata><com.arri.camera.ExposureIndexAsa value="800"/><ReelName value="A1"/>)", mxf);
    EXPECT_EQ(mxf.details.decimal(ItemDetail::SecondFrameRate), 50);
    EXPECT_EQ(mxf.exif.exifISOSpeedRating, 800);
    EXPECT_EQ(mxf.exif.exifStrings[ExifText::UserComment], "Reel: A1\n");
}

TEST_F(Videos, FromBlackmagicHaveValuesButNoStill)
{
    const ReadVideo read(videoWith("a.braw",
        keyed({{"manufacturer", "Maker"}, {"camera_type", "Pocket"}, {"date_recorded", "2019:06:12"},
            {"take", "3"}, {"scene", ""}, {"reel_name", "A001"}})
            + keyed({{"braw_codec_bitrate", lettersOf(2048000)}}, 77)));
    // The size is one number, with the width in the upper 16 bits and the height in the lower.
    EXPECT_EQ(read.info, (tmMediaInfo{MediaType::BlackmagicRaw, 1, 64 << 16 | 48, 25}));
    EXPECT_EQ(read.exif.exifStrings[ExifText::CameraModel], "Pocket");
    EXPECT_EQ(read.exif.exifStrings[ExifText::UserComment], "Reel name: A001\nTake: 3\n");
    EXPECT_EQ(read.date(), "2019-06-12 00:00");
    // 2048000 / 1024 = 2000.
    EXPECT_EQ(read.details.number(ItemDetail::VideoBitRate), 2000);
    EXPECT_TRUE(read.still.isNull());
}

TEST_F(Videos, RawFromCanonAndNikonAreReadByExifTool)
{
    // The preview is larger than the frames of 64 x 48, so a still of 128 x 96 shows that the
    // preview was used.
    const QByteArray preview = savedAs(quarteredPicture(160, 120), "jpg");
    const QByteArray items =
        atomOf("udta", userText("\xA9mod", "Z 9") + atomOf("NCDT", atomOf("NCVW", preview)));
    for (const auto &[name, type] : {std::pair("a.crm", MediaType::CanonCrm), {"a.nev", MediaType::Nev}}) {
        const ReadVideo read(videoWith(name, items));
        EXPECT_EQ(read.info, (tmMediaInfo{type, 1, 64 << 16 | 48}));
        EXPECT_EQ(read.exif.exifStrings[ExifText::CameraModel], "Z 9");
        EXPECT_EQ(read.still.size(), QSize(128, 96));
    }
}

TEST_F(Videos, KynoSidecarsAreReadForEveryFormat)
{
    QDir().mkpath(path(".LP_Store"));
    for (const QString &file : {videoWith("a.mov", {}), video("a.mkv", quarters())}) {
        // The name keeps the suffix of the video, so a.mov and a.mkv have separate sidecars. The
        // marker at 1750 ticks of 1/25 second is at 70 seconds, written as 1:10. The empty tag
        // name gives no keyword.
        writeFile(path(".LP_Store/" + QFileInfo(file).fileName() + ".lpmd"),
            R"(<m><marker><timestamp time-base="1/25">1750</timestamp><title>Kiss</title></marker>
            <rating>4</rating><title>You &amp; me</title><reel>7</reel><camera>B</camera>
            <tag-instance tag-name="a" /><tag-instance tag-name="" /><tag-instance tag-name="b" /></m>)");
        const ReadVideo read(file);
        EXPECT_EQ(read.iptc.rating, 4);
        EXPECT_EQ(read.iptc.texts[IptcText::ObjectName], "You & me");
        EXPECT_EQ(read.iptc.texts[IptcText::Keywords], "a\rb");
        EXPECT_EQ(read.exif.exifStrings[ExifText::UserComment], "Reel: 7\n1:10\nTitle: Kiss\n");
    }
    prefer("readKYNO", 0);
    EXPECT_EQ(ReadVideo(path("a.mov")).iptc.rating, 0);
}

// Nobody can edit a Kyno sidecar here, so it must not hide what people write.
TEST_F(Videos, EditsReplaceTheValuesOfKynoAndOfTheVideo)
{
    const QByteArray edits = xmpPacket("<xmp:Rating>5</xmp:Rating>" + xmpList("dc:subject", {"new"}));
    const QString inside = videoWith(
        "a.mov", atomOf("udta", atomOf("XMP_", edits)) + keyed({{"com.apple.quicktime.keywords", "old"}}));
    const QString beside = videoWith("b.mov", {});
    writeFile(path("b.xmp"), edits);
    QDir().mkpath(path(".LP_Store"));
    for (const QString &file : {inside, beside}) {
        // In this first read there is no .lpmd file yet, and the edits must already win over the
        // keywords in the video. In the second read that file may supply only the title, which the
        // edits lack.
        EXPECT_EQ(ReadVideo(file).iptc.texts[IptcText::Keywords], "new");
        writeFile(path(".LP_Store/" + QFileInfo(file).fileName() + ".lpmd"),
            R"(<m><rating>1</rating><title>Of Kyno</title><tag-instance tag-name="old" /></m>)");
        const ReadVideo read(file);
        EXPECT_EQ(read.iptc.rating, 5);
        EXPECT_EQ(read.iptc.texts[IptcText::Keywords], "new");
        EXPECT_EQ(read.iptc.texts[IptcText::ObjectName], "Of Kyno");
    }
}

TEST_F(Videos, AClipSidecarAddsMissingValues)
{
    const QString file = videoWith("clip.MP4", keyed({{"com.apple.quicktime.model", "Own"}}));
    // All three spellings must give the same position, with 27.12 seconds as 2712/100. The
    // altitude of 40.5 is read as 40. The model in the video stays, and only the missing make
    // comes from the sidecar.
    for (const char *latitude : {"35;39:27.12", "35:39:27.12", "35;39;27.12"}) {
        writeFile(path("clipM01.XML"), clipSidecar(latitude));
        const ReadVideo read(file);
        EXPECT_EQ(read.exif.exifGPSLattitude,
            (ExifCoordinate{makeRational(35, 1), makeRational(39, 1), makeRational(2712, 100), 'N'}));
        EXPECT_EQ(std::pair(read.place.longitude, read.place.altitude), std::pair(-139.5, 40.0));
        EXPECT_EQ(read.exif.exifStrings[ExifText::CameraMake] + read.exif.exifStrings[ExifText::CameraModel],
            "SonyOwn");
    }
    const QByteArray sidecar = clipSidecar("35;39:27.12");
    // A sidecar that breaks off near its end or has a DOCTYPE is refused as a whole, although the
    // position itself is complete in both.
    for (const QByteArray &refused : {sidecar.chopped(5), "<!DOCTYPE a [<!ENTITY b 'c'>]>" + sidecar}) {
        writeFile(path("clipM01.XML"), refused);
        EXPECT_FALSE(ReadVideo(file).exif.hasPosition()) << refused.first(9).constData();
    }
}

TEST_F(Videos, XmpFromTheSidecarAndFromTheVideo)
{
    // This sidecar belongs to the videos named a with any suffix used below. Its headline wins
    // over theirs, but values it lacks, such as the title, are kept.
    writeFile(path("a.xmp"), xmpSaying("p:Headline='Beside' tiff:Model='Camera'"));
    writeFile(path("a.vtag"), R"({"description": "Seen"})");
    const ReadVideo mkv(video("a.mkv", quarters() + "-metadata comment=Own -metadata title=Kept"));
    EXPECT_EQ(mkv.iptc.texts[IptcText::Headline] + mkv.iptc.texts[IptcText::ObjectName], "BesideKept");
    EXPECT_EQ(mkv.exif.exifStrings[ExifText::CameraModel], "Camera");
    EXPECT_FALSE(mkv.exif.exifStrings[ExifText::Software].isEmpty());
    EXPECT_EQ(mkv.details.text(ItemDetail::SidecarDescription), "Seen");

    // Even a file that can't be read as a video gets the values of its sidecar.
    writeFile(path("a.avi"), "no video");
    EXPECT_EQ(ReadVideo(path("a.avi")).iptc.texts[IptcText::Headline], "Beside");

    const QString mov =
        videoWith("a.mov", atomOf("udta", atomOf("XMP_", xmpSaying("p:Headline='Inside' p:City='Rome'"))));
    const iptcFullData both = ReadVideo(mov).iptc;
    EXPECT_EQ(both.texts[IptcText::Headline] + both.texts[IptcText::City], "BesideRome");
}
