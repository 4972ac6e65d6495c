/*
 * Writes a photo in a number of formats, reads it back with a helper and compares the thumbnail,
 * media information and stored values. A table says which kinds of metadata a format holds; the
 * same table decides which tags are written and which values are expected. Two more tests use the
 * same reading path for colors outside sRGB and for very large pictures.
 */
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "support/pictures.h"
#include "support/quietscan.h"

#include <QColorSpace>
#include <QTemporaryDir>

// Reads a file of each format like a cataloging run, through Glintwick, with every kind of value that the
// format supports.
namespace {
// Bits, so that a format can combine them.
enum Holds { Exif = 1, Iptc = 2, Xmp = 4 };

struct Format {
    const char *suffix;
    quint16 type;
    int holds = Exif | Iptc | Xmp;
};

// HEIC shares its media type with the raw formats, so the code below has to tell it apart by its
// suffix.
const Format formats[] = {
    {"jpg", MediaType::Jpeg},
    {"png", MediaType::Png},
    {"tif", MediaType::Tiff},
    {"webp", MediaType::WebP, Exif | Xmp},
    {"heic", MediaType::CameraRaw, Exif | Xmp},
    {"gif", MediaType::Gif, Xmp},
    {"psd", MediaType::Photoshop},
    {"dng", MediaType::CameraRaw},
    {"nef", MediaType::CameraRaw},
    {"arw", MediaType::CameraRaw},
    {"pef", MediaType::CameraRaw},
    {"orf", MediaType::CameraRaw},
};

// XMP is written for all formats in the table. The repeated Subject adds a second keyword instead
// of replacing the first one.
QStringList tagsFor(const Format &format)
{
    QStringList tags = {
        "-XMP:Rating=4", "-XMP:Subject=lake", "-XMP:Subject=Brücke", "-XMP:Description=A boat"};
    if (format.holds & Iptc)
        tags += {"-IPTC:Credit=Anna", "-IPTC:City=Köln"};
    if (format.holds & Exif) {
        // Latitude and longitude are given without a sign. The reference S is what makes the
        // latitude negative when it is read.
        tags += {"-EXIF:Make=Maker", "-EXIF:Model=Model", "-EXIF:ISO=400", "-EXIF:FNumber=2.8",
            "-EXIF:ExposureTime=0.004", "-EXIF:LensModel=50mm", "-EXIF:DateTimeOriginal=2019:07:28 14:03:59",
            "-EXIF:GPSLatitude=48.125", "-EXIF:GPSLatitudeRef=S", "-EXIF:GPSLongitude=11.5",
            "-EXIF:GPSLongitudeRef=E", "-EXIF:Orientation=1"};
    }
    return tags;
}

void writePhoto(const QString &path, const Format &format)
{
    const QImage image = quarteredPicture(400, 300);
    const QByteArray suffix = format.suffix;
    // writeRawPhoto() takes the tags itself, so this path returns before setTags(). HEIC has to be
    // excluded here because of its media type.
    if (suffix != "heic" && format.type == MediaType::CameraRaw)
        return writeRawPhoto(path, image, tagsFor(format));
    if (suffix == "heic")
        writeHeif(path, image, heif_compression_HEVC);
    else if (suffix == "gif")
        convert(image, path);
    else
        writeFile(path, suffix == "psd" ? photoshopDocument(image) : savedAs(image, format.suffix));
    setTags(path, tagsFor(format));
}

// Reads one file with a scan and a helper of its own, so nothing is carried over from the file
// before. The size is set first, as a cataloging run does. The expectation doesn't stop the test,
// so a refused file continues with an empty or partial result.
ReaderResult scanned(const QString &path)
{
    QuietScan scan;
    const CrashGuard helper = crashGuardSimpleInit();
    FileReading reading{{path, QFileInfo(path).fileName()}, {}, scan, *helper};
    reading.record.setSize(quint64(QFileInfo(path).size()));
    EXPECT_EQ(caHandleMetaInfo(reading), ReaderAnswer::Taken);
    return reading.result;
}

void expectCamera(const ReaderResult &found)
{
    const QByteArray packed = found.values.value(ItemField::Exif);
    const auto exif = exifDataRecord::decode(packed);
    // This leaves just this function. The caller goes on with its other checks.
    ASSERT_TRUE(exif);
    EXPECT_EQ(exif->exifStrings[ExifText::CameraMake], "Maker");
    EXPECT_EQ(exif->exifStrings[ExifText::CameraModel], "Model");
    EXPECT_EQ(exif->exifISOSpeedRating, 400);
    // The decimal numbers come back as fractions: 2.8 is 28/10 and 0.004 is 1/250.
    EXPECT_EQ(exif->exifFNumber, makeRational(28, 10));
    EXPECT_EQ(exif->exifExposureTime, makeRational(1, 250));
    // The file says 14:03:59, but the seconds are expected as 0.
    EXPECT_EQ(exif->exifDateTime, makeTamblorFullDateTime(2019, 7, 28, 14, 3, 0));
    EXPECT_EQ(found.details.text(ItemDetail::LensName), "50mm");
    const ExifPosition position = exifGetGPSValues(packed).value_or(ExifPosition());
    EXPECT_NEAR(position.latitude, -48.125, 1e-5);
    EXPECT_NEAR(position.longitude, 11.5, 1e-5);
}
}

