#pragma once

#include "platform/system/childprocess.h"
#include "support/filecontent.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>
#include <libheif/heif.h>

// Pictures for tests, created on the fly. Each quarter has a different color, so that a wrong rotation is
// noticed.
inline QImage quarteredPicture(int width, int height)
{
    QImage image(width, height, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.fillRect(0, 0, width / 2, height / 2, Qt::red);
    painter.fillRect(width / 2, 0, width, height / 2, Qt::green);
    painter.fillRect(0, height / 2, width / 2, height, Qt::blue);
    painter.fillRect(width / 2, height / 2, width, height, Qt::white);
    return image;
}

// Two of these differ as real photos do: even small JPEGs of them have different sizes.
inline QImage variedPicture(int number)
{
    constexpr int most = 12; // then the whole picture is noise
    EXPECT_LE(number, most);
    QImage picture = quarteredPicture(64, 48);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(picture.bits()), 256 * qMin(number, most));
    return picture;
}

// Returns 'r', 'g', 'b' or 'w', or '?' for any other color.
inline char quarterColor(const QImage &image, bool right, bool bottom)
{
    const QColor color =
        image.pixelColor(image.width() * (right ? 3 : 1) / 4, image.height() * (bottom ? 3 : 1) / 4);
    const bool red = color.red() > 150, green = color.green() > 100, blue = color.blue() > 150;
    return red && green && blue ? 'w' : red + green + blue != 1 ? '?' : red ? 'r' : green ? 'g' : 'b';
}
// Returns the colors of the four quarters, from left to right and top to bottom: "rgbw" if the picture is
// upright.
inline std::string quarterColors(const QImage &image)
{
    if (image.isNull())
        return "no picture";
    return {quarterColor(image, false, false), quarterColor(image, true, false),
        quarterColor(image, false, true), quarterColor(image, true, true)};
}

inline QByteArray savedAs(const QImage &image, const char *format)
{
    QByteArray data;
    QBuffer buffer(&data);
    buffer.open(QIODevice::WriteOnly);
    EXPECT_TRUE(image.save(&buffer, format)) << format;
    return data;
}

