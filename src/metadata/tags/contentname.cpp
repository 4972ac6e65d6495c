/*
 * Matches a file's first bytes against a table of signatures, provided that its suffix is in the
 * table too, and appends the matching row's first suffix if the present one isn't in that row.
 */
#include "metadata/tags/contentname.h"

#include <QFile>
#include <QFileInfo>
#include <QStringList>
#include <algorithm>

namespace {
struct Format {
    int offset;
    // A view of a plain literal ends before its first zero byte, so the TIFF signatures need their
    // length of 4.
    QByteArrayView bytes;
    const char *suffixes; // the most common one comes first
};

// Without raw formats: many of them look like TIFF files, and only the suffix tells them apart.
constexpr Format formats[] = {
    {0, "\xFF\xD8\xFF", "jpg jpeg jps mpo insp cot"},
    {0, "\x89PNG", "png"},
    {8, "WEBP", "webp"},
    {4, "ftyphei", "heic heif hif"},
    {4, "ftyphev", "heic heif hif"},
    {4, "ftypmif1", "heic heif hif avif"},
    {4, "ftypmsf1", "heic heif hif avif"},
    {4, "ftypavi", "avif heif"},
    {0, QByteArrayView("II*\0", 4), "tif tiff"},
    {0, QByteArrayView("MM\0*", 4), "tif tiff"},
    {0, "8BPS", "psd psb"},
    {0, "GIF8", "gif"},
    {0, "BM", "bmp"},
    {4, "jP  ", "jp2 jpx jpf"},
    {4, "JXL ", "jxl"},
    {0, "\xFF\x0A", "jxl"},
};

QStringList suffixesOf(const Format &format)
{
    return QString::fromLatin1(format.suffixes).split(' ');
}

bool isAmongFormats(const QString &suffix)
{
    return std::ranges::any_of(
        formats, [&](const Format &format) { return suffixesOf(format).contains(suffix); });
}
}

QString nameByContent(const QString &path)
{
    // Must cover the signature that reaches furthest: "ftypmif1" takes bytes 4 to 11, so 12 would
    // do.
    constexpr qint64 longestBeginning = 16;
    const QString suffix = QFileInfo(path).suffix().toLower();
    QFile file(path);
    if (!isAmongFormats(suffix) || !file.open(QFile::ReadOnly))
        return path;
    const QByteArray beginning = file.read(longestBeginning);
    const auto format = std::ranges::find_if(
        formats, [&](const Format &row) { return beginning.mid(row.offset).startsWith(row.bytes); });
    // A "scan.tif" that starts with "8BPS" becomes "scan.tif.psd", while a "scan.psb" keeps its
    // name.
    if (format == std::end(formats) || suffixesOf(*format).contains(suffix))
        return path;
    return path + '.' + suffixesOf(*format).first();
}
