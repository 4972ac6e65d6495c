/*
 * Copies metadata items of QuickTime and Blackmagic RAW videos into the records, driven by tables.
 * An ItemKeys row connects keys with a function that stores the text, and a NoteKey row connects a
 * key with the label of a line in the user comment; readTextItem() looks up an item in both kinds.
 * Items are handled in list order, so a later text replaces an earlier one in the same field
 * unless the storing function turns it down, while notes add up and the first cover stays. XMP has
 * a separate pass so that a caller can read other sources before it.
 */
#include "metadata/movies/quicktimekeys.h"

#include "catalog/records/exifvalues.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/text/strings.h"
#include "metadata/movies/makerdata.h"

#include <cmath>
#include <span>

namespace {
using TakeText = void (*)(MovieRecords &, const QString &);

// The target is a template argument because TakeText is a plain function pointer: each instance is
// a function of its own that fits into a table row without carrying data.
template <int index>
void toIptc(MovieRecords &records, const QString &text)
{
    records.iptc.texts[index] = text;
}

template <int index>
void toExif(MovieRecords &records, const QString &text)
{
    records.exif.exifStrings[index] = text;
}

// Like toIptc(), but the target is a pointer to a member, since the tags are separate fields and
// not an array.
template <QString mp3CompressedTags::*field>
void toTags(MovieRecords &records, const QString &text)
{
    records.tags.*field = text;
}

void toLens(MovieRecords &records, const QString &text)
{
    records.exif.exifLensNameTemp = text;
}

void toKeywords(MovieRecords &records, const QString &text)
{
    QStringList keywords;
    for (const QString &keyword : text.split(','))
        keywords << keyword.trimmed();
    // "sea, ,boat" would otherwise have an empty keyword in the middle. The result is "sea" and
    // "boat", separated by a carriage return as in the Kyno reader.
    keywords.removeAll(QString());
    toIptc<IptcText::Keywords>(records, keywords.join('\r'));
}

void toRating(MovieRecords &records, const QString &text)
{
    // A rating of 0 doesn't erase one from an earlier item, and values above 5 count as 5.
    if (const int stars = PMRStringGetIntValue(text); stars > 0)
        records.iptc.rating = std::min(stars, 5);
}

void toIsoSpeed(MovieRecords &records, const QString &text)
{
    // 0 means that no speed was found, so an earlier value stays.
    if (const quint16 speed = isoSpeedOf(text))
        records.exif.exifISOSpeedRating = speed;
}

void toDate(MovieRecords &records, const QString &text)
{
    setCaptureDate(records.exif, text);
    records.tags.year = quint16(exifParseLongDateAndTime(text));
}

void toPlace(MovieRecords &records, const QString &text)
{
    const Iso6709Place place = avConvParseISO6709(text);
    if (place.latitude == 0 && place.longitude == 0)
        return; // cameras write this without a GPS signal, and another item may have the location
    exifSetPosition(records.exif, place.latitude, place.longitude);
    // The altitude is optional. A place without one leaves the altitude of an earlier item as it
    // is.
    if (place.altitude) {
        // The fraction is unsigned, so the sign goes into a flag of its own: -12.7 is stored as
        // 12/1 and below the sea. The limit keeps the conversion to 16 bits in range.
        records.exif.exifGPSAltitude = makeRational(quint16(std::min(std::abs(*place.altitude), 65535.0)), 1);
        records.exif.exifGPSBelowTheSea = *place.altitude < 0;
    }
}

void toMissingMake(MovieRecords &records, const QString &text)
{
    // Ranks below the other keys for the make in either order: it gives way to one read earlier,
    // and one read later replaces it through toExif().
    if (records.exif.exifStrings[ExifText::CameraMake].isEmpty())
        toExif<ExifText::CameraMake>(records, text);
}

// The order of the keys in a row has no meaning; if a video has several of them, the last item in
// the video wins.
struct ItemKeys {
    QByteArrayList keys;
    TakeText take;
};
// Each of these keys adds a line to the user comment.
struct NoteKey {
    const char *key;
    const char *label;
};

// Keys have to match exactly, including upper and lower case. Short lambdas stand in for fields
// that only one row needs.
const ItemKeys quickTimeKeys[] = {
    {{"@nam"}, toIptc<IptcText::ObjectName>},
    {{"desc", "@inf", "com.apple.quicktime.description", "ldes"}, toIptc<IptcText::Caption>},
    {{"sdes"},
        [](auto &records, auto &text) { records.details.setText(ItemDetail::ExtendedDescription, text); }},
    {{"@cmt"}, toIptc<IptcText::Headline>},
    {{"rtng", "com.apple.quicktime.rating.user"}, toRating},
    {{"com.apple.quicktime.keywords"}, toKeywords},
    {{"@cpy", "cprt"}, toIptc<IptcText::CopyrightNotice>},
    {{"@swr", "@too", "@enc", "com.apple.quicktime.software", "@SFT"}, toExif<ExifText::Software>},
    {{"@ART", "@grp"}, toTags<&mp3CompressedTags::artist>},
    {{"@alb", "com.apple.quicktime.album"}, toTags<&mp3CompressedTags::album>},
    {{"titl"}, toTags<&mp3CompressedTags::title>},
    {{"@aut", "@wrt"}, toTags<&mp3CompressedTags::composer>},
    {{"@gen"}, toTags<&mp3CompressedTags::genre>},
    {{"@mak", "com.apple.quicktime.make"}, toExif<ExifText::CameraMake>},
    {{"@mod", "com.apple.quicktime.model", "com.arri.camera.CameraModel"}, toExif<ExifText::CameraModel>},
    {{"com.arri.camera.LensType", "com.blackmagic-design.camera.lensType"}, toLens},
    {{"com.arri.camera.ExposureIndexAsa", "com.blackmagic-design.camera.iso"}, toIsoSpeed},
    {{"@day", "com.apple.quicktime.creationdate", "date"}, toDate},
    {{"com.apple.quicktime.location.ISO6709", "@xyz"}, toPlace},
    {{"com.apple.quicktime.location.name"},
        [](auto &records, auto &text) { records.iptc.subLocation = text; }},
    {{"com.apple.iTunes.iTunMOVI"},
        [](auto &records, auto &text) { records.tags.comment = avProcessITunesPLIST(text); }},
    {{"com.blackmagic-design.shutterSpeed"},
        [](auto &records, auto &text) {
            records.exif.exifExposureTime = exifConvGetExposureTimeFromString(text);
        }},
    {{"com.blackmagic-design.camera.aperture"},
        [](auto &records, auto &text) { records.exif.exifFNumber = exifConvGetApertureFromString(text); }},
    {{"com.apple.proapps.manufacturer"}, toMissingMake},
};

// The lines of the comment follow the order of the items in the video, not the order of this
// table.
constexpr NoteKey quickTimeNotes[] = {
    {"com.arri.camera.ProductionInfoCinematographer", "Cinematographer: "},
    {"com.arri.camera.ProductionInfoCompany", "Company: "},
    {"com.arri.camera.ProductionInfoDirector", "Director: "},
    {"com.arri.camera.ProductionInfoLocation", "Location: "},
    {"com.arri.camera.ProductionInfoOperator", "Operator: "},
    {"com.arri.camera.ProductionInfoProduction", "Production: "},
    {"com.arri.camera.ProductionInfoUser1", "Info 1: "},
    {"com.arri.camera.ProductionInfoUser2", "Info 2: "},
    {"com.arri.camera.ReelName", "Reel name: "},
    {"com.arri.camera.SceneName", "Scene: "},
    {"com.arri.camera.TakeName", "Take: "},
    {"com.blackmagic-design.camera.dayNight", "Day / Night: "},
    {"com.blackmagic-design.camera.environment", "Environment: "},
    {"com.blackmagic-design.camera.director", "Director: "},
    {"com.blackmagic-design.camera.projectName", "Project: "},
    {"com.blackmagic-design.camera.cameraOp", "Operator: "},
    {"com.blackmagic-design.camera.whiteBalanceKelvin", "White Balance (K): "},
    {"com.apple.proapps.customgamma", "Gamma: "},
    {"com.apple.proapps.cameraName", "Camera Name: "},
};

// Kept apart from quickTimeKeys because these files use plain names as keys. The date goes only
// into the Exif record here, while toDate() also sets the year in the tags.
const ItemKeys blackmagicRawKeys[] = {
    {{"manufacturer"}, toExif<ExifText::CameraMake>},
    {{"camera_type"}, toExif<ExifText::CameraModel>},
    {{"lens_type"}, toLens},
    {{"date_recorded"}, [](auto &records, auto &text) { setCaptureDate(records.exif, text); }},
    {{"braw_codec_bitrate"}, [](auto &records, auto &text) { records.setBitRate(text.toDouble() / 1024); }},
};

// Here the order matters: readBlackmagicRawItems() writes the lines of the comment in the order of
// these rows.
constexpr NoteKey blackmagicRawNotes[] = {
    {"reel_name", "Reel name: "}, {"scene", "Scene: "}, {"take", "Take: "}};

void readTextItem(const MovieItem &item, std::span<const ItemKeys> table, std::span<const NoteKey> notes,
    MovieRecords &records)
{
    constexpr qsizetype longestComment = 65535; // catalogs don't store more
    // There is no early exit, so a key listed in two rows would be stored by both.
    for (const ItemKeys &row : table) {
        // The text is fetched only for a matching key, and an empty one is not passed on, so an
        // empty item can't erase a value that was found earlier.
        if (const QString text = row.keys.contains(item.key()) ? item.text() : QString(); !text.isEmpty())
            row.take(records, text);
    }
    for (const NoteKey &note : notes) {
        // Looks at the length before the new line, so a line that begins below the limit is added
        // in full and later ones are dropped.
        if (item.key() == note.key && records.exif.exifStrings[ExifText::UserComment].size() < longestComment)
            records.addUserComment(note.label, item.text());
    }
}
}

