/*
 * Checks how XMP turns into catalog values: IPTC texts and lists, EXIF fields, text content, page
 * data and thumbnails. The helpers wrap a few elements into a packet, read it from memory into one
 * kind of record and return that record, so that a test can start from empty or from existing
 * values. Tests with the fixture write real files instead and cover which source wins: sidecars,
 * the packet in a photo, or packets somewhere in a document.
 */
#include "catalog/records/exifvalues.h"
#include "core/base/results.h"
#include "core/preferences/preferences.h"
#include "metadata/xmp/xmplists.h"
#include "metadata/xmp/xmpreading.h"
#include "xmpsamples.h"

#include <functional>

namespace {
// The record is passed by value, so the caller's one stays as it was and can be compared with the
// result. EXPECT is used because ASSERT can't return from a function that has a result.
iptcFullData iptcOf(const QByteArray &elements, iptcFullData iptc = {})
{
    EXPECT_EQ(getProcessXMPDataFromMemory(xmpPacket(elements), {.iptc = &iptc}), 0);
    return iptc;
}

exifDataRecord exifOf(const QByteArray &elements, exifDataRecord exif = {})
{
    EXPECT_EQ(getProcessXMPDataFromMemory(xmpPacket(elements), {.exif = &exif}), 0);
    return exif;
}

QString contentOf(const QByteArray &elements)
{
    QString content;
    EXPECT_EQ(getProcessXMPDataFromMemory(xmpPacket(elements), {.content = &content}), 0);
    return content;
}

// Builds a text with language alternatives that has the default language only.
QByteArray localized(const QByteArray &name, const QByteArray &text)
{
    return '<' + name + "><rdf:Alt><rdf:li xml:lang=\"x-default\">" + text + "</rdf:li></rdf:Alt></" + name
        + '>';
}

class XmpReadingTest : public XmpFilesTest { };
}

TEST(XmpIptc, ListsFollowTheirOwnRules)
{
    // Pointers to members let each row of the table name the field that it checks.
    const QString iptcFullData::*persons = &iptcFullData::persons;
    const QString iptcFullData::*fields = &iptcFullData::customFields;
    const QString iptcFullData::*sets = &iptcFullData::catalogSets;
    const QString iptcFullData::*levels = &iptcFullData::hierarchicalKeywords;
    // Persons are compared without regard to case, and the first spelling stays. A face region
    // needs a name, and its type may be missing but not be something else: Eve is taken, the
    // nameless face and the pet Rex are not. An annotation without "=" is dropped, and a later
    // field never replaces an earlier one of the same name, so "region=N" beats the Region element
    // with S.
    const struct {
        const char *what;
        QByteArray elements;
        const QString iptcFullData::*field;
        const char *value;
    } table[] = {
        {"persons in any case", xmpList("Iptc4xmpExt:PersonInImage", {"Ann", "ann", "Bob"}), persons,
            "Ann\rBob"},
        {"faces of another prefix",
            xmpList("em:People", {"Ann"})
                + "<faces:Regions rdf:parseType=\"Resource\"><faces:RegionList><rdf:Bag>"
                  "<rdf:li rdf:parseType=\"Resource\"><faces:Type>Face</faces:Type></rdf:li>"
                  "<rdf:li rdf:parseType=\"Resource\"><faces:Name>Eve</faces:Name></rdf:li>"
                  "<rdf:li "
                  "rdf:parseType=\"Resource\"><faces:Name>Rex</faces:Name><faces:Type>Pet</faces:Type>"
                  "</rdf:li>"
                  "</rdf:Bag></faces:RegionList></faces:Regions>",
            persons, "Ann\rEve"},
        {"annotation fields",
            xmpList("em:UserFields", {"Job=7", "none", "job=7"})
                + xmpList("mediapro:UserFields", {"region=N"})
                + "<xwnv:Region>S</xwnv:Region><xwnv:URGENT>1</xwnv:URGENT><mediapro:Event>Fair</"
                  "mediapro:Event>",
            fields, "Job=7\nregion=N\nURGENT=1\nEvent=Fair"},
        {"a deeper set", xmpList("em:CatalogSets", {"Trips", "trips|Rome", "Trips and more"}), sets,
            "trips|Rome\nTrips and more"},
        {"a higher set afterwards", xmpList("em:CatalogSets", {"Trips|Rome", "Trips"}), sets,
            "Trips|Rome\nTrips"},
        {"sets of the other program", xmpList("mediapro:CatalogSets", {"Old"}), sets, "Old"},
        {"keywords among the sets",
            xmpList("mediapro:CatalogSets", {"Rome", "Old", "Places|Rome"}) + xmpList("dc:subject", {"Rome"})
                + "<digiKam:TagsList xmlns:digiKam=\"http://www.digikam.org/ns/1.0/\"><rdf:Seq>"
                  "<rdf:li>Places/Rome</rdf:li></rdf:Seq></digiKam:TagsList>",
            sets, "Old"},
        {"levels of keywords", "<lr:x xmlns:lr=\"http://ns.adobe.com/lightroom/1.0/\">y</lr:x>", levels, ""},
    };
    // A deeper set takes the place of its parent: "trips|Rome" replaces "Trips", but "Trips and
    // more" is a set of its own because no "|" follows the common part. The order matters, as a
    // parent that comes after its child is kept. Sets of mediapro that repeat a keyword are left
    // out: "Rome" is in dc:subject and "Places|Rome" equals the tag Places/Rome, so only "Old"
    // remains.
    for (const auto &row : table)
        EXPECT_EQ(iptcOf(row.elements).*row.field, row.value) << row.what;
}

