/*
 * Collects the records of a movie from its container, from exiftool and from sidecar files.
 * readContainer takes the tracks first, then the container's keys, and asks exiftool only for a
 * missing date or for MXF files. getContainerMetadata then sets the EXIF values found so far
 * aside, lets the sidecars write into an empty record, and adds the container's values at the end.
 */
#include "metadata/movies/moviereading.h"

#include "catalog/records/catalogprefs.h"
#include "catalog/records/exifvalues.h"
#include "core/text/strings.h"
#include "metadata/movies/makerdata.h"
#include "metadata/movies/moviesidecars.h"
#include "metadata/movies/movietracks.h"
#include "metadata/tags/exiftool.h"

#include <cmath>

namespace {
struct ContainerKey {
    const char *key;
    void (*take)(MovieRecords &, const QString &);
};

// Later rows replace values from earlier ones.
constexpr ContainerKey containerKeys[] = {
    {"title", [](auto &records, auto &text) { records.iptc.texts[IptcText::ObjectName] = text; }},
    {"comment", [](auto &records, auto &text) { records.iptc.texts[IptcText::Headline] = text; }},
    {"synopsis", [](auto &records, auto &text) { records.iptc.texts[IptcText::Caption] = text; }},
    {"iTunMOVI", [](auto &records, auto &text) { records.tags.comment = avProcessITunesPLIST(text); }},
    {"genre", [](auto &records, auto &text) { records.tags.genre = text; }},
    {"album_artist", [](auto &records, auto &text) { records.tags.artist = text; }},
    {"artist", [](auto &records, auto &text) { records.tags.artist = text; }},
    {"composer", [](auto &records, auto &text) { records.tags.composer = text; }},
    {"creation_time", [](auto &records, auto &text) { setCaptureDate(records.exif, inLocalTime(text)); }},
    {"date", [](auto &records, auto &text) { records.tags.year = text.left(4).toUShort(); }},
    {"encoder", [](auto &records, auto &text) { records.exif.exifStrings[ExifText::Software] = text; }},
};

// Returns the values of the requested tags, in the same order, without missing ones.
QStringList askExifTool(const QString &path, const QStringList &options)
{
    // Without exiftool, the list is empty, so callers need no check of their own.
    return ExifTool::isInstalled()
        ? PMRStringFromUTF8(ExifTool::singleton().ask(options, path).output).split('\n')
        : QStringList();
}

// Camcorders write the date in places where FFmpeg doesn't look.
void readDateOutsideKeys(const Movie &movie, exifDataRecord &exif)
{
    // In a Matroska file, exiftool would find only this value, and it is slower than everything else here.
    if (movie.container().isFormat("matroska"))
        return setCaptureDate(exif, inLocalTime(movie.container().value("date_recorded")));
    // Without -fast, exiftool would read all frames of an AVI file, and spend hours on files full of zeros.
    for (const QString &text :
        askExifTool(movie.path(), {"-fast", "-s3", "-DateTimeOriginal", "-CreateDate", "-CreationDate"})) {
        // The values come in the order of the options, and the first one that gives a capture date
        // ends the search.
        setCaptureDate(exif, inLocalTime(text));
        if (exifHasCaptureDate(exif))
            return;
    }
}

void readContainer(const Movie &movie, MovieRecords &records)
{
    const MediaContainer &container = movie.container();
    readMovieTracks(movie, containerCodes, records);
    double &rate = records.facts.frameRate;
    // Keeps two decimals, so 30000 / 1001 = 29.97003 becomes 29.97. The whole rate is then derived
    // from this value and is 30.
    rate = std::round(rate * 100) / 100;
    records.wholeFrameRate = int(std::nearbyint(rate));
    records.setBitRate(double(bitRateOfFile(movie)) / 1000);
    records.cover = container.cover();
    for (const ContainerKey &row : containerKeys) {
        // A missing key doesn't erase what an earlier row or the tracks have supplied.
        if (const QString text = container.value(row.key); !text.isEmpty())
            row.take(records, text);
    }
    // A year from the date key is enough to save the slow call of exiftool.
    if (!exifHasCaptureDate(records.exif) && records.tags.year == 0)
        readDateOutsideKeys(movie, records.exif);
    // Joining the lines again restores the XML text that askExifTool has split.
    if (container.isFormat("mxf"))
        processSonyXML(
            askExifTool(movie.path(), {"-b", "-u", "-MXF:XMLDocumentText", "-MXF:MXF_0x8104"}).join('\n'),
            records);
}
}

void getContainerMetadata(const Movie *movie, const QString &path, MovieRecords &records)
{
    // Without an open movie, the sidecars are still read.
    if (movie)
        readContainer(*movie, records);
    // Sidecars have priority.
    const exifDataRecord own = std::exchange(records.exif, {});
    miReadKYNOMetadata(path, records.iptc, records.exif);
    const bool looksInside =
        movie && movie->container().isFormat("avi") && Prefs::internalMovieXMP.get() == 1;
    catalogAddXMPDataFromPath(
        path, records.xmpTargets(), looksInside ? EmbeddedXmp::Read : EmbeddedXmp::Ignore);
    completeExif(records.exif, readClipSidecar(path));
    // Comes last, so that the container's values have the lowest priority, after XMP data and the
    // clip's sidecar.
    completeExif(records.exif, own);
}
