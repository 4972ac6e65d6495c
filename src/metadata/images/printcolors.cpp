#include "metadata/images/printcolors.h"

#include "metadata/images/jpegreader.h"

#include <QIODevice>
#include <QScopeGuard>
#include <lcms2.h>
#include <tiffio.h>

namespace {
constexpr int inks = 4;
constexpr quint32 longestLine = 100'000; // pixels

// Gets the lines of a picture from top to bottom and keeps only as many pixels as scaling down smoothly
// needs.
class InkCanvas {
public:
    InkCanvas(QByteArrayView profile, cmsUInt32Number format, QSize size, int longestSide)
        : m_step(std::max(1, std::max(size.width(), size.height()) / (4 * std::max(1, longestSide))))
    {
        using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
        const Profile press(cmsOpenProfileFromMem(profile.data(), quint32(profile.size())), cmsCloseProfile);
        const Profile screen(cmsCreate_sRGBProfile(), cmsCloseProfile);
        if (press && screen) {
            m_transform.reset(cmsCreateTransform(press.get(), format, screen.get(), TYPE_RGB_8,
                INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_LOWRESPRECALC));
        }
        if (m_transform)
            image = QImage((size.width() + m_step - 1) / m_step, (size.height() + m_step - 1) / m_step,
                QImage::Format_RGB888);
    }

    void addLine(quint8 *line) // overwrites the line
    {
        if (const int y = m_lines++; y % m_step == 0) {
            for (int x = 0; x < image.width(); ++x)
                std::memmove(line + x * inks, line + x * m_step * inks, inks);
            cmsDoTransform(m_transform.get(), line, image.scanLine(y / m_step), quint32(image.width()));
        }
    }

    QImage image; // null if the profile cannot be used

private:
    const int m_step;
    int m_lines = 0;
    std::unique_ptr<void, decltype(&cmsDeleteTransform)> m_transform{nullptr, cmsDeleteTransform};
};

TIFF *openTiff(QIODevice &file)
{
    static constexpr auto device = [](thandle_t handle) { return static_cast<QIODevice *>(handle); };
    const auto read = [](thandle_t handle, void *bytes, tmsize_t size) -> tmsize_t {
        return device(handle)->read(static_cast<char *>(bytes), size);
    };
    const auto seek = [](thandle_t handle, toff_t offset, int whence) -> toff_t {
        QIODevice *file = device(handle);
        const toff_t place = offset
            + toff_t(whence == SEEK_CUR  ? file->pos()
                    : whence == SEEK_END ? file->size()
                                         : 0);
        return place <= toff_t(file->size()) && file->seek(qint64(place)) ? place : toff_t(-1);
    };
    const auto size = [](thandle_t handle) { return toff_t(device(handle)->size()); };
    const auto write = [](thandle_t, void *, tmsize_t) -> tmsize_t { return -1; };
    file.seek(0);
    return TIFFClientOpen(
        "", "rm", &file, read, write, seek, [](thandle_t) { return 0; }, size, nullptr, nullptr);
}

template <typename Number>
Number tagOf(TIFF *tiff, quint32 tag)
{
    Number value = 0;
    TIFFGetFieldDefaulted(tiff, tag, &value);
    return value;
}
}

QImage decodeCmykJpeg(QIODevice &file, int longestSide)
{
    constexpr int profileMarker = JPEG_APP0 + 2, mostReduction = 8;
    file.seek(0);
    const QByteArray bytes = file.readAll();
    JpegReader reader;
    jpeg_decompress_struct &info = reader.info;
    JOCTET *profile = nullptr;
    unsigned profileSize = 0;
    const auto freeProfile = qScopeGuard([&] { std::free(profile); });
    const bool hasBegun = reader.tryTo([&] {
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, reinterpret_cast<const uchar *>(bytes.constData()), ulong(bytes.size()));
        jpeg_save_markers(&info, profileMarker, 0xFFFF);
        jpeg_read_header(&info, true);
        info.out_color_space = JCS_CMYK;
        info.scale_denom = unsigned(
            qBound(1, int(std::max(info.image_width, info.image_height)) / (2 * std::max(1, longestSide)),
                mostReduction));
        if (jpeg_read_icc_profile(&info, &profile, &profileSize))
            jpeg_start_decompress(&info);
    });
    if (!hasBegun || !profile)
        return {};

    // Programs that write an Adobe marker store inverted values: 0 means full ink.
    InkCanvas canvas({profile, profileSize}, info.saw_Adobe_marker ? TYPE_CMYK_8_REV : TYPE_CMYK_8,
        QSize(int(info.output_width), int(info.output_height)), longestSide);
    std::vector<quint8> line(size_t(info.output_width) * inks);
    const auto readLines = [&] {
        for (JSAMPROW row = line.data(); info.output_scanline < info.output_height; canvas.addLine(row))
            jpeg_read_scanlines(&info, &row, 1);
    };
    return !canvas.image.isNull() && reader.tryTo(readLines) ? canvas.image : QImage();
}

QImage decodeCmykTiff(QIODevice &file, int longestSide)
{
    const std::unique_ptr<TIFF, decltype(&TIFFClose)> owner(openTiff(file), TIFFClose);
    TIFF *tiff = owner.get();
    quint32 profileSize = 0;
    const char *profile = nullptr;
    if (!tiff || tagOf<quint16>(tiff, TIFFTAG_PHOTOMETRIC) != PHOTOMETRIC_SEPARATED
        || !TIFFGetField(tiff, TIFFTAG_ICCPROFILE, &profileSize, &profile))
        return {};
    const auto width = tagOf<quint32>(tiff, TIFFTAG_IMAGEWIDTH),
               height = tagOf<quint32>(tiff, TIFFTAG_IMAGELENGTH);
    const size_t values = size_t(width) * inks;
    const quint16 bits = tagOf<quint16>(tiff, TIFFTAG_BITSPERSAMPLE);
    const bool hasValueForEachInk = tagOf<quint16>(tiff, TIFFTAG_SAMPLESPERPIXEL) == inks
        && TIFFScanlineSize64(tiff) == values * bits / 8 && (bits == 8 || bits == 16);
    if (!hasValueForEachInk || TIFFIsTiled(tiff) || std::max(width, height) > longestLine)
        return {};

    InkCanvas canvas({profile, profileSize}, TYPE_CMYK_8, QSize(int(width), int(height)), longestSide);
    std::vector<quint8> line(values * bits / 8);
    for (quint32 y = 0; y < height && !canvas.image.isNull(); ++y) {
        if (TIFFReadScanline(tiff, line.data(), y) < 0)
            return {};
        for (size_t i = 0; bits == 16 && i < values; ++i)
            line[i] = quint8(qFromUnaligned<quint16>(&line[2 * i]) >> 8);
        canvas.addLine(line.data());
    }
    return canvas.image;
}