TEST(XmpIptc, ReplacesValuesFromTheFile)
{
    iptcFullData old;
    old.texts[IptcText::Caption] = "old caption";
    old.texts[IptcText::Headline] = "old headline";
    old.texts[IptcText::City] = "old city";
    old.texts[IptcText::Byline] = "old byline";
    old.texts[IptcText::Keywords] = "old";
    const iptcFullData found = iptcOf(localized("dc:description", "new caption")
            + "<photoshop:City></photoshop:City><dc:creator><rdf:Seq><rdf:li>new</rdf:li></rdf:Seq></"
              "dc:creator>"
            + xmpList("dc:subject", {"a", "a", "A", "b"}) + "<xmp:Rating>-1</xmp:Rating>"
            + "<pdf:Keywords>never</pdf:Keywords>",
        old);
    EXPECT_EQ(found.texts[IptcText::Caption], "new caption");
    EXPECT_EQ(found.texts[IptcText::Headline], "old headline");
    EXPECT_EQ(found.texts[IptcText::City], "") << "there, but empty";
    // The creator in a packet from memory only fills a gap, whereas the description above replaces
    // the old text. A sidecar does replace the creator, as the next test shows.
    EXPECT_EQ(found.texts[IptcText::Byline], "old byline");
    // Only exact duplicates are dropped, so "a" and "A" both stay, unlike with persons. The PDF
    // keywords don't count when dc:subject is there.
    EXPECT_EQ(found.texts[IptcText::Keywords], "a\rA\rb");
    EXPECT_EQ(found.rating, -1);
}

// Otherwise, a value that was emptied there would reappear from old IPTC in the file.
TEST_F(XmpReadingTest, ASidecarWinsEvenWithAnEmptyValue)
{
    iptcFullData old;
    old.texts[IptcText::Byline] = old.texts[IptcText::Keywords] = old.texts[IptcText::City] = "old";
    old.dateCreated = 77;
    // The photo has no XMP of its own, so the values below can come only from the sidecar.
    const QString photo = file("a.jpg", "x");
    file("a.xmp",
        xmpPacket("<dc:creator><rdf:Seq/></dc:creator><dc:subject><rdf:Bag/></dc:subject>"
                  "<photoshop:DateCreated></photoshop:DateCreated>"));
    iptcFullData emptied = old;
    ASSERT_EQ(catalogAddXMPDataFromPath(photo, {.iptc = &emptied}, EmbeddedXmp::Ignore), 0);
    EXPECT_EQ(emptied.texts[IptcText::Byline], "");
    EXPECT_EQ(emptied.texts[IptcText::Keywords], "");
    EXPECT_EQ(emptied.dateCreated, 0u);
    // The sidecar doesn't mention the city, and a missing element, unlike an empty one, leaves the
    // old value alone.
    EXPECT_EQ(emptied.texts[IptcText::City], "old");

    file("a.xmp", xmpPacket(xmpList("dc:creator", {"new", "second"})));
    iptcFullData changed = old;
    ASSERT_EQ(catalogAddXMPDataFromPath(photo, {.iptc = &changed}, EmbeddedXmp::Ignore), 0);
    // The byline takes the first creator only.
    EXPECT_EQ(changed.texts[IptcText::Byline], "new");
    EXPECT_EQ(changed.texts[IptcText::Keywords], "old");
    EXPECT_EQ(changed.dateCreated, 77u);
}

