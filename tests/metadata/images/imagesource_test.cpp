/*
 * Opens pictures in many formats through ImageSource and checks their size, depth, tags and
 * thumbnails. The usual test picture has red, green, blue and white quarters, and quarterColors()
 * names them from top left to bottom right, so four letters show whether a picture was decoded,
 * mirrored or turned correctly. For some formats, the functions at the top build the file byte by
 * byte. Later tests cover rotation, embedded pictures, and files that must be refused or give no
 * picture.
 */
#include "cataloging/timezone.h"
#include "core/base/bytes.h"
#include "metadata/images/imagesource.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QTemporaryDir>

namespace {
// Other numbers depend on these. The width must be a multiple of 100 for radiancePicture(), and
// the shape of 4:3 leads to thumbnails of 100 x 75 and matches the embedded picture of 160 x 120.
constexpr int width = 400, height = 300;

// Lines of equal pixels, with each value compressed as a run.
QByteArray radiancePicture(const QImage &image)
{
    QByteArray bytes = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y " + QByteArray::number(image.height())
        + " +X " + QByteArray::number(image.width()) + "\n";
    for (int y = 0; y < image.height(); ++y) {
        // Each line starts with two bytes of 2 and the width, highest byte first: 400 becomes the
        // hex bytes 01 90.
        bytes += QByteArray("\2\2", 2) + char(image.width() >> 8) + char(image.width());
        // A line holds all its red values, then the green and the blue ones and finally the
        // exponents. The shifts 16, 8 and 0 pick the colors from a pixel of the form 0xAARRGGBB,
        // and 24 stands for the exponent.
        for (const int shift : {16, 8, 0, 24}) {
            for (int x = 0; x < image.width(); x += 100) {
                const char value = char(image.pixel(x, y) >> shift);
                // A count above 128 announces a run, so 228 repeats the next byte 100 times.
                // Colors can therefore change only at multiples of 100, which suits the middle at
                // 200.
                bytes += char(128 + 100);
                // With an exponent of 128, a color value counts as 256ths, so 255 is almost 1.
                bytes += shift == 24 ? char(128) : value;
            }
        }
    }
    return bytes;
}

// BigTIFF, for more than four gigabytes, has wider offsets. Its tags have a u16 number, a u16 type and two
// u64.
QByteArray bigTiff(const QImage &image)
{
    enum : quint16 { Characters = 2, Number16 = 3, Number64 = 16 };
    // The head has 16 bytes. After it come the number of tags with 8 bytes, ten tags with 20 bytes
    // each and 8 zero bytes for "no further directory", so the pixels start at 16 + 8 + 200 + 8 =
    // 232.
    constexpr quint64 offsetOfTags = 16, count = 10, offsetOfPixels = offsetOfTags + 8 + count * 20 + 8;
    const quint64 width = quint64(image.width()), height = quint64(image.height());
    // A value of up to 8 bytes is stored in the tag itself. That is enough for three 16-bit depths
    // of 8 and for "Maker" with its final zero, which is why that count is 6. TIFF requires the
    // tags in ascending order.
    const struct {
        quint16 tag, type;
        quint64 count, value;
    } tags[count] = {{256, Number16, 1, width}, {257, Number16, 1, height},
        {258, Number16, 3, 0x0008'0008'0008}, {259, Number16, 1, 1}, {262, Number16, 1, 2},
        {271, Characters, 6, qFromLittleEndian<quint64>("Maker\0\0\0")}, {273, Number64, 1, offsetOfPixels},
        {277, Number16, 1, 3}, {278, Number16, 1, height}, {279, Number64, 1, width * height * 3}};
    ByteWriter writer;
    // The number 43 marks a BigTIFF, where an ordinary TIFF has 42. The 8 is the size of an
    // offset, and a reserved 0 follows.
    writer.bytes("II").u16(43).u16(8).u16(0).u64(offsetOfTags).u64(count);
    for (const auto &one : tags)
        writer.u16(one.tag).u16(one.type).u64(one.count).u64(one.value);
    writer.u64(0);
    const QImage rgb = image.convertToFormat(QImage::Format_RGB888);
    // QImage pads its lines to a multiple of 4 bytes, but the file must not contain padding, so
    // only the bytes of the pixels are copied from each line.
    for (int y = 0; y < rgb.height(); ++y)
        writer.bytes(QByteArrayView(rgb.constScanLine(y), qsizetype(width) * 3));
    return writer.result();
}

// Starts like a mouse pointer, and its fourth value has no meaning.
QByteArray plainTarga(const QImage &image)
{
    ByteWriter writer;
    writer.bytes(QByteArrayView("\0\0\2", 3))
        .zeros(9)
        .u16(quint16(image.width()))
        .u16(quint16(image.height()));
    writer.u8(32).u8(32); // bits per pixel, and a flag for the first line at the top
    for (int y = 0; y < image.height(); ++y) {
        // On little-endian machines, a 32-bit pixel is stored as blue, green, red and alpha, and
        // Targa uses the same order, so three bytes can be copied as they are. The fourth is 0,
        // which would make the picture transparent if it were taken for alpha; the test expects
        // 255.
        for (int x = 0; x < image.width(); ++x)
            writer.bytes(QByteArrayView(image.constScanLine(y) + 4 * x, 3)).u8(0);
    }
    return writer.result();
}

// A Photoshop document with packed lines, each followed by `end`.
QByteArray packedPhotoshop(const QImage &image, const QByteArray &end)
{
    constexpr int headSize = 38, longestPacket = 128;
    // Behind the head and two bytes for the compression, the plain document has the lines of one
    // channel after another, with one byte per pixel. So each step of the loop takes one line of
    // one channel.
    const QByteArray plain = photoshopDocument(image);
    ByteWriter lengths(ByteReader::BigEndian);
    QByteArray lines;
    for (qsizetype start = headSize + 2; start < plain.size(); start += image.width()) {
        const qsizetype before = lines.size();
        for (int x = 0; x < image.width(); x += longestPacket) {
            // A packet of literal bytes starts with its size less one, which is at most 127. A
            // line of 400 pixels becomes packets of 128, 128, 128 and 16 bytes, 404 bytes with
            // their sizes.
            const int size = std::min(longestPacket, image.width() - x);
            lines += char(size - 1);
            lines += plain.mid(start + x, size);
        }
        // The additional bytes are added before the length is taken, because readers use the
        // lengths to find the next line. In this kind of packing, 0x80 is a packet without
        // content.
        lines += end;
        lengths.u16(quint16(lines.size() - before));
    }
    // The compression 1 means packed lines. The lengths of all lines come first, then the lines
    // themselves.
    return plain.first(headSize) + QByteArray("\0\1", 2) + lengths.result() + lines;
}
}

