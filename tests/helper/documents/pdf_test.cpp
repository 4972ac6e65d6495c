/*
 * Writes small PDF and EPS files into a sample folder, has the thumbnail functions read them and
 * checks the result they fill: media info, picture, IPTC record and text. Where the two PDF
 * readers share a task, the same file goes through both of them. Pictures are judged by their size
 * and by single points, as a red area shows whether a page was cut, turned and scaled as expected.
 * The EPS tests also check what happens to programs that fail, loop or delete files.
 */
#include "core/files/fileengine.h"
#include "helper/documents/pdfproducers.h"

#include "catalog/records/iptcrecord.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/userdefaults.h"
#include "helper/documents/epsproducer.h"
#include "helper/documents/samples.h"
#include "metadata/xmpsamples.h"

#include <QElapsedTimer>
#include <QImage>
#include <gtest/gtest.h>

namespace {
cgSimpleParam thumbnailOf(quint32 size)
{
    cgSimpleParam param;
    param.thumbSize = size;
    return param;
}

// Packs both sides into one number, the width in the upper 16 bits: 600 and 800 give 600 * 65536 +
// 800 = 39322400. The height must stay below 65536, or it would spill into the width.
quint32 sides(quint32 width, quint32 height)
{
    return width << 16 | height;
}

bool isRed(const QImage &image, double x, double y) // x and y from 0 to 1
{
    const QColor color = image.pixelColor(int(x * (image.width() - 1)), int(y * (image.height() - 1)));
    return color.red() > 200 && color.green() < 80;
}

// GoogleTest creates a new fixture for each test, so every test has its own folder object. The two
// aliases below give the tests separate suite names.
class Documents : public testing::Test {
protected:
    SampleFolder m_folder;
};
using Pdf = Documents;
using Eps = Documents;
}

TEST_F(Pdf, ThePageHasTheSizeOfItsMediaBox)
{
    const struct {
        PdfPage page;
        quint32 size;
        // The sides come from the MediaBox, rounded to whole units (50.4 x 39.6 gives 50 x 40) and
        // limited to 65535, the most that 16 bits hold. Neither a CropBox nor a rotation changes
        // them.
        quint32 expectedSides;
        // The picture is turned with the page and fits into the requested size: 800 is scaled to
        // 256, so 600 becomes 192. A page smaller than that is not enlarged.
        QSize picture;
        double redX, redY, whiteX, whiteY;
    } cases[] = {
        {{}, 256, sides(600, 800), {192, 256}, 0.4, 0.6, 0.6, 0.4},
        {{"0 0 50.4 39.6"}, 256, sides(50, 40), {50, 40}, 0.5, 0.5, 0.5, 0.5},
        {{"0 0 600 800", "/CropBox [150 100 600 800]"}, 256, sides(600, 800), {192, 256}, 0.4, 0.6, 0.2, 0.6},
        {{"-300 0 300 800", "/Rotate 90"}, 256, sides(600, 800), {256, 192}, 0.4, 0.6, 0.4, 0.4},
        {{"0 0 600 800", "/Rotate 180 /CropBox [0 0 600 200]"}, 256, sides(600, 800), {192, 256}, 0.6, 0.2,
            0.6, 0.3},
        {{"0 0 600 800", "/Rotate 270 /CropBox [0 0 600 200]"}, 256, sides(600, 800), {256, 192}, 0.9, 0.6,
            0.7, 0.6},
        {{"0 0 99999 99999"}, 0, sides(65535, 65535), {0, 0}, 0, 0, 0, 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.page.mediaBox.constData() + std::string(c.page.entries));
        cgSimpleResult result;
        const QString path = m_folder.save("a.pdf", pdfWith(c.page));
        EXPECT_EQ(trThumbGetPDFFileInfos(path, thumbnailOf(c.size), &result), 0);
        EXPECT_EQ(result.mediaInfo, (tmMediaInfo{MediaType::Pdf, 1, c.expectedSides}));
        const QImage picture = QImage::fromData(result.visualThumbnail);
        EXPECT_EQ(picture.size(), c.picture);
        if (picture.isNull())
            continue;
        EXPECT_TRUE(isRed(picture, c.redX, c.redY));
        // The 50 x 40 page has the same point in both columns, which cannot be red and not red.
        EXPECT_TRUE(c.picture.width() == 50 || !isRed(picture, c.whiteX, c.whiteY));
    }
}

