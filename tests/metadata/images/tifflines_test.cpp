/*
 * Writes small TIFF files with libtiff, reads them back through ImageSource and checks the result.
 * One test fills the second half of a stored strip with zeros and asks whether the picture counts
 * as cut off. The other stores its colors in separate planes with writePlanes and checks that they
 * become pixels again. Both reuse one path for all rounds, so a file must be closed before it is
 * read.
 */
#include "metadata/images/tifflines.h"

#include "metadata/images/imagesource.h"
#include "support/pictures.h"

namespace {
struct Format {
    const char *name;
    quint16 photometric, bits, kind;
};

// Stores one color after the other. Each value is 0 or the highest.
void writePlanes(const QString &path, const QImage &picture, const Format &format, quint32 tile)
{
    const bool isPrint = format.photometric == PHOTOMETRIC_SEPARATED;
    const auto width = quint32(picture.width()), height = quint32(picture.height());
    const quint32 partWidth = tile ? tile : width, partHeight = tile ? tile : 10;
    const float highest = 1;
    // All bits set is the highest unsigned value at 8 and 16 bits in either byte order. As a float
    // it would be no number, so fractions get 1.0, whose 4 bytes need bits to be 32.
    QByteArray full(format.bits / 8, '\xFF');
    if (format.kind == SAMPLEFORMAT_IEEEFP)
        std::memcpy(full.data(), &highest, sizeof highest);
    TIFF *tiff = TIFFOpen(path.toUtf8().constData(), "w");
    ASSERT_TRUE(tiff);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, format.photometric);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, isPrint ? 4 : 3);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, format.bits);
    TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, format.kind);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_SEPARATE);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
    if (tile) {
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, tile);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, tile);
    } else {
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, partHeight);
    }
    if (isPrint) {
        const QByteArray profile = readPhotoTags(printedPicture("jpegcmyk")).iccProfile;
        // The count passes through a variable argument list, where libtiff expects 32 bits, so the
        // cast is needed.
        TIFFSetField(tiff, TIFFTAG_ICCPROFILE, quint32(profile.size()), profile.constData());
    }
    for (quint16 plane = 0; plane < (isPrint ? 4 : 3); ++plane) {
        // Inks are the reverse of light: blue is 0, 0, full as RGB but full, full, 0 as cyan,
        // magenta and yellow. The black plane stays 0. The bounds are checked first because tiles
        // reach past the picture, and plane < 3 keeps the shift from becoming negative.
        const auto valueAt = [&](quint32 x, quint32 y) {
            const bool isLight = x < width && y < height && plane < 3
                && picture.pixel(int(x), int(y)) >> (16 - 8 * plane) & 0x80;
            return isLight != isPrint && plane < 3 ? full : QByteArray(full.size(), '\0');
        };
        for (quint32 top = 0; top < height; top += partHeight) {
            for (quint32 left = 0; left < width; left += partWidth) {
                QByteArray part;
                // Tiles are written whole: 100 x 70 pixels need 4 x 3 tiles of 32, with 28 columns
                // and 26 rows of padding. The same 70 rows fill 7 strips exactly.
                for (quint32 i = 0; i < partWidth * partHeight; ++i)
                    part += valueAt(left + i % partWidth, top + i / partWidth);
                if (tile)
                    TIFFWriteEncodedTile(
                        tiff, TIFFComputeTile(tiff, left, top, 0, plane), part.data(), part.size());
                else
                    TIFFWriteEncodedStrip(tiff, TIFFComputeStrip(tiff, top, plane), part.data(), part.size());
            }
        }
    }
    TIFFClose(tiff);
}
}

