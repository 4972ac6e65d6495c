/*
 * Builds books, layouts, DPX and FITS files and compares what is read from them with the values
 * put in. Many checks save the file and send it through caHandleMetaInfo with findingsOf, while
 * details such as dates, covers or cut headers go directly to bookRecords, BookPackage and the
 * header decoders. The builders take the parts that vary, so that a table of cases can change them
 * row by row. The last test feeds damaged headers to the decoders.
 */
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/bytes.h"
#include "helper/documents/book.h"
#include "helper/documents/bookpackage.h"
#include "helper/documents/samples.h"
#include "metadata/client/helperclient.h"
#include "metadata/images/dpx.h"
#include "metadata/images/fits.h"
#include "metadata/readers/readers.h"
#include "support/fuzz.h"
#include "support/pictures.h"
#include "support/quietscan.h"

namespace {
ReaderResult findingsOf(const QString &path)
{
    QuietScan scan;
    const CrashGuard helper = crashGuardSimpleInit();
    FileReading reading{{path, path.section('/', -1)}, {.textPreviews = true}, scan, *helper};
    caHandleMetaInfo(reading);
    return reading.result;
}

// Adds the two files that lead to the package to its own copy of the members. The last a.epub is
// removed first, so that each call starts a new archive.
QString bookWith(const SampleFolder &folder, const QByteArray &package, QMap<QString, QByteArray> members)
{
    members["META-INF/container.xml"] = "<rootfile full-path='OPS/a.opf'/>";
    members["OPS/a.opf"] = "<package>" + package + "</package>";
    QFile::remove(folder.path("a.epub"));
    return folder.archive("a.epub", members);
}

// 64 x 48 pixels with ten bits per color.
QByteArray dpxWith(ByteReader::Order order, quint32 industrySize, quint32 timeCode)
{
    constexpr quint32 pixelsAt = 2048;
    const QImage picture = quarteredPicture(64, 48);
    ByteWriter file(order);
    // Fills with zeros up to a position. Calls must go from low to high positions, since bytes are
    // added at the end.
    const auto at = [&](qsizetype position) -> ByteWriter & { return file.zeros(position - file.size()); };
    file.u32(0x53445058).u32(pixelsAt).bytes("V2.0");
    at(28).u32(industrySize);
    at(770).u16(1).u32(64).u32(48);
    at(800).u8(50).u8(2).u8(2).u8(10).u16(1);
    at(industrySize == 128 ? 1664 : 1920).u32(timeCode);
    at(pixelsAt);
    for (int i = 0; i < 64 * 48; ++i) {
        const QRgb pixel = picture.pixel(i % 64, i / 64);
        // Each color fills the upper eight of its ten bits, so 255 becomes 1020 of 1023. Red
        // begins at bit 22, green at 12 and blue at 2, and the lowest two bits stay empty.
        file.u32(quint32(qRed(pixel)) << 24 | quint32(qGreen(pixel)) << 14 | quint32(qBlue(pixel)) << 4);
    }
    return file.result();
}

// 40 x 30 pixels with a white upper half. The first row is the lowest.
QByteArray fitsWith(const QByteArrayList &more)
{
    constexpr int block = 2880;
    QByteArray file;
    const QByteArrayList cards = {"SIMPLE  =                    T", "BITPIX  = 8", "NAXIS   = 2",
        "NAXIS1  = 40 / width", "NAXIS2  = 30"};
    // A card takes 80 bytes and a block 36 cards, so up to 29 cards may be passed in before the
    // pixels no longer begin at the second block. The card behind END must be ignored.
    for (const QByteArray &card : cards + more + QByteArrayList{"END", "OBJECT  = 'behind the end'"})
        file += card.leftJustified(80);
    return file.leftJustified(block)
        + (QByteArray(600, '\0') + QByteArray(600, '\xFF')).leftJustified(block, '\0');
}
}