TEST_F(Pdf, ReturnsItsAuthorTitleAndKeywordsWithAndWithoutAThumbnail)
{
    // The title is a hex string in UTF-16 with a byte order mark. Keywords are split at the
    // semicolon and not at the space, and come back joined with a carriage return.
    const QString path = m_folder.save(
        "a.pdf", pdfWith({.info = "/Author (Ada) /Title <FEFF00C4> /Keywords (one; two three)"}));
    for (const auto &read : {trThumbGetPDFFileInfos, pmrThumbMakePDFThumbnailAndContent}) {
        for (const int size : {128, 0}) {
            cgSimpleResult result;
            EXPECT_EQ(read(path, thumbnailOf(size), &result), 0);
            const auto iptc = iptcFullData::decode(result.compressedIPTCData);
            ASSERT_TRUE(iptc);
            EXPECT_EQ(iptc->texts[IptcText::Byline], "Ada");
            EXPECT_EQ(iptc->texts[IptcText::ObjectName], "Ä");
            EXPECT_EQ(iptc->texts[IptcText::Keywords], "one\rtwo three");
        }
    }
}

TEST_F(Pdf, EditsInItsSidecarReplaceItsOwnValues)
{
    const QString path =
        m_folder.save("a.pdf", pdfWith({.info = "/Author (Ada) /Title (Old) /Keywords (one; two)"}));
    // An empty title in the sidecar means that the title was deleted. That differs from a sidecar
    // that says nothing about a value, as with the author here, which stays.
    const QByteArray noTitle = "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'/></rdf:Alt></dc:title>";
    m_folder.save(
        "a.xmp", xmpPacket(xmpList("dc:subject", {"one", "new"}) + noTitle + "<xmp:Label>Red</xmp:Label>"));
    for (const auto &read : {trThumbGetPDFFileInfos, pmrThumbMakePDFThumbnailAndContent}) {
        cgSimpleResult result;
        EXPECT_EQ(read(path, thumbnailOf(128), &result), 0);
        const auto iptc = iptcFullData::decode(result.compressedIPTCData);
        ASSERT_TRUE(iptc);
        EXPECT_EQ(iptc->texts[IptcText::Keywords], "one\rnew");
        EXPECT_EQ(iptc->texts[IptcText::ObjectName], ""); // removed
        EXPECT_EQ(result.itemExtrasFDA.text(HelperDetail::Label), "Red");
        EXPECT_EQ(iptc->texts[IptcText::Byline], "Ada");
    }
}

// The two readers prefer different sources. A catalog made with one of them keeps its values.
TEST_F(Pdf, ReadsItsXmp)
{
    QImage small(30, 20, QImage::Format_RGB32);
    small.fill(Qt::red);
    const QByteArray packet = R"(<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?>
        <x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
        <rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/"
        xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmlns:xmpGImg="http://ns.adobe.com/xap/1.0/g/img/">
        <dc:title><rdf:Alt><rdf:li xml:lang="x-default">Of XMP</rdf:li></rdf:Alt></dc:title>
        <xmp:Thumbnails><rdf:Alt><rdf:li rdf:parseType="Resource"><xmpGImg:format>JPEG</xmpGImg:format>
        <xmpGImg:image>)"
        + jpegData(small, 1).toBase64() + R"(</xmpGImg:image></rdf:li></rdf:Alt></xmp:Thumbnails>
        </rdf:Description></rdf:RDF></x:xmpmeta><?xpacket end="w"?>)";
    PdfPage page{.info = "/Title (Of the document) /Author (Ada)"};
    // Becomes an object behind the six fixed ones of pdfWith. The catalog object there has no
    // /Metadata entry for it, so the packet must be found without one.
    page.more += "<< /Type /Metadata /Subtype /XML /Length " + QByteArray::number(packet.size())
        + " >> stream\n" + packet + "\nendstream";
    const QString path = m_folder.save("a.pdf", pdfWith(page));
    // The title differs in the last row alone: when embedded thumbnails are ignored,
    // trThumbGetPDFFileInfos returns the title of the document information, while the other reader
    // still takes the one from XMP.
    const struct {
        int (*read)(const QString &, const cgSimpleParam &, cgSimpleResult *);
        bool withoutThumbnail;
        const char *title;
        QSize picture;
    } cases[] = {
        {pmrThumbMakePDFThumbnailAndContent, false, "Of XMP", {30, 20}},
        {pmrThumbMakePDFThumbnailAndContent, true, "Of XMP", {96, 128}},
        {trThumbGetPDFFileInfos, false, "Of XMP", {30, 20}},
        {trThumbGetPDFFileInfos, true, "Of the document", {96, 128}},
    };
    for (const auto &c : cases) {
        UserDefaults::standard().set("ignoreXMPThumbnails", c.withoutThumbnail);
        cgSimpleResult result;
        EXPECT_EQ(c.read(path, thumbnailOf(128), &result), 0);
        const auto iptc = iptcFullData::decode(result.compressedIPTCData);
        EXPECT_EQ(iptc ? iptc->texts[IptcText::ObjectName] : QString(), c.title);
        EXPECT_EQ(QImage::fromData(result.visualThumbnail).size(), c.picture);
        EXPECT_EQ(result.mediaInfo.tmmiSortValue2, sides(600, 800));
    }
}

