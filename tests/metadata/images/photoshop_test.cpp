/*
 * Builds Photoshop documents in memory and checks which picture ImageSource makes of them.
 * Document describes a file by its channels, layers, mode and resources, and encode turns that
 * into bytes, with the pixels that lines prepares. pictureIn opens the bytes and asks for a
 * thumbnail, which may come from the embedded one or from the full picture. The tests vary one
 * description or a few, so they need no sample files, apart from a color profile taken out of a
 * printed picture.
 */
#include "core/base/bytes.h"
#include "metadata/images/imagesource.h"
#include "support/fuzz.h"
#include "support/pictures.h"

#include <QColorSpace>
#include <QTemporaryDir>

namespace {
struct Document {
    QImage picture = quarteredPicture(400, 300);
    int furtherChannels = 0; // after the colors; a line on the left is selected in them
    int layers = 1; // negative if the first of those channels is the transparency
    quint16 version = 1;
    quint16 mode = 3;
    bool isPacked = false;
    QByteArray resources = {};

    QByteArray encode() const;
    static constexpr quint16 cmyk = 4; // then the colors are inks, without black

private:
    QByteArrayList lines() const;
    // The large format, version 2, has 8 bytes for these lengths where version 1 has 4.
    void addLength(ByteWriter &writer, qsizetype length) const
    {
        version == 2 ? writer.u64(quint64(length)) : writer.u32(quint32(length));
    }
};

QByteArrayList Document::lines() const
{
    QByteArrayList lines;
    // The format stores one whole plane after the other: all lines of red, then green, then blue.
    // The shifts pick these bytes out of a pixel in the order alpha, red, green, blue.
    for (const int shift : {16, 8, 0}) {
        for (int y = 0; y < picture.height(); ++y) {
            QByteArray &line = lines.emplace_back();
            for (int x = 0; x < picture.width(); ++x)
                line += char(picture.pixel(x, y) >> shift);
        }
    }
    // Inks are stored inverted, so 0xFF is no ink, and this fourth plane means no black. The red
    // plane then serves as cyan, green as magenta and blue as yellow.
    if (mode == cmyk)
        lines += QByteArrayList(picture.height(), QByteArray(picture.width(), '\xFF'));
    // The first 4 pixels of a line are selected and the rest are not, so the picture must be at
    // least 4 pixels wide.
    const QByteArray selected = QByteArray(4, '\xFF') + QByteArray(picture.width() - 4, '\0');
    return lines + QByteArrayList(furtherChannels * picture.height(), selected);
}

QByteArray Document::encode() const
{
    ByteWriter writer(ByteReader::BigEndian);
    writer.bytes("8BPS").u16(version).zeros(6).u16(quint16(3 + (mode == cmyk) + furtherChannels));
    writer.u32(quint32(picture.height())).u32(quint32(picture.width())).u16(8).u16(mode);
    writer.u32(0).u32(quint32(resources.size())).bytes(resources);
    // The section contains the length of the layer data and the number of layers: 4 + 2 = 6 bytes,
    // or 8 + 2 = 10 in the large format.
    addLength(writer, version == 2 ? 10 : 6);
    addLength(writer, 2);
    // The number of layers is signed in the file, so -1 is written as 65535.
    writer.u16(quint16(layers)).u16(isPacked);
    QByteArrayList content = lines();
    for (QByteArray &line : content) {
        if (!isPacked)
            break;
        // With a 0 before each value, a line of 400 pixels takes 800 bytes. The lengths of all
        // lines go to the writer in this loop, because they must precede the first packed line.
        QByteArray packed;
        for (const char value : line)
            packed += QByteArray(1, '\0') + value; // one literal byte
        line = packed;
        version == 2 ? writer.u32(quint32(line.size())) : writer.u16(quint16(line.size()));
    }
    return writer.bytes(content.join()).result();
}

QByteArray resource(quint16 number, const QByteArray &data)
{
    ByteWriter writer(ByteReader::BigEndian);
    writer.bytes("8BIM").u16(number).u16(0).u32(quint32(data.size())).bytes(data);
    // Data of odd length is followed by a zero that its length does not count.
    return writer.zeros(data.size() & 1).result();
}

QByteArray thumbnailResource(const QImage &image)
{
    // The JPEG starts after a header of 28 bytes, which stays zero here.
    return resource(1036, QByteArray(28, '\0') + savedAs(image, "jpeg"));
}

QImage pictureIn(const Document &document, int longestSide = 200)
{
    const auto source = ImageSource::open(document.encode());
    EXPECT_TRUE(source);
    return source ? source->thumbnail(longestSide, ImageSource::EmbeddedOrFull) : QImage();
}
}