TEST_F(XmpReadingTest, SidecarAndPhotoFillEachOthersGaps)
{
    const QString photo = picture("a.jpg", "jpg");
    writeInto(photo,
        xmpPacket(xmpList("dc:subject", {"own"}) + xmpList("Iptc4xmpExt:PersonInImage", {"Ann"})
            + localized("dc:title", "Title") + "<photoshop:City>Rome</photoshop:City>"));
    // Three sources now compete. For each value, a.jpg.xmp comes first, then a.xmp, then the photo
    // itself. The keywords are therefore "dark", and the empty city hides Rome. The headline is
    // only in a.xmp, the title and the person only in the photo, so these fill the gaps.
    file("a.jpg.xmp", xmpPacket(xmpList("dc:subject", {"dark"}) + "<photoshop:City></photoshop:City>"));
    file("a.xmp",
        xmpPacket(xmpList("dc:subject", {"other"}) + "<photoshop:Headline>Ours</photoshop:Headline>"));
    iptcFullData iptc;
    ASSERT_EQ(catalogAddXMPDataFromPath(photo, {.iptc = &iptc}, EmbeddedXmp::Read), 0);
    EXPECT_EQ(iptc.texts[IptcText::Keywords], "dark");
    EXPECT_EQ(iptc.texts[IptcText::City], "") << "emptied";
    EXPECT_EQ(iptc.texts[IptcText::Headline], "Ours");
    EXPECT_EQ(iptc.texts[IptcText::ObjectName], "Title");
    EXPECT_EQ(iptc.persons, "Ann");

    // This sidecar names a.cr2 as its photo, so it must not be used for a.jpg although the base
    // name fits.
    file("a.xmp",
        xmpPacket("<crs:RawFileName>a.cr2</crs:RawFileName><photoshop:Headline>x</photoshop:Headline>"));
    // Without a new record, the headline from the first reading would still be there.
    iptc = {};
    ASSERT_EQ(catalogAddXMPDataFromPath(photo, {.iptc = &iptc}, EmbeddedXmp::Read), 0);
    EXPECT_EQ(iptc.texts[IptcText::Headline], "") << "from another photo";
}

TEST_F(XmpReadingTest, ADamagedSidecarIsIgnored)
{
    const QString photo = picture("a.jpg", "jpg");
    writeInto(photo, xmpPacket(xmpList("dc:subject", {"own"}) + localized("dc:title", "Title")));
    // The keyword stands before the missing end tag, so a reader that keeps what it got before the
    // error would return "other". The result is still 0 because the photo's own packet is sound.
    file("a.xmp", xmpPacket(xmpList("dc:subject", {"other"})).replace("</rdf:Description>", ""));
    iptcFullData iptc;
    ASSERT_EQ(catalogAddXMPDataFromPath(photo, {.iptc = &iptc}, EmbeddedXmp::Read), 0);
    EXPECT_EQ(iptc.texts[IptcText::Keywords], "own");
    EXPECT_EQ(iptc.texts[IptcText::ObjectName], "Title");
}

TEST(XmpIptc, DocumentKeywordsAreSeparatedInManyWays)
{
    // A semicolon anywhere makes it the only separator, so "a, x;b" gives "a, x" and "b".
    // Otherwise commas separate. Spaces around a keyword are removed, empty ones are dropped, and
    // a space alone doesn't separate.
    const struct {
        const char *text;
        const char *keywords;
    } table[] = {{"a , b", "a\rb"}, {"a, x;b", "a, x\rb"}, {"a, b,, c", "a\rb\rc"}, {"just one", "just one"}};
    for (const auto &row : table) {
        const iptcFullData iptc = iptcOf(QByteArray("<pdf:Keywords>") + row.text + "</pdf:Keywords>");
        EXPECT_EQ(iptc.texts[IptcText::Keywords], row.keywords);
    }
}

