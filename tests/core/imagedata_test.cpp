/*
 * Tests how image data becomes a smaller picture that is upright and has no transparency. Pictures
 * are made in memory, encoded by saved() and, for the rotation, given an EXIF block by turned().
 */
#include "core/formats/imagedata.h"

#include <QBuffer>
#include <QImage>
#include <gtest/gtest.h>

static QByteArray saved(const QImage &image, const char *format)
{
    QByteArray data;
    QBuffer buffer(&data);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, format);
    return data;
}

// An EXIF block that says to rotate the image by 90 degrees.
static QByteArray turned(const QByteArray &jpeg)
{
    // The length must be given because the bytes contain zeros. The literal is split since the E
    // of "Exif" would otherwise be read as another hexadecimal digit of the escape before it.
    const QByteArray exif("\xFF\xE1\0\x22"
                          "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0",
        36);
    return jpeg.left(2) + exif + jpeg.mid(2);
}

TEST(ImageData, BecomesASmallUprightPictureOnWhite)
{
    QImage transparent(400, 200, QImage::Format_ARGB32);
    transparent.fill(Qt::transparent);
    const QByteArray data = resizeJPGDataAs(saved(transparent, "png"), 100);
    EXPECT_TRUE(data.startsWith("\xFF\xD8"));
    const QImage small = QImage::fromData(data);
    EXPECT_EQ(small.size(), QSize(100, 50));
    // JPEG loses a little, so nearly white is enough.
    EXPECT_GT(qGray(small.pixel(50, 25)), 250);

    QImage photo(400, 200, QImage::Format_RGB32);
    photo.fill(Qt::red);
    const QByteArray jpeg = turned(saved(photo, "jpg"));
    EXPECT_EQ(QImage::fromData(resizeJPGDataAs(jpeg, 100, "png")).size(), QSize(50, 100));
    EXPECT_EQ(QImage::fromData(resizeJPGDataAs(jpeg, 1000)).size(), QSize(200, 400)) << "never larger";
    // A height of 1 scaled by a tenth would round to nothing, so one pixel must remain.
    EXPECT_EQ(QImage::fromData(resizeJPGDataAs(saved(photo.scaled(400, 1), "png"), 40)).size(), QSize(40, 1));

    EXPECT_TRUE(resizeJPGDataAs("no picture", 100).isNull());
    EXPECT_TRUE(resizeJPGDataAs(jpeg, 0).isNull());
    EXPECT_TRUE(resizeJPGDataAs(jpeg, 100, "no format").isNull());
}
