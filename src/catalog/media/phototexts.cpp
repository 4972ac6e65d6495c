/*
 * Describes photos and other pictures by means of a table with one row for each type. Callers get
 * the table from photoMediaFormats, find a row by its type code and call its functions: one for
 * the whole line, one for the format alone. The functions read the same few values, but their
 * meaning depends on the type: the first sort value is a bit depth for JPEG and a table index for
 * TIFF, and the resolution is in the low or the high half.
 */
#include "catalog/media/media.texts.h"
#include "catalog/media/mediaformats.h"
#include "core/base/format.h"

namespace {

quint32 lowHalf(quint32 value)
{
    return value & 0xFFFF;
}

quint32 highHalf(quint32 value)
{
    return value >> 16;
}

QString pixelText(const char *name, const tmMediaInfo &info)
{
    return Text::PictureSummary(QString::fromLatin1(name), miGetWidth(info), miGetHeight(info));
}

QString sizeAndResolution(const tmMediaInfo &info, quint32 resolution)
{
    // The size is written even if it is 0 x 0; callers that don't want that have to check first.
    const QString size = formatText("%u x %u", {miGetWidth(info), miGetHeight(info)});
    return resolution == 0 ? size : formatText("%@ %u dpi", {size, resolution});
}

// JPEG and JPEG XL store the bit depth first, and 1 in the last value for CMYK.
bool isCmyk(const tmMediaInfo &info)
{
    // Only the lowest bit counts; the others are ignored.
    return info.tmmiValue2 & 1;
}

QString jpegText(const tmMediaInfo &info, const QString &)
{
    const QString text = info.tmmiSortValue1 == 0
        ? pixelText("JPEG", info)
        : Text::JpegSummary(miGetWidth(info), miGetHeight(info), info.tmmiSortValue1);
    return isCmyk(info) ? formatText("%@, CMYK", {text}) : text;
}

QString withDepth(const QString &name, const tmMediaInfo &info)
{
    // A depth of 0 means unknown and is left out. For "JPEG" in CMYK, that gives "JPEG, CMYK";
    // with a depth of 8, it's "JPEG, 8 Bit CMYK".
    if (info.tmmiSortValue1 == 0)
        return isCmyk(info) ? name + ", CMYK" : name;
    return formatText(isCmyk(info) ? "%@, %i Bit CMYK" : "%@, %i Bit", {name, info.tmmiSortValue1});
}

QString jpegFormat(const tmMediaInfo &info)
{
    return withDepth("JPEG", info);
}

QString jpegXlFormat(const tmMediaInfo &info)
{
    return withDepth("JPEG XL", info);
}

QString pictText(const tmMediaInfo &info, const QString &)
{
    // If one side is missing, the size says nothing, so the resolution is dropped with it.
    if (miGetWidth(info) == 0 || miGetHeight(info) == 0)
        return QStringLiteral("PICT");
    return sizeAndResolution(info, lowHalf(info.tmmiValue1)) + " PICT";
}

QString pictFormat(const tmMediaInfo &info)
{
    const quint32 resolution = lowHalf(info.tmmiValue1);
    return resolution == 0 ? QStringLiteral("PICT") : formatText("PICT, %u dpi RGB", {resolution});
}

// The pixel formats of TIFF. The media information contains the index of the row.
struct TiffVariant {
    const char *colors;
    const char *depth;
};
// Stored values point to these rows, so the order must not change and new rows belong at the end.
// Row 0 has to stay empty, as it stands for an unknown format.
constexpr TiffVariant tiffVariants[] = {
    {"", ""},
    {"B/W RGB", "1 bit"},
    {"4 Bit Grey RGB", "4 bit"},
    {"8 Bit Grey RGB", "8 bit"},
    {"Palette RGB", ""},
    {"32 Bit RGB", "32 bit"},
    {"32 Bit CMYK", "32 bit CMYK"},
    {"48 Bit RGB", "48 bit RGB"},
    {"24 Bit RGB", "24 bit RGB"},
    {"8 bit YCbCr", "8 bit YCbCr"},
};

const TiffVariant &tiffVariant(const tmMediaInfo &info)
{
    // An index beyond the table, such as 12 with these 10 rows, is treated as unknown instead of
    // reading past the end.
    return tiffVariants[info.tmmiSortValue1 < std::size(tiffVariants) ? info.tmmiSortValue1 : 0];
}

QString tiffText(const tmMediaInfo &info, const QString &)
{
    const QString depth = QString::fromLatin1(tiffVariant(info).depth);
    // TIFF has its resolution in the high half: 0x012C0000 is 300 dpi. PICT and BMP use the low
    // half.
    const QString size = sizeAndResolution(info, highHalf(info.tmmiValue1));
    // The palette row has no depth either, so its text is like "800 x 600 300 dpi, TIFF".
    return depth.isEmpty() ? size + ", TIFF" : formatText("%@, %@ , TIFF", {size, depth});
}

QString tiffFormat(const tmMediaInfo &info)
{
    const QString colors = QString::fromLatin1(tiffVariant(info).colors);
    const quint32 resolution = highHalf(info.tmmiValue1);
    // Without a known pixel format there is no text, even if the resolution is known. Row 7 at 300
    // dpi gives "TIFF, 300 dpi, 48 Bit RGB".
    if (colors.isEmpty())
        return {};
    return resolution == 0 ? "TIFF, " + colors : formatText("TIFF, %u dpi, %@", {resolution, colors});
}

QString bmpText(const tmMediaInfo &info, const QString &)
{
    QString text = formatText("%u x %u", {miGetWidth(info), miGetHeight(info)});
    // Resolution and depth are independent, and each is left out if it's 0: "640 x 480, 24 bit
    // BMP" has no resolution.
    if (const quint32 resolution = lowHalf(info.tmmiValue1); resolution != 0)
        text += formatText("  %u dpi", {resolution});
    if (info.tmmiSortValue1 != 0)
        text += formatText(", %u bit", {info.tmmiSortValue1});
    return text + QLatin1String(" BMP");
}

QString fitsText(const tmMediaInfo &info, const QString &)
{
    if (miGetWidth(info) == 0 || miGetHeight(info) == 0)
        return QStringLiteral("FITS");
    return formatText("%u x %u FITS", {miGetWidth(info), miGetHeight(info)});
}

QString epsText(const tmMediaInfo &info, const QString &)
{
    // For EPS, width and height are in points, not pixels. 72 points are 25.4 mm, so 595 x 842
    // points are about 210 x 297 mm.
    return Text::EpsSummary(
        millimetresFromPoints(miGetWidth(info)), millimetresFromPoints(miGetHeight(info)));
}

// Rows are found by type, so their order doesn't matter, but a type must not appear twice, as only
// the first row would be used. A null function means that there is no such text; functions left
// out at the end of a row are null too.
constexpr MediaFormat photoFormats[] = {
    {MediaType::Jpeg, jpegText, nullptr, jpegFormat},
    {MediaType::JpegXl, jpegText, nullptr, jpegXlFormat},
    {MediaType::Pict, pictText, nullptr, pictFormat},
    {MediaType::Tiff, tiffText, nullptr, tiffFormat},
    {MediaType::Bmp, bmpText},
    {MediaType::Eps, epsText},
    {MediaType::Photoshop, [](const auto &info, const QString &) { return pixelText("PSD", info); }, nullptr,
        [](const auto &) { return QStringLiteral("PSD (Photoshop)"); }},
    {MediaType::CameraRaw, [](const auto &info, const QString &) { return pixelText("RAW", info); }},
    {MediaType::Png, [](const auto &info, const QString &) { return pixelText("PNG", info); }},
    {MediaType::Gif, [](const auto &info, const QString &) { return pixelText("GIF", info); }},
    {MediaType::Tga, [](const auto &info, const QString &) { return pixelText("TGA", info); }},
    {MediaType::AffinityPhoto, nullptr, nullptr,
        [](const auto &) { return QStringLiteral("Affinity Photo"); }},
    {MediaType::AffinityDesigner, nullptr, nullptr,
        [](const auto &) { return QStringLiteral("Affinity Designer"); }},
    {MediaType::AffinityPublisher, nullptr, nullptr,
        [](const auto &) { return QStringLiteral("Affinity Publisher"); }},
    {MediaType::Fits, fitsText, nullptr, [](const auto &) { return QStringLiteral("FITS"); }},
};
}

std::span<const MediaFormat> photoMediaFormats()
{
    // The table is static, so the span stays valid after the return.
    return photoFormats;
}
