/*
 * Reads TIFF pictures with libtiff from a QIODevice, whatever their layout. The constructor of
 * TiffLines reads the measures and decides whether the picture is usable. After that, each call of
 * next returns one line, and readBand loads the next strip or row of tiles when the last one is
 * used up. decodeDeepPlanes builds a picture from these lines, while isCutOffTiff looks at the
 * compressed bytes directly. The device has to outlive the libtiff handle, and its position
 * changes.
 */
#include "metadata/images/tifflines.h"

#include "metadata/images/imagedecoder.h"

#include <QColorSpace>
#include <QIODevice>
#include <algorithm>
#include <cstdio>
#include <cstring>

static TIFF *openTiff(QIODevice &file)
{
    // Static, so that the other lambdas can use it without capturing it. With a capture, they
    // couldn't be converted to libtiff's function pointers.
    static constexpr auto device = [](thandle_t handle) { return static_cast<QIODevice *>(handle); };
    const auto read = [](thandle_t handle, void *bytes, tmsize_t size) -> tmsize_t {
        return device(handle)->read(static_cast<char *>(bytes), size);
    };
    const auto seek = [](thandle_t handle, toff_t offset, int whence) -> toff_t {
        QIODevice *file = device(handle);
        // The offset is unsigned, so a step backwards arrives as a huge number. The sum wraps
        // around to the right place: position 100 and offset -20 give 80.
        const toff_t place = offset
            + toff_t(whence == SEEK_CUR  ? file->pos()
                    : whence == SEEK_END ? file->size()
                                         : 0);
        // Places behind the end are refused, so a damaged offset fails here and not in a later
        // read.
        return place <= toff_t(file->size()) && file->seek(qint64(place)) ? place : toff_t(-1);
    };
    const auto size = [](thandle_t handle) { return toff_t(device(handle)->size()); };
    const auto write = [](thandle_t, void *, tmsize_t) -> tmsize_t { return -1; };
    file.seek(0);
    // The m turns off memory mapping, which is why the last two functions can be null. The
    // function for closing does nothing, because the device belongs to the caller.
    return TIFFClientOpen(
        "", "rm", &file, read, write, seek, [](thandle_t) { return 0; }, size, nullptr, nullptr);
}

bool isCutOffTiff(QIODevice &file)
{
    constexpr int tail = 64; // compressed data never ends with this many zeros
    const std::unique_ptr<TIFF, decltype(&TIFFClose)> opened(openTiff(file), TIFFClose);
    TIFF *tiff = opened.get();
    quint16 compression = COMPRESSION_NONE;
    if (!tiff || !TIFFGetField(tiff, TIFFTAG_COMPRESSION, &compression) || compression == COMPRESSION_NONE)
        return false;
    const quint32 parts = TIFFIsTiled(tiff) ? TIFFNumberOfTiles(tiff) : TIFFNumberOfStrips(tiff);
    for (quint32 part = 0; part < parts; ++part) {
        const auto size = qint64(TIFFGetStrileByteCount(tiff, part));
        const qint64 end = qint64(TIFFGetStrileOffset(tiff, part)) + size;
        // A strip of 500 bytes at offset 1000 ends at 1500, so the bytes from 1436 to 1499 are
        // compared. Parts with fewer than 64 bytes are skipped.
        if (size >= tail && file.seek(end - tail) && file.read(tail) == QByteArray(tail, '\0'))
            return true;
    }
    return false;
}

TiffLines::TiffLines(QIODevice &file)
    : m_tiff(openTiff(file), TIFFClose)
{
    constexpr quint32 longestSide = 100'000;
    constexpr quint64 mostBytes = quint64(1) << 31;
    TIFF *tiff = m_tiff.get();
    if (!tiff)
        return;
    m_width = numberOf<quint32>(TIFFTAG_IMAGEWIDTH);
    m_height = numberOf<quint32>(TIFFTAG_IMAGELENGTH);
    m_channels = numberOf<quint16>(TIFFTAG_SAMPLESPERPIXEL);
    m_bits = numberOf<quint16>(TIFFTAG_BITSPERSAMPLE);
    if (numberOf<quint16>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE)
        m_planes = m_channels;
    const bool isTiled = TIFFIsTiled(tiff);
    m_partWidth = isTiled ? numberOf<quint32>(TIFFTAG_TILEWIDTH) : m_width;
    // If the file doesn't tell the number of lines, libtiff returns the largest possible one,
    // which means a single strip.
    m_partHeight = isTiled ? numberOf<quint32>(TIFFTAG_TILELENGTH)
                           : std::min(numberOf<quint32>(TIFFTAG_ROWSPERSTRIP), m_height);
    const quint64 pixel = quint64(m_channels) * m_bits / 8,
                  part = quint64(m_partWidth) * m_partHeight * pixel;
    const quint64 band = quint64(m_width) * m_partHeight * pixel;
    // The test for zero comes before the division by m_planes, which is 0 if there are no
    // channels. It also keeps m_partHeight above 0 for next. The last condition makes sure that
    // libtiff's parts are as large as readBand expects: a tile of 256 x 256 with three separate
    // 16-bit colors has 393216 / 3 = 131072 bytes.
    m_isUsable = m_bits % 8 == 0 && band && part && std::max(m_width, m_height) <= longestSide
        && qint64(m_width) * m_height <= mostPixels && band + part <= mostBytes
        && quint64(isTiled ? TIFFTileSize64(tiff) : TIFFStripSize64(tiff)) == part / m_planes;
}