TEST(PhotoshopDocuments, ShowTheirPictureWhateverElseTheyContain)
{
    const Document cases[] = {
        {},
        {.isPacked = true},
        {.furtherChannels = 1},
        {.furtherChannels = 3, .isPacked = true},
        {.version = 2},
        {.furtherChannels = 2, .version = 2, .isPacked = true},
    };
    for (const Document &document : cases) {
        SCOPED_TRACE(testing::Message() << document.furtherChannels << " further channels, version "
                                        << document.version << (document.isPacked ? ", packed" : ""));
        const QImage picture = pictureIn(document);
        EXPECT_EQ(picture.size(), QSize(200, 150));
        EXPECT_EQ(quarterColors(picture), "rgbw");
        EXPECT_EQ(picture.pixelColor(150, 30).alpha(), 255);
    }
    // The negative number of layers turns the further channel into transparency. The pixel lies
    // right of the selected line, so it becomes transparent.
    EXPECT_EQ(pictureIn({.furtherChannels = 1, .layers = -1}).pixelColor(150, 30).alpha(), 0);
}

TEST(PhotoshopDocuments, ShowTheirThumbnailIfItIsLargeEnoughOrTheColorsAreUnknown)
{
    constexpr quint16 lab = 9;
    // The thumbnail is upside down, so the colors tell where a picture came from: "bwrg" is the
    // thumbnail and "rgbw" the full picture.
    const QImage turned = quarteredPicture(160, 120).mirrored();
    // The resource of 3 bytes comes first, so the thumbnail is found only if the reader skips the
    // padding.
    const QByteArray thumbnail = resource(1005, "odd") + thumbnailResource(turned);
    EXPECT_EQ(quarterColors(pictureIn({.mode = lab, .resources = thumbnail})), "bwrg");
    EXPECT_EQ(quarterColors(pictureIn({.resources = thumbnail}, 128)), "bwrg");
    // The thumbnail is 160 pixels wide. That is enough for 128 but not for 200, where the full
    // picture is decoded.
    EXPECT_EQ(quarterColors(pictureIn({.resources = thumbnail}, 200)), "rgbw");
    EXPECT_TRUE(pictureIn({.mode = lab}).isNull());
}

TEST(PhotoshopDocuments, HaveTheColorsOfTheirProfile)
{
    const QColorSpace wide(QColorSpace::ProPhotoRgb);
    EXPECT_EQ(pictureIn({.resources = resource(1039, wide.iccProfile())}).colorSpace(), wide);
}

TEST(PhotoshopDocuments, HaveThePrintedColorsOfTheirInks)
{
    const QByteArray press = resource(1039, readPhotoTags(printedPicture("jpegcmyk")).iccProfile);
    for (const bool isPacked : {false, true}) {
        const QImage picture = pictureIn({.furtherChannels = 1,
            .layers = -1,
            .mode = Document::cmyk,
            .isPacked = isPacked,
            .resources = press});
        ASSERT_EQ(picture.size(), QSize(200, 150));
        // The bottom left quarter is blue, so its bytes 0, 0, 255 mean full cyan, full magenta and
        // no yellow. The left edge is selected and therefore opaque.
        const QColor blue = picture.pixelColor(0, 149);
        EXPECT_NEAR(blue.red(), 46, 15) << "cyan and magenta make a dark blue";
        EXPECT_NEAR(blue.green(), 49, 15);
        EXPECT_NEAR(blue.blue(), 146, 15);
        EXPECT_EQ(picture.pixelColor(0, 0).alpha(), 255);
        EXPECT_EQ(picture.pixelColor(150, 30).alpha(), 0);
    }
}

TEST(PhotoshopDocuments, HaveTheSameValuesInTheLargeFormat)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("large.psb");
    writeFile(path, Document{.version = 2}.encode());
    setTags(path, {"-IPTC:City=Bergen", "-EXIF:Make=Maker"});
    const auto source = ImageSource::open(path);
    ASSERT_TRUE(source);
    EXPECT_EQ(source->tags().iptc.value("City"), "Bergen");
    EXPECT_EQ(source->tags().tiff.value("Make"), "Maker");
    EXPECT_EQ(quarterColors(source->thumbnail(200, ImageSource::Full)), "rgbw");
}

TEST(PhotoshopDocuments, SurviveDamagedBytes)
{
    const QByteArray resources = thumbnailResource(quarteredPicture(16, 12));
    const QImage small = quarteredPicture(40, 30);
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const auto version = quint16(1 + fuzzer.upTo(2));
        const QByteArray sound =
            Document{.picture = small, .version = version, .isPacked = true, .resources = resources}.encode();
        // The first 60 bytes are the header of 26, two lengths of 4, and the beginning of the
        // thumbnail resource. The document may be refused, but a picture must not exceed the
        // requested size.
        const QByteArray damaged = fuzzer.damaged(sound.first(60)).toByteArray() + sound.sliced(60);
        const auto source = ImageSource::open(damaged);
        EXPECT_LE(source ? source->thumbnail(20, ImageSource::Full).width() : 0, 20);
    }
}