TEST(ImageSource, ReadsEveryKindOfPicture)
{
    const QTemporaryDir folder;
    const QImage image = quarteredPicture(width, height);
    struct {
        QString name;
        std::function<void(const QString &)> write;
        int depth = 8;
    } cases[] = {
        {"a.jpg", [&](auto &path) { writeFile(path, savedAs(image, "jpg")); }},
        {"a.png", [&](auto &path) { writeFile(path, savedAs(image, "png")); }},
        {"a.tif", [&](auto &path) { writeFile(path, savedAs(image, "tiff")); }},
        {"a.webp", [&](auto &path) { writeFile(path, savedAs(image, "webp")); }},
        {"a.bmp", [&](auto &path) { writeFile(path, savedAs(image, "bmp")); }, 24},
        {"a.gif", [&](auto &path) { convert(image, path); }},
        {"a.psd", [&](auto &path) { writeFile(path, photoshopDocument(image)); }},
        {"packed.psd", [&](auto &path) { writeFile(path, packedPhotoshop(image, "")); }},
        {"with ends of lines.psd", [&](auto &path) { writeFile(path, packedPhotoshop(image, "\x80")); }},
        {"a.jp2", [&](auto &path) { convert(image, path); }},
        {"a.exr", [&](auto &path) { convert(image, path); }, 32},
        {"big.tif", [&](auto &path) { writeFile(path, bigTiff(image)); }},
        {"a.tga", [&](auto &path) { writeFile(path, plainTarga(image)); }},
        {"packed.tga", [&](auto &path) { convert(image, path); }},
        {"a.hdr", [&](auto &path) { writeFile(path, radiancePicture(image)); }, 32},
        {"a.heic", [&](auto &path) { writeHeif(path, image, heif_compression_HEVC); }},
        {"a.avif", [&](auto &path) { writeHeif(path, image, heif_compression_AV1); }},
        {"a.nef", [&](auto &path) { writeRawPhoto(path, image); }, 16},
        {"a.dng", [&](auto &path) { writeRawPhoto(path, image); }, 16},
        {"wrong suffix.png", [&](auto &path) { writeFile(path, savedAs(image, "jpg")); }},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(row.name.toStdString());
        const QString path = folder.filePath(row.name);
        row.write(path);
        const auto source = ImageSource::open(path);
        // A format that cannot be opened is recorded and the loop goes on, whereas an ASSERT would
        // end the test and hide the results of the remaining formats.
        if (!source) {
            ADD_FAILURE() << "not opened";
            continue;
        }
        EXPECT_EQ(source->facts().depth, row.depth);
        EXPECT_NEAR(source->facts().size.width(), width, 8);
        EXPECT_NEAR(source->facts().size.height(), height, 8);
        const QImage small = source->thumbnail(100, ImageSource::EmbeddedOrFull);
        EXPECT_EQ(std::max(small.width(), small.height()), 100);
        EXPECT_EQ(quarterColors(small), "rgbw");
        EXPECT_EQ(small.pixelColor(0, 0).alpha(), 255);
    }
}