TEST_F(Pdf, ReturnsTheRequestedText)
{
    const QByteArray first = "BT /F 12 Tf 50 700 Td (Some words.) Tj 0 -20 Td (More of them.) Tj ET";
    const QString path = m_folder.save("a.pdf", pdfWith({.content = first}));
    cgSimpleResult result;
    EXPECT_EQ(pmrThumbMakePDFThumbnailAndContent(path, thumbnailOf(128), &result), 0);
    EXPECT_EQ(result.textContentData.simplified(), "Some words. More of them.");
    EXPECT_FALSE(result.visualThumbnail.isEmpty());

    const QByteArray longText = "BT /F 1 Tf 50 700 Td (" + QByteArray("word ").repeated(100) + ") Tj ET";
    m_folder.save("a.pdf", pdfWith({.content = longText}));
    for (const bool isEntire : {false, true}) {
        UserDefaults::standard().set("catalogEntirePDFText", isEntire);
        EXPECT_EQ(pmrThumbMakePDFThumbnailAndContent(path, thumbnailOf(128), &result), 0);
        // Together with the next check this asks for a size of exactly 256 when the setting is
        // off, and for more when it is on.
        EXPECT_EQ(result.textContentData.size() > 256, isEntire);
        EXPECT_GE(result.textContentData.size(), 256);
    }
}

TEST_F(Eps, BecomesAPictureAsLargeAsItsBoundingBox)
{
    // The print call writes to standard output, which must not spoil the picture. The rectangle
    // covers x 100 to 250 and y 200 to 250, the lower left quarter of the 300 x 100 box.
    const QByteArray eps =
        epsWith("(said by the file itself) print 1 0 0 setrgbcolor 100 200 150 50 rectfill");
    cgSimpleResult result;
    // The name contains %d, which must be taken as it is and not as a place for a number.
    EXPECT_EQ(pmrThumbMakeEPSThumbnail(m_folder.save("50%d.eps", eps), thumbnailOf(150), &result), 0);
    EXPECT_EQ(result.mediaInfo, (tmMediaInfo{MediaType::Eps, 1, sides(300, 100)}));
    const QImage picture = QImage::fromData(result.visualThumbnail);
    EXPECT_EQ(picture.size(), QSize(150, 50));
    EXPECT_TRUE(isRed(picture, 0.4, 0.7) && !isRed(picture, 0.6, 0.7) && !isRed(picture, 0.4, 0.3));

    cgSimpleResult withoutPicture;
    EXPECT_EQ(pmrThumbMakeEPSThumbnail(m_folder.path("50%d.eps"), thumbnailOf(0), &withoutPicture), 0);
    EXPECT_TRUE(withoutPicture.visualThumbnail.isEmpty());
}

TEST_F(Eps, IsNotRunWithoutAPrivateFolder)
{
    const QString victim = m_folder.save("victim", "content"), usual = feCopyOfficialTempFolder();
    // epsToPdf now finds a temporary folder that does not exist, and must give up with an empty
    // result.
    setTemporaryFolder(QTemporaryDir().path()); // deleted right away
    EXPECT_EQ(epsToPdf(m_folder.save("a.eps", epsWith("(" + victim.toUtf8() + ") deletefile"))), "");
    setTemporaryFolder(usual);
    EXPECT_TRUE(QFile::exists(victim));
}

// An EPS file is a program. It may run forever, and must not touch people's files.
TEST_F(Eps, CannotHangOrChangeFiles)
{
    UserDefaults::standard().set("crashGuardTimeout", 4);
    const QString victim = m_folder.save("victim", "content");
    QElapsedTimer time;
    time.start();
    // The pop leaves the stack as it was, so the loop never ends by itself through an overflow.
    // The last program fails at once, as PostScript knows no such name.
    for (const QByteArray &program :
        {QByteArray("{ 1 1 add pop } loop"), "(" + victim.toUtf8() + ") deletefile", QByteArray("damaged")}) {
        cgSimpleResult result;
        EXPECT_EQ(
            pmrThumbMakeEPSThumbnail(m_folder.save("a.eps", epsWith(program)), thumbnailOf(150), &result), 0);
        EXPECT_TRUE(result.visualThumbnail.isEmpty());
    }
    EXPECT_LT(time.elapsed(), 15'000);
    EXPECT_TRUE(QFile::exists(victim));
}
