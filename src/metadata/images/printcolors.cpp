/*
 * Decodes CMYK pictures line by line and passes the inks to an InkCanvas, which applies the color
 * profile and builds the picture. Both decoders give up with a null picture if there is no profile
 * or a line cannot be read, so callers never get half a picture. They differ in how they prepare a
 * line: libjpeg delivers the four inks directly, while TIFF lines are first reduced to 8 bits and
 * the channels that the canvas takes.
 */
#include "metadata/images/printcolors.h"

#include "metadata/images/inkcanvas.h"
#include "metadata/images/jpegreader.h"
#include "metadata/images/tifflines.h"

#include <QIODevice>
#include <QScopeGuard>

QImage decodeCmykJpeg(QIODevice &file, int longestSide)
{
    constexpr int profileMarker = JPEG_APP0 + 2, mostReduction = 8;
    file.seek(0);
    const QByteArray bytes = file.readAll();
    JpegReader reader;
    jpeg_decompress_struct &info = reader.info;
    JOCTET *profile = nullptr;
    unsigned profileSize = 0;
    // libjpeg allocates the profile with malloc and leaves it to the caller, so it is freed on
    // every way out.
    const auto freeProfile = qScopeGuard([&] { std::free(profile); });
    const bool hasBegun = reader.tryTo([&] {
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, reinterpret_cast<const uchar *>(bytes.constData()), ulong(bytes.size()));
        // Must come before the header is read, or libjpeg would discard the markers that hold the
        // profile.
        jpeg_save_markers(&info, profileMarker, 0xFFFF);
        jpeg_read_header(&info, true);
        info.out_color_space = JCS_CMYK;
        // Lets libjpeg shrink while decoding, but to no less than about twice the wanted size:
        // 8000 pixels for 1000 give 8000 / 2000 = 4, so 2000 pixels are decoded.
        info.scale_denom = unsigned(
            qBound(1, int(std::max(info.image_width, info.image_height)) / (2 * std::max(1, longestSide)),
                mostReduction));
        if (jpeg_read_icc_profile(&info, &profile, &profileSize))
            jpeg_start_decompress(&info);
    });
    if (!hasBegun || !profile)
        return {};

    // Programs that write an Adobe marker store inverted values: 0 means full ink.
    InkCanvas canvas({profile, profileSize},
        info.saw_Adobe_marker ? InkCanvas::ZeroIsFull : InkCanvas::ZeroIsNone,
        QSize(int(info.output_width), int(info.output_height)), longestSide);
    std::vector<quint8> line(size_t(info.output_width) * InkCanvas::inks);
    const auto readLines = [&] {
        // Reading advances output_scanline, which ends the loop; the line goes to the canvas after
        // each read.
        for (JSAMPROW row = line.data(); info.output_scanline < info.output_height; canvas.addLine(row))
            jpeg_read_scanlines(&info, &row, 1);
    };
    return !canvas.image.isNull() && reader.tryTo(readLines) ? canvas.image : QImage();
}

QImage decodeCmykTiff(QIODevice &file, int longestSide)
{
    TiffLines lines(file);
    if (!lines || lines.photometric() != PHOTOMETRIC_SEPARATED || lines.channels() < InkCanvas::inks)
        return {};
    const QByteArray profile = lines.colorProfile();
    const size_t value = lines.bits() / 8, pixel = value * lines.channels();
    const bool hasOpacity = lines.opacity() != TiffLines::None;
    // Further channels, such as spot colors, are skipped.
    const size_t kept = InkCanvas::inks + hasOpacity;
    if (profile.isEmpty() || value > 2)
        return {};
    const QSize size = lines.size();
    InkCanvas canvas(profile, InkCanvas::ZeroIsNone, size, longestSide, hasOpacity);
    std::vector<quint8> line(size_t(size.width()) * kept);
    for (int y = 0; y < size.height() && !canvas.image.isNull(); ++y) {
        const quint8 *from = lines.next();
        if (!from)
            return {};
        for (size_t i = 0; i < line.size(); ++i) {
            // With 6 channels of 16 bits and opacity, 5 of 6 are kept and a pixel has 12 bytes: i
            // = 7 is channel 2 of pixel 1, at byte 12 + 4 = 16.
            const quint8 *number = from + i / kept * pixel + i % kept * value;
            // Of 16-bit values, the upper byte is kept: 51200 becomes 200.
            line[i] = value == 2 ? quint8(qFromUnaligned<quint16>(number) >> 8) : *number;
        }
        canvas.addLine(line.data());
    }
    return canvas.image;
}