// Runs exiftool on the file, with tags such as "-IFD0:Make=Canon". For several files, give it all of them at
// once: exiftool needs half a second to start, and many times that on a busy computer.
using FileWithTags = std::pair<QString, QStringList>;
inline void setTags(const QList<FileWithTags> &files)
{
    QStringList arguments;
    for (const auto &[path, tags] : files)
        arguments +=
            QStringList{"-execute", "-q", "-m", "-overwrite_original", "-n"} + tags + QStringList{path};
    const auto result = platform::runChild("exiftool", arguments.sliced(1), 30'000);
    ASSERT_EQ(result.exitCode, 0) << result.errors.constData();
}
inline void setTags(const QString &path, const QStringList &tags)
{
    setTags(QList<FileWithTags>{{path, tags}});
}

// Adds EXIF data that asks for a rotation, as phones do.
inline void writeHeif(const QString &path, const QImage &image, heif_compression_format format,
    heif_orientation turn = heif_orientation_normal, const QByteArray &colorProfile = {})
{
    heif_context *context = heif_context_alloc();
    heif_encoder *encoder = nullptr;
    heif_image *pixels = nullptr;
    heif_image_handle *handle = nullptr;
    ASSERT_EQ(heif_context_get_encoder_for_format(context, format, &encoder).code, heif_error_Ok);
    heif_image_create(
        image.width(), image.height(), heif_colorspace_RGB, heif_chroma_interleaved_RGB, &pixels);
    heif_image_add_plane(pixels, heif_channel_interleaved, image.width(), image.height(), 24);
    int stride = 0;
    uint8_t *lines = heif_image_get_plane(pixels, heif_channel_interleaved, &stride);
    const QImage rgb = image.convertToFormat(QImage::Format_RGB888);
    for (int y = 0; y < image.height(); ++y)
        memcpy(lines + y * stride, rgb.constScanLine(y), size_t(image.width()) * 3);
    if (!colorProfile.isEmpty())
        heif_image_set_raw_color_profile(
            pixels, "prof", colorProfile.constData(), size_t(colorProfile.size()));
    heif_encoding_options *options = heif_encoding_options_alloc();
    options->image_orientation = turn;
    EXPECT_EQ(heif_context_encode_image(context, pixels, encoder, options, &handle).code, heif_error_Ok);
    heif_encoding_options_free(options);
    const QByteArray exif("MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0", 26);
    EXPECT_EQ(heif_context_add_exif_metadata(context, handle, exif.constData(), int(exif.size())).code,
        heif_error_Ok);
    EXPECT_EQ(heif_context_write_to_file(context, path.toUtf8().constData()).code, heif_error_Ok);
    heif_image_handle_release(handle);
    heif_image_release(pixels);
    heif_encoder_release(encoder);
    heif_context_free(context);
}

// The left half is 100% cyan and the right one 50% black. The converter adds the color profile of a printing
// press.
inline QByteArray printedPicture(const QString &device)
{
    const QString page =
        "1 0 0 0 setcmykcolor 0 0 600 800 rectfill 0 0 0 0.5 setcmykcolor 600 0 600 800 rectfill showpage";
    const QTemporaryDir folder;
    QFile file(folder.filePath("page"));
    platform::runChild("gs",
        {"-q", "-dBATCH", "-sDEVICE=" + device, "-g1200x800", "-r72", "-o", file.fileName(), "-c", page},
        60'000);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    return file.readAll();
}

// Uses ffmpeg, for formats that Qt can't write.
inline void convert(const QImage &image, const QString &path)
{
    writeFile(path + ".png", savedAs(image, "png"));
    const auto result = platform::runChild("ffmpeg", {"-v", "error", "-i", path + ".png", path}, 30'000);
    ASSERT_EQ(result.exitCode, 0) << qPrintable(path);
}

// A Photoshop document that contains only the flattened picture.
inline QByteArray photoshopDocument(const QImage &image)
{
    QByteArray bytes("8BPS\0\1\0\0\0\0\0\0\0\3", 14);
    const auto number = [&](auto value) {
        value = qToBigEndian(value);
        bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
    };
    number(quint32(image.height()));
    number(quint32(image.width()));
    number(quint16(8)); // bits per channel
    number(quint16(3)); // RGB
    for (int emptyPart = 0; emptyPart < 3; ++emptyPart)
        number(quint32(0));
    number(quint16(0)); // not compressed
    for (const int shift : {16, 8, 0}) {
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x)
                bytes.append(char(image.pixel(x, y) >> shift));
        }
    }
    return bytes;
}

// Writes the picture as a camera's sensor would record it, in a file that raw decoders accept.
inline void writeRawPhoto(const QString &path, const QImage &image, const QStringList &moreTags = {})
{
    QImage mosaic(image.size(), QImage::Format_Grayscale16);
    for (int y = 0; y < image.height(); ++y) {
        auto *line = reinterpret_cast<quint16 *>(mosaic.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            const int value = y % 2 == 0 && x % 2 == 0 ? qRed(pixel)
                : y % 2 == 1 && x % 2 == 1             ? qBlue(pixel)
                                                       : qGreen(pixel);
            line[x] = quint16(value * 257);
        }
    }
    const QString plain = path + ".tif";
    writeFile(plain, savedAs(mosaic, "tiff"));
    QStringList tags = {"-IFD0:Make=Maker", "-IFD0:Model=Model", "-IFD0:PhotometricInterpretation=32803",
        "-IFD0:CFARepeatPatternDim=2 2", "-IFD0:CFAPattern2=0 1 1 2"};
    if (path.endsWith(".dng"))
        tags.append("-IFD0:DNGVersion=1 4 0 0");
    setTags(plain, tags + moreTags);
    QFile::remove(path);
    ASSERT_TRUE(QFile::rename(plain, path));
}