TEST(PhotoFormats, ReturnTheirPictureAndAllStoredValues)
{
    for (const Format &format : formats) {
        SCOPED_TRACE(format.suffix);
        const QTemporaryDir folder;
        const QString path = folder.filePath(QString("photo.") + format.suffix);
        writePhoto(path, format);
        const ReaderResult found = scanned(path);
        EXPECT_EQ(quarterColors(QImage::fromData(found.thumbnail)), "rgbw");
        // Missing information becomes an empty value here, so that the comparisons below fail
        // instead of the access.
        const tmMediaInfo media = found.mediaInfo.value_or(tmMediaInfo());
        EXPECT_EQ(media.tmmiType, format.type);
        EXPECT_EQ(QSize(int(miGetWidth(media)), int(miGetHeight(media))), QSize(400, 300));
        if (format.holds & Exif)
            expectCamera(found);

        // These values are expected even from formats without IPTC, where they can come from XMP
        // alone. Credit and City are written as IPTC, so they are checked separately. Keywords are
        // joined with a carriage return.
        const auto iptc = iptcFullData::decode(found.values.value(ItemField::Iptc)).value_or(iptcFullData());
        EXPECT_EQ(iptc.rating, 4);
        EXPECT_EQ(iptc.texts[IptcText::Keywords].toStdString(), "lake\rBrücke");
        EXPECT_EQ(iptc.texts[IptcText::Caption].toStdString(), "A boat");
        if (format.holds & Iptc) {
            EXPECT_EQ(iptc.texts[IptcText::Credit].toStdString(), "Anna");
            EXPECT_EQ(iptc.texts[IptcText::City].toStdString(), "Köln");
        }
    }
}

TEST(PhotoFormats, WideGamutColorsAreConvertedForAnyScreen)
{
    const QColor orange(230, 120, 40);
    QImage image(200, 200, QImage::Format_RGB32);
    image.setColorSpace(QColorSpace::SRgb);
    image.fill(orange);
    // This changes the numbers of the pixels but not the color they stand for. pixelColor()
    // returns plain numbers, so they are near the original orange only if the thumbnail was
    // converted back to sRGB. The tolerance of 10 allows for lossy compression.
    image.convertToColorSpace(QColorSpace::ProPhotoRgb);
    const QTemporaryDir folder;
    for (const char *suffix : {"jpg", "png", "tif", "webp"}) {
        const QString path = folder.filePath(QString("wide.") + suffix);
        writeFile(path, savedAs(image, suffix));
        const QColor shown = QImage::fromData(scanned(path).thumbnail).pixelColor(9, 9);
        EXPECT_NEAR(shown.red(), orange.red(), 10) << suffix;
        EXPECT_NEAR(shown.blue(), orange.blue(), 10) << suffix;
    }
}

TEST(PhotoFormats, NoPhotoIsTooLarge)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("large.png");
    // Width and height are stored in 16 bits. 70,000 has to stop at the largest value, 65,535; cut
    // to 16 bits it would be 4,464.
    const struct {
        QSize real, stored;
    } cases[] = {
        {{12'000, 12'000}, {12'000, 12'000}}, // more than Qt decodes by default
        {{70'000, 600}, {65'535, 600}},
    };
    for (const auto &[real, stored] : cases) {
        QImage image(real, QImage::Format_Grayscale8);
        image.fill(Qt::gray);
        ASSERT_TRUE(image.save(path, "png", 80));
        const ReaderResult found = scanned(path);
        const tmMediaInfo media = found.mediaInfo.value_or(tmMediaInfo());
        EXPECT_EQ(QSize(int(miGetWidth(media)), int(miGetHeight(media))), stored);
        // The longer side becomes 128. For 70,000 x 600 the other side is then about 1.1 pixels,
        // which must not be rounded to nothing.
        EXPECT_EQ(QImage::fromData(found.thumbnail).width(), 128);
    }
}
