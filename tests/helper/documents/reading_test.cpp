/*
 * Sends documents of many formats through caHandleMetaInfo and checks the thumbnail, the media
 * line and the text that come back. Each reading gets a path with a name, the settings, a scan and
 * a helper, and leaves its findings in its result. The second test checks which of two formats
 * takes values from a sidecar.
 */
#include "catalog/media/mediatexts.h"
#include "catalog/records/iptcrecord.h"
#include "helper/documents/samples.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "support/quietscan.h"

#include <QBuffer>
#include <QImage>
#include <gtest/gtest.h>

static QByteArray savedPicture()
{
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::red);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    EXPECT_TRUE(image.save(&buffer, "png"));
    return bytes;
}

// Tests the whole way from the readers of a cataloging run to Glintwick and back.
TEST(DocumentFolder, EveryDocumentHasItsPictureSizeAndText)
{
    const SampleFolder folder;
    folder.save("a.pdf", pdfWith({.info = "/Title (The title)"}));
    folder.save("b.AI", pdfWith({}));
    folder.save("c.ai", epsWith()); // an old file, from before this format was based on PDF
    folder.save("d.eps", epsWith());
    folder.save("e.rtf", "{\\rtf1 written}");
    folder.save("f.svg", "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 300 100'/>");
    folder.archive("g.key", {{"QuickLook/Preview.pdf", pdfWith({"0 0 90 60"})}});
    folder.archive("i.pxd", {{"QuickLook/Thumbnail.png", savedPicture()}});
    ASSERT_TRUE(QFile::copy("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", folder.path("h.ttf")));
    // The millimeters follow from 72 units per inch: 600 / 72 * 25.4 = 212 and 800 / 72 * 25.4 =
    // 282. The 300 x 100 files give 106 x 35 mm and, fitted into 128, a height of 42.7, rounded to
    // 43.
    const struct {
        const char *name;
        QSize picture;
        const char *media;
        const char *text;
    } cases[] = {
        {"a.pdf", {96, 128}, "1 page, 212 x 282 mm, PDF", "Some words."},
        {"b.AI", {96, 128}, "1 page, 212 x 282 mm, PDF", "Some words."},
        {"c.ai", {128, 43}, "1 page, 106 x 35 mm, PDF", ""},
        {"d.eps", {128, 43}, "106 x 35 mm, EPS", ""},
        {"e.rtf", {}, "", "written"},
        {"f.svg", {128, 43}, "", ""},
        {"g.key", {90, 60}, "", ""},
        {"h.ttf", {256, 256}, "", ""},
        {"i.pxd", {40, 30}, "", ""},
    };
    ReaderSettings settings;
    settings.textPreviews = settings.fonts = true;
    QuietScan scan;
    const CrashGuard helper = crashGuardSimpleInit();
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        FileReading reading{{folder.path(c.name), c.name}, settings, scan, *helper};
        caHandleMetaInfo(reading);
        const ReaderResult &found = reading.result;
        // The default QSize of the rtf row is -1 x -1, while a null image has the size 0 x 0, so
        // empty sizes are made equal first.
        EXPECT_EQ(QImage::fromData(found.thumbnail).size(), c.picture.isEmpty() ? QSize(0, 0) : c.picture);
        EXPECT_EQ(miGetMediaInfoStringRef(found.mediaInfo.value_or(tmMediaInfo()), found.details), c.media);
        EXPECT_EQ(found.values.value(ItemField::TextExcerpt).simplified(), c.text);
    }
}

TEST(DocumentFolder, DesignsHaveTheValuesOfTheirSidecar)
{
    const SampleFolder folder;
    folder.save("a.xmp", R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
        xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
        xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" photoshop:City="Rome"/></rdf:RDF></x:xmpmeta>)");
    QuietScan scan;
    const CrashGuard helper = crashGuardSimpleInit();
    // Both names hold the same PNG bytes and lie beside the same a.xmp, so the file extension
    // alone makes the difference.
    for (const bool isDesign : {true, false}) {
        const QString name = isDesign ? "a.afphoto" : "a.key";
        FileReading reading{{folder.save(name, savedPicture()), name}, {}, scan, *helper};
        caHandleMetaInfo(reading);
        const auto iptc = iptcFullData::decode(reading.result.values.value(ItemField::Iptc));
        // A reading without an IPTC record gives a null string, which Qt treats as equal to an
        // empty one.
        EXPECT_EQ(iptc ? iptc->texts[IptcText::City] : QString(), isDesign ? "Rome" : "");
    }
}