TEST(XmpIptc, DatesMayBeIncomplete)
{
    // The time is taken as written, without converting the offset. A missing day becomes the first
    // of the month, while a year alone becomes July 1st, the middle of the year.
    const struct {
        const char *xmp;
        const char *date;
    } table[] = {{"2021-06-01T23:30:00-08:00", "2021-06-01 23:30"}, {"2021-06-02", "2021-06-02 00:00"},
        {"2021-03", "2021-03-01 00:00"}, {"2021", "2021-07-01 00:00"}};
    for (const auto &row : table) {
        const iptcFullData iptc =
            iptcOf(QByteArray("<photoshop:DateCreated>") + row.xmp + "</photoshop:DateCreated>");
        EXPECT_EQ(dateText(iptc.dateCreated), row.date) << row.xmp;
    }
    iptcFullData old;
    old.dateCreated = 77;
    // Text that is no date keeps the old value, whereas an empty date in a sidecar sets it to 0.
    EXPECT_EQ(iptcOf("<photoshop:DateCreated>soon</photoshop:DateCreated>", old).dateCreated, 77u);
}

TEST(XmpExif, FillsOnlyEmptyValues)
{
    const QByteArray camera =
        "<tiff:Make>New</tiff:Make><tiff:Model>M1</tiff:Model><exif:FNumber>28/10</exif:FNumber>"
        "<exif:ExposureTime>1/70000</exif:ExposureTime><exif:FocalLength>239/10</exif:FocalLength>"
        "<exif:ISOSpeedRatings><rdf:Seq><rdf:li>200</rdf:li></rdf:Seq></exif:ISOSpeedRatings>"
        "<exif:DateTimeOriginal>2020-02-03T04:05:06</exif:DateTimeOriginal>"
        "<exif:GPSLatitude>33,51.5</exif:GPSLatitude><exif:GPSLatitudeRef>S</exif:GPSLatitudeRef>"
        "<exif:GPSLongitude>151,12,30E</exif:GPSLongitude>"
        "<exif:GPSAltitude>125/10</exif:GPSAltitude><exif:GPSAltitudeRef>1</exif:GPSAltitudeRef>"
        "<aux:Lens xmlns:aux='http://ns.adobe.com/exif/1.0/aux/'>50 mm</aux:Lens>";
    const exifDataRecord found = exifOf(camera);
    EXPECT_EQ(found.exifStrings[ExifText::CameraMake], "New");
    EXPECT_EQ(found.exifLensNameTemp, "50 mm");
    EXPECT_EQ(found.exifFNumber, makeRational(28, 10));
    // The denominator 70000 doesn't fit into 16 bits, so the fraction can't be stored as it is and
    // is compared with a tolerance.
    EXPECT_NEAR(convRationalToFloat(found.exifExposureTime), 1.0 / 70000, 1e-6);
    // 239/10 is 23.9, which is rounded to 24 and not cut to 23.
    EXPECT_EQ(found.exifFocalLength, 24u);
    EXPECT_EQ(found.exifISOSpeedRating, 200);
    EXPECT_EQ(found.exifVersion, 1u);
    EXPECT_EQ(dateText(found.exifDateTime), "2020-02-03 04:05");
    const auto position = exifGetGPSValues(found.encode());
    ASSERT_TRUE(position);
    // The latitude has its direction in a separate element: 33 + 51.5 / 60 = 33.858333, negative
    // because of S. The longitude has it in the value and also has seconds: 151 + 12 / 60 + 30 /
    // 3600 = 151.208333. The altitude of 125/10 becomes negative because its reference is 1.
    EXPECT_NEAR(position->latitude, -33.858333, 1e-5);
    EXPECT_NEAR(position->longitude, 151.208333, 1e-5);
    EXPECT_NEAR(position->altitude, -12.5, 1e-5);

    exifDataRecord old;
    old.exifVersion = 0x30323330;
    old.exifStrings[ExifText::CameraMake] = "Old";
    old.exifISOSpeedRating = 100;
    exifSetPosition(old, 10, 20);
    // The same packet now meets a record with values. Make, speed, version and position stay, and
    // only the model, which was empty, is filled in.
    const exifDataRecord kept = exifOf(camera, old);
    EXPECT_EQ(kept.exifStrings[ExifText::CameraMake], "Old");
    EXPECT_EQ(kept.exifStrings[ExifText::CameraModel], "M1");
    EXPECT_EQ(kept.exifISOSpeedRating, 100);
    EXPECT_EQ(kept.exifVersion, 0x30323330u);
    EXPECT_EQ(kept.exifGPSLattitude, old.exifGPSLattitude);
}