void readQuickTimeItems(const QList<MovieItem> &items, MovieRecords &records)
{
    for (const MovieItem &item : items) {
        // A second cover goes on to readTextItem(), where no row has its key, and so is ignored.
        // If the first one had no data, the next gets its chance.
        if (item.key() == "covr" && records.cover.isEmpty())
            records.cover = item.data();
        else if (item.key() == "NCDT")
            miParseNikonNCDT(item.data(), records.exif);
        else
            readTextItem(item, quickTimeKeys, quickTimeNotes, records);
    }
}

void readXmpItems(const QList<MovieItem> &items, const QString &path, MovieRecords &records)
{
    for (const MovieItem &item : items) {
        // Items with other keys count as success, so only real XMP failures reach the log.
        const int error = item.key() == "XMP_"
            ? getProcessXMPDataFromMemory(item.data(), records.xmpTargets())
            : int(Result::Ok);
        // An error doesn't end the loop; XMP items that follow are still read.
        if (error)
            TavLog("miReadAVFoundationMetadata XMP error " + QString::number(error) + " for " + path);
    }
}

void readBlackmagicRawItems(const QList<MovieItem> &items, MovieRecords &records)
{
    // The first pass stores single values and has no note table, or the notes would be added here
    // in file order and again below.
    for (const MovieItem &item : items)
        readTextItem(item, blackmagicRawKeys, {}, records);
    for (const NoteKey &note : blackmagicRawNotes) { // in this order, not in file order
        // Each pass gets a table of just one note. If the file has "take", "scene" and "reel_name"
        // in that order, the comment still lists the reel first, then the scene and the take.
        for (const MovieItem &item : items)
            readTextItem(item, {}, {&note, 1}, records);
    }
}