TEST(Books, HaveTheirValuesAndDate)
{
    const SampleFolder folder;
    const QByteArray cover = savedAs(quarteredPicture(900, 700), "jpg");
    // The second title is ignored, the tags in the description are dropped, and the mere presence
    // of encryption.xml marks the book as encrypted.
    const ReaderResult found = findingsOf(bookWith(folder,
        R"(<metadata><dc:creator role="aut">A &amp; B</dc:creator><dc:title>T</dc:title><dc:title>no</dc:title>
        <dc:description>&lt;p>Good &lt;b>read</dc:description><dc:date>2011</dc:date></metadata>
        <manifest><item id="x" href="c.jpg"/></manifest>)",
        {{"OPS/c.jpg", cover}, {"META-INF/encryption.xml", "<a/>"}}));
    EXPECT_TRUE(
        found.values[ItemField::TextExcerpt].startsWith("This book is encrypted.\n\nTitle\nT\n\nAuthor\nA & "
                                                        "B\n\nDescription\nGood read\n\nPublication date\n"))
        << found.values[ItemField::TextExcerpt].constData();
    EXPECT_TRUE(found.values[ItemField::TextExcerpt].contains("2011")) << "not 1/1/11";
    EXPECT_EQ(found.mediaInfo, tmMediaInfo{MediaType::Epub});
    EXPECT_EQ(found.thumbnail, cover);
    EXPECT_EQ(exifDataRecord::decode(found.values[ItemField::Exif]).value().exifDateTime,
        makeTamblorFullDateTime(2011, 1, 1, 0, 0, 0));
    EXPECT_EQ(
        convTMLongDateTimeToNSDate(found.details.number(ItemDetail::CaptureDate)), civilDateTime(2011, 1, 1));
    EXPECT_FALSE(bookRecords(folder.archive("b.epub", {{"a", "b"}})));

    // A time without a zone is dropped, leaving midnight. With a zone, 03:46:40+02:00 is 01:46:40
    // UTC, which is second 1000000000 of Unix time. The year 101 and a plain word give no date.
    const std::pair<const char *, QDateTime> dates[] = {{"1851-10-18", civilDateTime(1851, 10, 18)},
        {"2011-03-04T05:06", civilDateTime(2011, 3, 4)},
        {"2001-09-09T03:46:40+02:00", civilFromUnixTime(1'000'000'000)}, {"0101-01-01T00:00:00+00:00", {}},
        {"NONE", {}}};
    for (const auto &[text, date] : dates)
        EXPECT_EQ((BookPackage{{{"date", text}}}.date()), date) << text;
}

TEST(Books, ShowTheFirstReadableCover)
{
    const SampleFolder folder;
    const QByteArray other = "<item id='a' href='other.png'/>";
    // The cover is stored under the name in the second column. It may lie relative to OPS or at
    // the root of the archive, and %20 stands for a space. A reference to a page is passed over, a
    // missing cover gives way to another listed picture, and an empty package leaves
    // iTunesArtwork.
    const std::pair<QByteArray, const char *> cases[] = {
        {other + "<item href='c.png' properties='cover-image'/>", "OPS/c.png"},
        {other + "<reference href='c.png' title='Cover'/>", "c.png"},
        {"<meta content='x' name='cover'/>" + other + "<item id='x' href='c%20d.PNG'/>", "OPS/c d.PNG"},
        {"<reference href='page.html' title='Cover'/>" + other + "<item id='cover-1' href='c.png'/>",
            "OPS/c.png"},
        {"<item id='cover' href='missing.png'/><item href='c.png'/>", "OPS/c.png"},
        {"", "iTunesArtwork"},
    };
    const QByteArray cover = savedAs(quarteredPicture(1280, 100), "png");
    for (const auto &[package, name] : cases) {
        const auto found = bookRecords(bookWith(
            folder, package, {{name, cover}, {"OPS/other.png", savedAs(quarteredPicture(40, 40), "png")}}));
        EXPECT_EQ(QImage::fromData(found.value().visualThumbnail, "jpeg").size(), QSize(640, 50))
            << package.constData();
    }
}

TEST(Layouts, ShowTheirEmbeddedPicture)
{
    const SampleFolder folder;
    const QByteArray packet = R"(<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?><x:xmpmeta
        xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
        <rdf:Description rdf:about="" xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" photoshop:City="Rome"
        xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmlns:g="http://ns.adobe.com/xap/1.0/g/img/"><xmp:Thumbnails>
        <rdf:Alt><rdf:li rdf:parseType="Resource"><g:format>JPEG</g:format><g:image>)"
        + savedAs(quarteredPicture(300, 200), "jpg").toBase64()
        + R"(</g:image></rdf:li></rdf:Alt></xmp:Thumbnails></rdf:Description></rdf:RDF></x:xmpmeta>
        <?xpacket end="w"?>)";
    const ReaderResult layout = findingsOf(folder.save("a.inx", "<docu>" + packet + "</docu>"));
    EXPECT_EQ(layout.mediaInfo, tmMediaInfo{MediaType::InDesign});
    EXPECT_EQ(QImage::fromData(layout.thumbnail).size(), QSize(300, 200));
    EXPECT_EQ(iptcFullData::decode(layout.values[ItemField::Iptc]).value().texts[IptcText::City], "Rome");
    EXPECT_FALSE(findingsOf(folder.save("b.indd", "without XMP")).mediaInfo);

    // The PDF is found behind 120 bytes but not behind 220. The positions in its own table count
    // from its first byte, not from that of the drawing.
    for (const int start : {120, 220}) {
        const ReaderResult drawing =
            findingsOf(folder.save("a.pc9", QByteArray(start, '\0') + pdfWith({}) + "more"));
        EXPECT_EQ(QImage::fromData(drawing.thumbnail).width(), start == 120 ? 96 : 0);
    }
}