TEST(ImageSource, ReadsTheTagsOfBigTiffs)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("big.tif");
    writeFile(path, bigTiff(quarteredPicture(width, height)));
    const auto source = ImageSource::open(path);
    ASSERT_TRUE(source);
    EXPECT_EQ(source->facts().model, ColorModel::Rgb);
    EXPECT_EQ(source->tags().tiff.value("Make").toString(), "Maker");
}

// A .crw file has directories, whose entries are a tag and 8 bytes, and ends with the position of the first.
TEST(ImageSource, DatesOfOldCanonPhotosAreThoseOfTheCamerasClockInEveryTimeZone)
{
    constexpr quint16 date = 0x580E, properties = 0x300A;
    // One entry with the date in its first four bytes, and at the end the position 0 of this
    // directory within its own block. Together these are 2 + 10 + 4 = 16 bytes.
    const QByteArray inner =
        ByteWriter().u16(1).u16(date).u32(1'700'000'000).u32(0).u32(0).result(); // seconds since 1970
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.crw");
    // The head has 26 bytes, as its first number says. The inner block follows, then the outer
    // directory, whose only entry gives the size of the inner block and its position 0. The last
    // number, 16, is the position of the outer directory, directly behind the inner block.
    writeFile(path,
        ByteWriter()
            .bytes("II")
            .u32(26)
            .bytes("HEAPCCDR")
            .zeros(12)
            .bytes(inner)
            .u16(1)
            .u16(properties)
            .u32(quint32(inner.size()))
            .u32(0)
            .u32(quint32(inner.size()))
            .result());
    for (const char *zone : {"UTC", "Asia/Tokyo", "America/New_York"}) {
        const TimeZone there(zone);
        // This is the stored number read as UTC, without any conversion. With one, Tokyo would
        // show 07:13:20 on the next day.
        EXPECT_EQ(readPhotoTags(path).exif.value("DateTimeOriginal"), "2023:11:14 22:13:20") << zone;
    }
}

TEST(ImageSource, DecodesNothingWithAnAbsurdSize)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.heic");
    writeHeif(path, quarteredPicture(width, height), heif_compression_HEVC);
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    QByteArray bytes = file.readAll();
    constexpr int toSize = 8; // after the name and the version
    const qsizetype size = bytes.indexOf("ispe") + toSize;
    // The width and the height are 32-bit numbers with the highest byte first. The new size means
    // 4.2 billion pixels, or about 17 GB with 4 bytes each. The facts still report it, but no
    // thumbnail is made.
    bytes.replace(size, 8, ByteWriter(ByteReader::BigEndian).u32(65'000).u32(65'000).result());
    const auto source = ImageSource::open(bytes);
    ASSERT_TRUE(source);
    EXPECT_EQ(source->facts().size, QSize(65'000, 65'000));
    EXPECT_TRUE(source->thumbnail(60, ImageSource::Full).isNull());
}

TEST(ImageSource, RotatesPhotosUpright)
{
    // The new places for the quarters of the stored picture.
    static constexpr const char *shown[] = {"rgbw", "grwb", "wbgr", "bwrg", "rbgw", "brwg", "wgbr", "gwrb"};
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.jpg");
    for (int orientation = 1; orientation <= 8; ++orientation) {
        // The picture is written anew in each round, so no tag from the previous round is left.
        // Orientation 6, for example, is a quarter turn clockwise: blue moves from the bottom left
        // to the top left, and rgbw becomes brwg.
        writeFile(path, savedAs(quarteredPicture(width, height), "jpg"));
        setTags(path, {"-IFD0:Orientation=" + QString::number(orientation)});
        const auto source = ImageSource::open(path);
        ASSERT_TRUE(source);
        // The orientations from 5 to 8 swap the sides, so 400 x 300 becomes 300 x 400 and the
        // thumbnail 75 x 100.
        const bool isTurned = orientation >= 5;
        EXPECT_EQ(source->facts().size, isTurned ? QSize(height, width) : QSize(width, height));
        const QImage small = source->thumbnail(100, ImageSource::Full);
        EXPECT_EQ(small.size(), isTurned ? QSize(75, 100) : QSize(100, 75));
        EXPECT_EQ(quarterColors(small), shown[orientation - 1]) << orientation;
    }
}

// Their EXIF block also says to rotate them.
TEST(ImageSource, RotatesPhotosFromPhonesOnlyOnce)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.heic");
    writeHeif(path, quarteredPicture(width, height), heif_compression_HEVC, heif_orientation_rotate_90_cw);
    const auto source = ImageSource::open(path);
    ASSERT_TRUE(source);
    EXPECT_EQ(source->facts().size, QSize(height, width));
    const QImage small = source->thumbnail(100, ImageSource::Full);
    EXPECT_EQ(small.size(), QSize(75, 100));
    // One quarter turn clockwise gives brwg. A second one because of the EXIF block would give
    // wbgr and the original shape.
    EXPECT_EQ(quarterColors(small), "brwg");
}

