/*
 * Describes PDF, InDesign and comic archive files in one line of text. For PDFs and comics,
 * tmmiSortValue1 is the number of pages and tmmiSortValue2 has both sides of the page size, which
 * are points for a PDF and pixels for a comic. The table connects the media types with these
 * functions and is handed out by documentMediaFormats().
 */
#include "catalog/media/media.texts.h"
#include "catalog/media/mediaformats.h"

#include <cmath>

namespace {

struct PageSize {
    quint32 width;
    quint32 height;
};

// The width is in the high 16 bits and the height in the low ones: 0x0253034A is 595 by 842.
PageSize pageSize(const tmMediaInfo &info)
{
    return {info.tmmiSortValue2 >> 16, info.tmmiSortValue2 & 0xFFFF};
}

QString pdfText(const tmMediaInfo &info, const QString &)
{
    // Without a page count there is no text at all, not even a size.
    if (info.tmmiSortValue1 == 0)
        return {};
    const PageSize points = pageSize(info);
    return (info.tmmiSortValue1 == 1 ? Text::OnePagePdfSummary : Text::PdfSummary)(
        info.tmmiSortValue1, millimetresFromPoints(points.width), millimetresFromPoints(points.height));
}

QString inDesignText(const tmMediaInfo &, const QString &)
{
    return QStringLiteral("Adobe InDesign");
}

QString comicArchivesMediaInfoString(const char *name, const tmMediaInfo &info)
{
    if (info.tmmiSortValue1 == 0)
        return {};
    const PageSize pixels = pageSize(info);
    return QLatin1String(name)
        + (info.tmmiSortValue1 == 1 ? Text::OnePageSummary : Text::PagesSummary)(
            info.tmmiSortValue1, pixels.width, pixels.height);
}

// The functions in the table get only the record and the duration, so a small lambda for each
// comic format adds its name.
constexpr MediaFormat documentFormats[] = {
    {MediaType::Pdf, pdfText},
    {MediaType::InDesign, inDesignText},
    {MediaType::ComicCbr,
        [](const auto &info, const QString &) { return comicArchivesMediaInfoString("CBR ", info); }},
    {MediaType::ComicCbz,
        [](const auto &info, const QString &) { return comicArchivesMediaInfoString("CBZ ", info); }},
    {MediaType::ComicCba,
        [](const auto &info, const QString &) { return comicArchivesMediaInfoString("CBA ", info); }},
    {MediaType::ComicCb7,
        [](const auto &info, const QString &) { return comicArchivesMediaInfoString("CB7 ", info); }},
};
}

quint32 millimetresFromPoints(quint32 points)
{
    // Rounds to the nearest millimetre, so that the 595 points of an A4 page become 210 and not
    // 209.
    return quint32(std::lround(points / pointsPerMillimetre));
}

std::span<const MediaFormat> documentMediaFormats()
{
    return documentFormats;
}