TEST(Dpx, HasPictureSizeAndTimeCodeInBothByteOrders)
{
    const SampleFolder folder;
    for (const auto order : {ByteReader::BigEndian, ByteReader::LittleEndian}) {
        // Each pair of hex digits is one part of the time code, so 0x30 means 30 and not 48.
        const ReaderResult found = findingsOf(folder.save("a.DPX", dpxWith(order, 384, 0x01023004)));
        EXPECT_EQ(quarterColors(QImage::fromData(found.thumbnail)), "rgbw");
        EXPECT_EQ(found.mediaInfo, (tmMediaInfo{MediaType::Dpx, 0, 64 << 16 | 48}));
        EXPECT_EQ(found.values[ItemField::Comment], "SMPTE Timecode: 01:02:30.04");
    }
    // The industry section starts at 1664. With 128 bytes it ends at 1792, so 1800 bytes suffice
    // and 1700 do not, although the time code itself ends at 1668. A section of 256 bytes gives no
    // time code, nor does a code with all bits set.
    const struct {
        quint32 industrySize, timeCode;
        int length;
        bool hasTimeCode;
    } cases[] = {{128, 1, 1800, true}, {128, 1, 1700, false}, {256, 1, 4096, false}, {384, 1, 2048, false},
        {384, 0xFFFFFFFF, 4096, false}};
    for (const auto &c : cases) {
        const QByteArray file = dpxWith(ByteReader::BigEndian, c.industrySize, c.timeCode).first(c.length);
        EXPECT_EQ(!DpxHeader::decode(file).value().timeCodeString.isNull(), c.hasTimeCode) << c.length;
    }
    EXPECT_FALSE(DpxHeader::decode(dpxWith(ByteReader::BigEndian, 384, 1).first(1663)));
}