TEST(ImageSource, UsesAnEmbeddedPictureOnlyIfItMatches)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.jpg"), thumbnail = folder.filePath("small.jpg");
    // Four white quarters can come only from the embedded picture, so the colors show which one
    // was used. The 160 x 120 pixels have the shape of the photo and suffice for 128 but not for
    // 256, and 160 x 90 is 16:9. With Full, the photo itself must be decoded in every case.
    struct {
        QSize embedded;
        int wanted;
        const char *expected; // the embedded picture is all white
    } cases[] = {
        {{160, 120}, 128, "wwww"}, {{160, 120}, 256, "rgbw"}, // too small
        {{160, 90}, 128, "rgbw"}, // another shape
    };
    for (const auto &row : cases) {
        QImage white(row.embedded, QImage::Format_RGB32);
        white.fill(Qt::white);
        writeFile(thumbnail, savedAs(white, "jpg"));
        writeFile(path, savedAs(quarteredPicture(width, height), "jpg"));
        setTags(path, {"-ThumbnailImage<=" + thumbnail});
        const auto source = ImageSource::open(path);
        ASSERT_TRUE(source);
        EXPECT_EQ(quarterColors(source->thumbnail(row.wanted, ImageSource::EmbeddedOrFull)), row.expected);
        EXPECT_EQ(quarterColors(source->thumbnail(row.wanted, ImageSource::Full)), "rgbw");
    }
}

TEST(ImageSource, RefusesOtherFiles)
{
    const QTemporaryDir folder;
    // Each content is tried as a file with the suffix of a picture and as bare bytes without a
    // name, and neither may open.
    for (const QByteArray &content : {QByteArray(), QByteArray("text"), QByteArray(1000, '\0')}) {
        writeFile(folder.filePath("a.jpg"), content);
        EXPECT_FALSE(ImageSource::open(folder.filePath("a.jpg")));
        EXPECT_FALSE(ImageSource::open(content));
    }
    EXPECT_FALSE(ImageSource::open(folder.filePath("missing.jpg")));
    EXPECT_FALSE(ImageSource::open(folder.path()));
}

// Like a truncated raw photo: its directory points beyond the end of the file, where every count is 4
// billion.
TEST(ImageSource, DoesNotCountToTheEndOfADamagedDirectory)
{
    // The file has only 72 bytes, but the first directory is said to start at 112. The second
    // offset, 24, counted from byte 8, leads to byte 32, where the count 2 precedes two entries of
    // four numbers each.
    ByteWriter photo;
    photo.bytes(QByteArrayView("II*\0", 4)).u32(112).bytes("IIIICwaR").u32(24).zeros(12).u32(2).u32(0);
    for (const quint32 value : {0x110, 1, 100, 100'000, 0x10E, 1, 4, 0})
        photo.u32(value);
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.iiq");
    writeFile(path, photo.result());
    // The photo is opened from the file and from its bytes together with the name. Refusing it and
    // returning a null picture are both accepted, as long as the call comes back.
    for (const auto &source : {ImageSource::open(path), ImageSource::open(photo.result(), path)})
        EXPECT_TRUE(!source || source->thumbnail(100, ImageSource::Full).isNull());
}

// Its comment looks like the signature of JPEG 2000. Without our restrictions, FFmpeg would follow the
// manifest.
TEST(ImageSource, DoesNotFollowAManifestThatLooksLikeAPicture)
{
    const QTemporaryDir folder;
    // The film is a real one, so following the manifest would find a picture to show. That open()
    // fails is thus the sign that the manifest was not followed.
    const QString film = madeByFfmpeg(folder.filePath("secret.mp4"),
        "-f lavfi -i color=red:size=64x48:duration=0.2 -movflags frag_keyframe+empty_moov");
    // The four characters "<!--" stand where JPEG 2000 has the length of its first box, which puts
    // "jP" and two blanks at byte 4, as in a real signature.
    writeFile(folder.filePath("a.jpg"),
        "<!--jP  --><MPD xmlns='urn:mpeg:dash:schema:mpd:2011' type='static' "
        "mediaPresentationDuration='PT1S' "
        "profiles='urn:mpeg:dash:profile:isoff-on-demand:2011'><Period><AdaptationSet mimeType='video/mp4'>"
        "<Representation id='1' bandwidth='1'><BaseURL>file:"
            + film.toUtf8() + "</BaseURL></Representation></AdaptationSet></Period></MPD>");
    EXPECT_FALSE(ImageSource::open(folder.filePath("a.jpg")));
}