TEST(XmpContent, HasTracksIngredientsAndObservations)
{
    // The start time counts frames, so the rate decides the seconds: 300 * 1001 / 30000 gives 10,
    // 300 / 25 gives 12. A rate without the leading "f" isn't understood and leads to 0. The
    // second marker has no name and gets no line.
    const auto tracks = [](const char *rate) {
        return QByteArray("<xmpDM:Tracks><rdf:Bag><rdf:li rdf:parseType=\"Resource\"><xmpDM:frameRate>")
            + rate
            + "</xmpDM:frameRate><xmpDM:markers><rdf:Seq>"
              "<rdf:li rdf:parseType=\"Resource\"><xmpDM:startTime>300</xmpDM:startTime>"
              "<xmpDM:duration>-1</xmpDM:duration><xmpDM:name>Goal</xmpDM:name></rdf:li>"
              "<rdf:li rdf:parseType=\"Resource\"><xmpDM:startTime>1</xmpDM:startTime></rdf:li>"
              "</rdf:Seq></xmpDM:markers></rdf:li></rdf:Bag></xmpDM:Tracks>";
    };
    const QString head = "Track marker\nName/Comment\t\tStart\t\tDuration\n";
    EXPECT_EQ(contentOf(tracks("f30000s1001")), head + "Goal\t\t00:00:10-0\n\n");
    EXPECT_EQ(contentOf(tracks("f25")), head + "Goal\t\t00:00:12-0\n\n");
    EXPECT_EQ(contentOf(tracks("25")), head + "Goal\t\t00:00:00-0\n\n");

    const QByteArray slave = "<xmp:m9slave_a>7</xmp:m9slave_a>";
    // Such fields alone don't make content; they are listed only when there is something else to
    // show, as in the next check. There, "%20" in the path also becomes a space, and the
    // facilities are joined with commas.
    EXPECT_EQ(contentOf(slave), "") << "only beside other content";
    EXPECT_EQ(contentOf("<xmpMM:Ingredients><rdf:Bag><rdf:li stRef:filePath=\"/a%20b.mov\"/></rdf:Bag>"
                        "</xmpMM:Ingredients>"
                  + slave + "<avm:ID>9</avm:ID>" + xmpList("avm:Facility", {"Hubble", "Spitzer"})),
        "Ingredients:\n\n/a b.mov\nDetails:\n\nxmp:m9slave_a = 7\nAVM ID: 9\nAVM Facility Hubble, Spitzer\n");
}

TEST(XmpDocuments, HaveThePagesAndAThumbnail)
{
    xmpExtrasRecord pages;
    QByteArray thumbnail = "old";
    const XmpTargets targets = {.thumbnail = &thumbnail, .pages = &pages};
    // An empty packet leaves the thumbnail alone but still sets one page.
    ASSERT_EQ(getProcessXMPDataFromMemory(xmpPacket(""), targets), 0);
    EXPECT_EQ(thumbnail, "old");
    EXPECT_EQ(pages.pages, 1u);
    ASSERT_EQ(
        getProcessXMPDataFromMemory(
            xmpPacket(
                "<xmpTPg:NPages>12</xmpTPg:NPages><xmpTPg:MaxPageSize stDim:w=\"210\""
                " stDim:h=\"8.5\" stDim:unit=\"Millimeters\"/>"
                "<xmp:PageInfo><rdf:Seq><rdf:li xmpGImg:format=\"JPEG\" xmpGImg:image=\"aGVs&#xA;bG8=\"/>"
                "</rdf:Seq></xmp:PageInfo>"),
            targets),
        0);
    EXPECT_EQ(pages.pages, 12u);
    // The size is converted from millimeters to points, 72 to the inch: 210 / 25.4 * 72 is 595.3
    // and 8.5 / 25.4 * 72 is 24.1, both stored as whole numbers.
    EXPECT_EQ(pages.width, 595u);
    EXPECT_EQ(pages.height, 24u);
    // The line break inside the Base64 text must be skipped when decoding.
    EXPECT_EQ(thumbnail, "hello");
}