TEST(Fits, DescribesItsObservation)
{
    const SampleFolder folder;
    // A slash inside quotes is part of the value, a doubled quote is one quote, and names may be
    // in lower case. Fractions are cut off: 30.5 seconds gives 30/1, 750.9 gives 750 and 150.7
    // gives 150.
    const ReaderResult found = findingsOf(folder.save("a.fit",
        fitsWith(
            {"TELESCOP= 'Newton f/5 ' / maker", "instrume= 'Ann''s'", "SITELAT = -33.5", "SITELONG= '18.25'",
                "EXPTIME = 30.5 / seconds", "FOCALLEN= 750.9", "DATE-OBS= '2021-02-03T04:05:06'",
                "APTDIA  = 150.7", "COMMENT a card without a value", "OBJECT  = 'C/2020 F3'"})));
    EXPECT_EQ(found.mediaInfo, (tmMediaInfo{MediaType::Fits, 0, 0, 40, 30}));
    EXPECT_EQ(quarterColors(QImage::fromData(found.thumbnail)), "ww??");
    EXPECT_EQ(found.values[ItemField::TextExcerpt], "Telescope diameter:\t150 mm\nObject name:\tC/2020 F3\n");
    const exifDataRecord exif = exifDataRecord::decode(found.values[ItemField::Exif]).value();
    EXPECT_EQ(exif.exifStrings[ExifText::CameraMake], "Newton f/5");
    EXPECT_EQ(exif.exifStrings[ExifText::CameraModel], "Ann's");
    EXPECT_EQ(exif.exifExposureTime, makeRational(30, 1));
    EXPECT_EQ(exif.exifFocalLength, 750u);
    EXPECT_EQ(exif.exifDateTime, makeTamblorFullDateTime(2021, 2, 3, 4, 5, 0));
    const ExifPosition place = exifGetGPSValues(found.values[ItemField::Exif]).value();
    EXPECT_NEAR(place.latitude, -33.5, 1e-6);
    EXPECT_NEAR(place.longitude, 18.25, 1e-6);
    EXPECT_FALSE(findingsOf(folder.save("b.fits", QByteArray(80, ' ') + fitsWith({}))).mediaInfo);
}

TEST(Fits, ThePositionMayBeInMinutesAndTheTimeMissing)
{
    const SampleFolder folder;
    // 30 / 60 + 36 / 3600 = 0.51. The minus stands before zero degrees, so the sign must be read
    // from the text and not from that number.
    for (const QByteArray latitude : {"'-00 30 36'", "'-00:30:36'", "-0.51"}) {
        const QByteArray file =
            fitsWith({"SITELAT = " + latitude, "SITELONG= '+18 15 00'", "DATE-OBS= '2021-02-03'"});
        const QByteArray exif = findingsOf(folder.save("a.fits", file)).values[ItemField::Exif];
        const ExifPosition place = exifGetGPSValues(exif).value_or(ExifPosition());
        EXPECT_NEAR(place.latitude, -0.51, 1e-5) << latitude.constData();
        EXPECT_NEAR(place.longitude, 18.25, 1e-5);
        EXPECT_EQ(
            exifDataRecord::decode(exif).value().exifDateTime, makeTamblorFullDateTime(2021, 2, 3, 0, 0, 0));
    }
}

TEST(DocumentHeaders, SurviveDamagedBytes)
{
    const QByteArray dpx = dpxWith(ByteReader::BigEndian, 384, 1).first(2100);
    // 640 bytes are exactly eight cards: the five fixed ones, OBJECT, END and the one behind it.
    const QByteArray fits = fitsWith({"OBJECT  = 'a''b'"}).first(640);
    Fuzzer fuzzer;
    while (fuzzer.goesOn()) {
        const auto picture = DpxHeader::decode(fuzzer.damaged(dpx));
        EXPECT_TRUE(!picture || !picture->size.isEmpty());
        // A value is part of a card of 80 bytes, so it must be shorter than that, even if its
        // closing quote is damaged.
        EXPECT_LT(
            FitsHeader::decode(fuzzer.damaged(fits)).value_or(FitsHeader()).value(u"OBJECT").size(), 80);
    }
}
