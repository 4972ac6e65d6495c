/*
 * Tests turning pictures into JPEG data with a longest edge, a quality or a limit of bytes. The
 * pictures are drawn here and the results decoded again; colours are compared with some tolerance
 * because JPEG is lossy.
 */
#include "core/formats/jpegdata.h"

#include <QColorSpace>
#include <QPainter>
#include <gtest/gtest.h>
#include <random>

static QImage plain(int width, int height, QColor color = Qt::red)
{
    QImage image(width, height, QImage::Format_ARGB32);
    image.fill(color);
    return image;
}

static QImage noise(int width, int height)
{
    QImage image(width, height, QImage::Format_RGB32);
    // The fixed seed gives the same noise in each run. Noise compresses badly, so the limits below
    // really take effect.
    std::mt19937 random(1);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            image.setPixel(x, y, random());
    }
    return image;
}

TEST(JpegData, ScalesDownButNeverUp)
{
    // An empty size stands for no picture at all. 600 x 800 at an edge of 256 is scaled by 0.32,
    // giving 192 x 256, while 4 x 1000 at 400 would be less than 2 pixels wide.
    struct {
        QSize image;
        double edge;
        QSize expected;
    } cases[] = {
        {{100, 50}, 400, {100, 50}}, {{1000, 500}, 100, {100, 50}}, {{600, 800}, 256, {192, 256}},
        {{100, 50}, 63, {}}, {{4, 1000}, 400, {}}, {{1000, 10}, 100, {}}, // or it would be one pixel high
    };
    for (const auto &row : cases) {
        const QByteArray data =
            scaledJPEGDatafor(plain(row.image.width(), row.image.height()), row.edge, 0.2);
        const QSize size = QImage::fromData(data, "jpg").size();
        // A default QSize is -1 x -1 but an image without data reports 0 x 0, hence the
        // translation.
        EXPECT_EQ(size, row.expected.isEmpty() ? QSize(0, 0) : row.expected) << row.edge;
    }
}

TEST(JpegData, MirrorsLeftToRight)
{
    QImage image = plain(200, 100, Qt::white);
    // The temporary painter ends with this statement, so the left half is black before the image
    // is used.
    QPainter(&image).fillRect(0, 0, 100, 100, Qt::black);
    const QImage result = QImage::fromData(scaledAndMirroredJPEGDataFor(image, 100, 0.8));
    EXPECT_GT(qGray(result.pixel(10, 25)), 200);
    EXPECT_LT(qGray(result.pixel(90, 25)), 50);
}

TEST(JpegData, TransparentPartsBecomeWhiteAndWideGamutColorsLookTheSame)
{
    EXPECT_GT(qGray(QImage::fromData(jpegData(plain(20, 20, Qt::transparent), 0.8)).pixel(5, 5)), 250);

    QImage wide = plain(20, 20, QColor(200, 100, 50)).convertToFormat(QImage::Format_RGB32);
    // Only changes the meaning of the pixels, not their numbers. Converted to sRGB, the same
    // colour needs more red than 200 and less blue than 50.
    wide.setColorSpace(QColorSpace::DisplayP3);
    const QColor shown = QImage::fromData(jpegData(wide, 1)).pixelColor(5, 5);
    EXPECT_GT(shown.red(), 207);
    EXPECT_LT(shown.blue(), 45);
}

TEST(JpegData, RespectsALimitOfBytes)
{
    const QImage image = noise(300, 200);
    const qsizetype full = scaledJPEGDatafor(image, 300, 0.2).size();
    for (const qsizetype limit : {full, full * 9 / 10, full / 4}) {
        const QByteArray data = compressedJPGDataWithMaxSize(image, quint32(limit));
        EXPECT_FALSE(data.isNull()) << limit;
        EXPECT_LE(data.size(), limit);
    }
    // If even the strongest compression exceeds the limit, there must be no data instead of too
    // much.
    EXPECT_TRUE(compressedJPGDataWithMaxSize(image, 100).isNull());
}