QByteArray TiffLines::colorProfile() const
{
    quint32 size = 0;
    const char *profile = nullptr;
    // The profile belongs to libtiff, so it is copied.
    return TIFFGetField(m_tiff.get(), TIFFTAG_ICCPROFILE, &size, &profile) ? QByteArray(profile, size)
                                                                           : QByteArray();
}

TiffLines::Opacity TiffLines::opacity() const
{
    quint16 count = 0;
    const quint16 *kinds = nullptr;
    const bool isThere = TIFFGetField(m_tiff.get(), TIFFTAG_EXTRASAMPLES, &count, &kinds) && count > 0;
    return !isThere                          ? None
        : kinds[0] == EXTRASAMPLE_ASSOCALPHA ? InColors
        : kinds[0] == EXTRASAMPLE_UNASSALPHA ? Separate
                                             : None;
}

bool TiffLines::readBand()
{
    TIFF *tiff = m_tiff.get();
    // With three separate 16-bit colors, a pixel has 6 bytes and a piece 2. If the colors are
    // stored together, both are 6.
    const size_t pixel = size_t(m_channels) * m_bits / 8, piece = pixel / m_planes;
    m_part.resize(size_t(m_partWidth) * m_partHeight * piece);
    m_band.resize(size_t(m_width) * m_partHeight * pixel);
    const auto size = tmsize_t(m_part.size());
    for (quint32 x = 0; x < m_width; x += m_partWidth) {
        // The last tile may extend beyond the right edge. With a width of 1000 and tiles of 256,
        // only 232 of its columns are used.
        const size_t columns = std::min(m_partWidth, m_width - x);
        for (quint16 plane = 0; plane < m_planes; ++plane) {
            const tmsize_t read = TIFFIsTiled(tiff)
                ? TIFFReadEncodedTile(tiff, TIFFComputeTile(tiff, x, m_line, 0, plane), m_part.data(), size)
                : TIFFReadEncodedStrip(tiff, TIFFComputeStrip(tiff, m_line, plane), m_part.data(), size);
            // A short last strip is no error. The lines after it keep old values, but next stops
            // at the picture's height and never returns them.
            if (read < 0)
                return false;
            for (size_t row = 0; row < m_partHeight; ++row) {
                const quint8 *from = &m_part[row * m_partWidth * piece];
                // Each plane fills its own place within the pixels, so plane 1 of 16-bit colors
                // goes to bytes 2 and 3 of each pixel.
                quint8 *to = &m_band[(row * m_width + x) * pixel + plane * piece];
                for (size_t column = 0; column < columns; ++column, from += piece, to += pixel)
                    std::memcpy(to, from, piece);
            }
        }
    }
    return true;
}

// May only be called if the picture is usable. The returned line is valid until the next call,
// which may overwrite the band.
const quint8 *TiffLines::next()
{
    const quint32 row = m_line % m_partHeight;
    if (m_line >= m_height || (row == 0 && !readBand()))
        return nullptr;
    ++m_line;
    return &m_band[size_t(row) * m_width * m_channels * m_bits / 8];
}

QImage decodeDeepPlanes(QIODevice &file)
{
    struct Format {
        quint16 bits, kind;
        QImage::Format withOpacity[3]; // by TiffLines::Opacity
    };
    constexpr Format formats[] = {
        {16, SAMPLEFORMAT_UINT,
            {QImage::Format_RGBX64, QImage::Format_RGBA64, QImage::Format_RGBA64_Premultiplied}},
        {16, SAMPLEFORMAT_IEEEFP,
            {QImage::Format_RGBX16FPx4, QImage::Format_RGBA16FPx4, QImage::Format_RGBA16FPx4_Premultiplied}},
        {32, SAMPLEFORMAT_IEEEFP,
            {QImage::Format_RGBX32FPx4, QImage::Format_RGBA32FPx4, QImage::Format_RGBA32FPx4_Premultiplied}},
    };
    constexpr size_t colors = 3, channels = 4;
    TiffLines lines(file);
    if (!lines || !lines.storesColorsApart() || lines.photometric() != PHOTOMETRIC_RGB
        || lines.channels() < colors)
        return {};
    const auto *format = std::ranges::find_if(formats,
        [&](const Format &one) { return one.bits == lines.bits() && one.kind == lines.sampleFormat(); });
    if (format == std::end(formats))
        return {};
    const TiffLines::Opacity opacity = lines.opacity();
    QImage picture(lines.size(), format->withOpacity[opacity]);
    picture.fill(Qt::white); // also makes it opaque
    // Without opacity, 6 of the 8 bytes of a 16-bit pixel are copied, and the fourth channel keeps
    // the value from filling. Further channels in the file are skipped, because the source
    // advances by all of them.
    const size_t value = lines.bits() / 8, kept = value * (colors + (opacity != TiffLines::None));
    for (int y = 0; y < picture.height(); ++y) {
        const quint8 *from = lines.next();
        // One damaged band discards the whole picture.
        if (!from)
            return {};
        uchar *to = picture.scanLine(y);
        for (int x = 0; x < picture.width(); ++x, from += value * lines.channels(), to += value * channels)
            std::memcpy(to, from, kept);
    }
    if (const QByteArray profile = lines.colorProfile(); !profile.isEmpty())
        picture.setColorSpace(QColorSpace::fromIccProfile(profile));
    return picture;
}