TEST_F(XmpReadingTest, SearchesWholeDocumentsOnlyOnRequest)
{
    const QByteArray picture = xmpPacket("<photoshop:City>Picture</photoshop:City>");
    const QByteArray document = xmpPacket("<photoshop:City>Document</photoshop:City>");
    // The file is read in pieces, with packets across their borders, and one packet is cut off.
    const QString path = file("a.pdf",
        "%PDF-1.4\n" + QByteArray(65'530, ' ') + picture + QByteArray(64'000, ' ') + picture.left(400)
            + document + xmpPacket("<broken"));
    // Starts with a new record on each call, so an empty city means that no packet was used.
    const auto city = [&] {
        iptcFullData iptc;
        catalogAddXMPDataFromPath(path, {.iptc = &iptc}, EmbeddedXmp::Read);
        return iptc.texts[IptcText::City];
    };
    VXPrefsManager &preferences = VXPrefsManager::singleton();
    preferences.prefSetNumber(1, "xmpScanEntirePDF");
    // The last sound packet wins. A search that stopped at the first one would return "Picture",
    // and neither the packet that is cut off nor the broken one at the end may get in the way.
    EXPECT_EQ(city(), "Document");
    // The preferences are shared by the whole program, so the setting must not stay on for other
    // tests.
    preferences.prefSetNumber(0, "xmpScanEntirePDF");
}

TEST_F(XmpReadingTest, FindsPacketsThatExempiMisses)
{
    const QByteArray packet = xmpPacket("<photoshop:City>Rome</photoshop:City>");
    // The lines end with a carriage return only, and the comment before the packet gives its
    // length in bytes.
    const QByteArray postScript = "%!PS-Adobe-3.0 EPSF-3.0\r%%Title: a.eps\r%%BoundingBox: 0 0 8 8\r"
                                  "%%EndComments\r%begin_xml_packet: "
        + QByteArray::number(packet.size()) + '\r' + packet + "\r%end_xml_packet\r%%EOF\r";
    // Here the packets are in CDATA sections. The one within the pcnt element describes the
    // document; the later one outside it must not replace its city.
    const QByteArray interchange = "<?xml version=\"1.0\"?><docu><pcnt><![CDATA[" + packet
        + "]]></pcnt><![CDATA[" + xmpPacket("<photoshop:City>Picture</photoshop:City>") + "]]></docu>";
    for (const QString &path : {file("a.eps", postScript), file("a.inx", interchange)}) {
        iptcFullData iptc;
        EXPECT_EQ(catalogAddXMPDataFromPath(path, {.iptc = &iptc}, EmbeddedXmp::Read), 0) << qPrintable(path);
        EXPECT_EQ(iptc.texts[IptcText::City], "Rome") << qPrintable(path);
    }
}

TEST_F(XmpReadingTest, SearchesTheBeginningOfDocuments)
{
    // The sidecar doesn't describe the contents, so the document's own packet is used.
    file("a.pdf.xmp", xmpPacket("<xmp:CreatorTool>x</xmp:CreatorTool>"));
    const QByteArray packet = xmpPacket("<photoshop:City>Rome</photoshop:City>");
    // Cutting relative to this place makes sure that the shortened packet ends after the start of
    // x:xmpmeta, however long the text before it is.
    const auto packetStart = packet.indexOf("<x:xmpmeta");
    // The length in the dictionary decides how much is read. One that exceeds the file is
    // harmless, as whatever is there gets read. One with 20 digits doesn't fit into 64 bits and
    // leads to no packet, just like 0, and a missing length is an error. The sidecar lies beside
    // the document in each row, so a result of 0 doesn't mean that the document had a usable
    // packet; the city tells that.
    const struct {
        const char *what;
        QByteArray dictionary;
        QByteArray packet;
        int result;
        const char *city;
    } table[] = {
        {"whole", "<</Subtype/XML/Length 4000>>", packet, 0, "Rome"},
        {"absurd length", "<</Subtype/XML/Length 99999999999999999999>>", packet, 0, ""},
        {"longer than the file", "<</Subtype/XML/Length 60000000>>", packet, 0, "Rome"},
        {"empty", "<</Subtype/XML/Length 0>>", packet, 0, ""},
        {"no length", "<</Subtype/XML>>", packet, Result::Failed, ""},
        {"cut off", "<</Subtype/XML/Length 4000>>", packet.left(packetStart + 200), 0, ""},
        {"no packet", "", "", 0, ""},
    };
    for (const auto &row : table) {
        const QString path = file("a.pdf", "%PDF-1.4\n%\xE2\xE3\n" + row.dictionary + row.packet);
        iptcFullData iptc;
        // The beginning of a document is searched even though embedded XMP is to be ignored,
        // unlike with a JPEG, where the same argument without a sidecar gives Missing.
        EXPECT_EQ(catalogAddXMPDataFromPath(path, {.iptc = &iptc}, EmbeddedXmp::Ignore), row.result)
            << row.what;
        EXPECT_EQ(iptc.texts[IptcText::City], row.city) << row.what;
    }
}