// An interrupted copy can have zeros where the rest of the picture belongs.
TEST(TiffLines, NoticeAPictureWhoseEndWasNeverWritten)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.tif");
    constexpr quint32 side = 256;
    const struct {
        const char *name;
        quint16 compression, photometric, bits;
        bool isNoticed;
    } scans[] = {
        {"Group 4", COMPRESSION_CCITTFAX4, PHOTOMETRIC_MINISWHITE, 1, true},
        {"JPEG", COMPRESSION_JPEG, PHOTOMETRIC_MINISBLACK, 8, true},
        {"uncompressed", COMPRESSION_NONE, PHOTOMETRIC_MINISBLACK, 8, false}, // the zeros may be black
    };
    for (const auto &scan : scans) {
        SCOPED_TRACE(scan.name);
        TIFF *tiff = TIFFOpen(path.toUtf8().constData(), "w");
        ASSERT_TRUE(tiff);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, side);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, side);
        // One strip holds the whole picture, so a single offset and size cover all its stored
        // bytes.
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, side);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, scan.photometric);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, scan.bits);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, scan.compression);
        QByteArray pixels(side * side * scan.bits / 8, '\0');
        for (qsizetype i = 0; i < pixels.size(); ++i)
            pixels[i] = char(i * i / 7);
        TIFFWriteEncodedStrip(tiff, 0, pixels.data(), pixels.size());
        // These must be asked for before TIFFClose, which frees the handle.
        const auto start = qint64(TIFFGetStrileOffset(tiff, 0)),
                   size = qint64(TIFFGetStrileByteCount(tiff, 0));
        TIFFClose(tiff);
        EXPECT_FALSE(ImageSource::open(path)->isCutOff());
        QFile file(path);
        // ReadWrite keeps the existing bytes. The zeros end exactly where the strip ends, so the
        // rest of the file stays intact: of 1001 bytes, the 501 from 500 on are replaced.
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(start + size / 2));
        file.write(QByteArray(size - size / 2, '\0'));
        file.close();
        const auto source = ImageSource::open(path);
        // If there's a picture, people must be told. Newer versions of Qt don't decode some of these at all.
        if (!source->thumbnail(side, ImageSource::Full).isNull()) {
            EXPECT_EQ(source->isCutOff(), scan.isNoticed);
        }
    }
}

TEST(TiffLines, PutTheColorsOfEachPixelTogether)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.tif");
    const Format formats[] = {
        {"8 bits", PHOTOMETRIC_RGB, 8, SAMPLEFORMAT_UINT},
        {"16 bits", PHOTOMETRIC_RGB, 16, SAMPLEFORMAT_UINT},
        {"fractions", PHOTOMETRIC_RGB, 32, SAMPLEFORMAT_IEEEFP},
        {"inks", PHOTOMETRIC_SEPARATED, 8, SAMPLEFORMAT_UINT},
        {"16 bits of ink", PHOTOMETRIC_SEPARATED, 16, SAMPLEFORMAT_UINT},
    };
    for (const Format &format : formats) {
        for (const quint32 tile : {0, 32}) {
            SCOPED_TRACE(testing::Message() << format.name << (tile ? " in tiles" : ""));
            writePlanes(path, quarteredPicture(100, 70), format, tile);
            const auto source = ImageSource::open(path);
            ASSERT_TRUE(source);
            // 100 is the longer side, so the picture isn't scaled and pixels can be checked at
            // their original places.
            const QImage picture = source->thumbnail(100, ImageSource::Full);
            ASSERT_EQ(picture.size(), QSize(100, 70));
            // Row 69 and column 99 are the last ones, so these pixels also test the padded tiles
            // at the edges.
            const QColor blue = picture.pixelColor(10, 69), white = picture.pixelColor(99, 69);
            const bool isPrint = format.photometric == PHOTOMETRIC_SEPARATED;
            // Full cyan and magenta give a darker blue through the profile than RGB does. White
            // has no ink and must be exact.
            EXPECT_NEAR(blue.red(), isPrint ? 46 : 0, 15);
            EXPECT_NEAR(blue.green(), isPrint ? 49 : 0, 15);
            EXPECT_NEAR(blue.blue(), isPrint ? 146 : 255, 15);
            EXPECT_EQ(white, QColor(Qt::white));
        }
    }
}
