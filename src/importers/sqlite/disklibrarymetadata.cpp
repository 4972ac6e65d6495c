/*
 * Sorts the key and value pairs of one file into song, IPTC, picture and camera data. Four tables
 * map each known key to a function that converts the text and stores it in a LibraryMetadata.
 * readDiskLibraryMetadata() offers every pair to all four, remembers which of them knew a key, and
 * adds only the matching parts to the result. The tables are built on first use and then shared,
 * while the collected values start afresh on each call.
 */
#include "importers/sqlite/disklibrarymetadata.h"

#include "catalog/records/exifvalues.h"
#include "catalog/records/iptcrecord.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "importers/sqlite/sqlitefile.h"
#include "importers/values/listedmedia.h"
#include "metadata/xmp/xmpvalues.h"

namespace {
struct LibraryMetadata {
    mp3CompressedTags song;
    iptcFullData iptc;
    exifDataRecord exif;
    ListedPicture picture;
};

using Found = LibraryMetadata;
using Value = const QString &;
using ReadValue = void (*)(Found &to, Value v);
using ValueKeys = QHash<QString, ReadValue>;

quint32 wholeRational(Value v)
{
    // The cast cuts off the fraction: 72.9 gives 72.
    return quint32(convRationalToFloat(exifConvGetRationalFromString(v)));
}

// Rounded to tenths, as in searches.
PackedRational fStop(Value v)
{
    // exifConvGetFStop() looks its number up by name, so the value is wrapped in a map with a
    // single entry.
    return exifConvGetFStop({{"FNumber", convRationalToFloat(exifConvGetRationalFromString(v))}}, "FNumber");
}

// Reads "44100 Hz" or "44.1 kHz".
quint32 rateInHertz(Value v)
{
    constexpr double highestInKilohertz = 1000, highest = 1e9;
    const double rate = std::clamp(PMRStringGetDoubleValue(firstWord(v)), 0.0, highest);
    // The unit itself isn't read: a number below 1000 is taken as kilohertz. So 44.1 becomes
    // 44,100, while 44,100 stays as it is. The clamp above rules out negative numbers and keeps
    // the result within a 32-bit long, which lround() returns on Windows.
    return quint32(std::lround(rate < highestInKilohertz ? rate * 1000 : rate));
}

quint8 channelMode(Value v)
{
    if (v == QLatin1String("Joined Stereo"))
        return mp3CompressedTags::JointStereo;
    // Any text other than the two known ones counts as stereo.
    return v == QLatin1String("Mono") ? mp3CompressedTags::Mono : mp3CompressedTags::Stereo;
}

// With the field as a template argument, each instance is a plain function that fits ReadValue,
// with nothing to capture. The lambdas in the tables capture nothing for the same reason.
template <QString mp3CompressedTags::*text>
void songText(Found &to, Value v)
{
    to.song.*text = v;
}

template <IptcText::Code code>
void iptcText(Found &to, Value v)
{
    to.iptc.texts[code] = v;
}

template <ExifText::Code code>
void cameraText(Found &to, Value v)
{
    to.exif.exifStrings[code] = v;
}

const ValueKeys &songKeys()
{
    using Tags = mp3CompressedTags;
    // "Bitrate" and "Audio Kbps" set the same field, as do the two frequency keys. If a file has
    // both, the later row wins.
    static const ValueKeys keys{
        {"Title", songText<&Tags::title>},
        {"Artist", songText<&Tags::artist>},
        {"Album", songText<&Tags::album>},
        {"Composer", songText<&Tags::composer>},
        {"Comment", songText<&Tags::comment>},
        {"Genre", songText<&Tags::genre>},
        {"Encoder", songText<&Tags::encoder>},
        {"Encoding",
            [](Found &to, Value v) {
                // "Encoder" overwrites the field and "Encoding" only fills an empty one, so
                // "Encoder" wins in whichever order the rows come.
                if (to.song.encoder.isEmpty())
                    to.song.encoder = v;
            }},
        {"Year", [](Found &to, Value v) { to.song.year = listedShortNumber(v); }},
        {"Duration", [](Found &to, Value v) { to.song.duration = listedDuration(v); }},
        {"Track", [](Found &to, Value v) { readListedTrack(v, to.song); }},
        {"Bitrate", [](Found &to, Value v) { to.song.bitRate = listedNumber(v); }},
        {"Audio Kbps", [](Found &to, Value v) { to.song.bitRate = listedNumber(v); }},
        {"Frequency", [](Found &to, Value v) { to.song.sampleRate = rateInHertz(v); }},
        {"Audio Frequency", [](Found &to, Value v) { to.song.sampleRate = rateInHertz(v); }},
        {"Channel", [](Found &to, Value v) { to.song.channelMode = channelMode(v); }},
    };
    return keys;
}

const ValueKeys &iptcKeys()
{
    static const ValueKeys keys{
        {"photoshop:Country", iptcText<IptcText::Country>},
        {"photoshop:City", iptcText<IptcText::City>},
        {"photoshop:State", iptcText<IptcText::State>},
        {"dc:subject",
            [](Found &to, Value v) {
                // Keywords can be spread over several rows, so they are joined instead of
                // replaced: "sea" and then "boat" give "sea\rboat".
                QString &keywords = to.iptc.texts[IptcText::Keywords];
                keywords = keywords.isEmpty() ? v : keywords + '\r' + v;
            }},
        {"dc:creator", iptcText<IptcText::Byline>},
        {"dc:description", iptcText<IptcText::Caption>},
        {"photoshop:Headline", iptcText<IptcText::Headline>},
        {"photoshop:CaptionWriter", iptcText<IptcText::CaptionWriter>},
        {"photoshop:Source", iptcText<IptcText::Source>},
        {"dc:rights", iptcText<IptcText::CopyrightNotice>},
        {"dc:title", iptcText<IptcText::ObjectName>},
        {"photoshop:AuthorsPosition", iptcText<IptcText::BylineTitle>},
        {"photoshop:ICCProfile", [](Found &to, Value v) { to.iptc.iccProfile = v; }},
    };
    return keys;
}

const ValueKeys &pictureKeys()
{
    // Width and height each have a TIFF and an EXIF key. The later row replaces the earlier one.
    static const ValueKeys keys{
        {"tiff:ImageWidth", [](Found &to, Value v) { to.picture.width = listedNumber(v); }},
        {"exif:PixelXDimension", [](Found &to, Value v) { to.picture.width = listedNumber(v); }},
        {"tiff:ImageLength", [](Found &to, Value v) { to.picture.height = listedNumber(v); }},
        {"exif:PixelYDimension", [](Found &to, Value v) { to.picture.height = listedNumber(v); }},
        {"tiff:XResolution", [](Found &to, Value v) { to.picture.resolutionX = wholeRational(v); }},
        {"tiff:YResolution", [](Found &to, Value v) { to.picture.resolutionY = wholeRational(v); }},
    };
    return keys;
}

const ValueKeys &cameraKeys()
{
    static const ValueKeys keys{
        {"exif:ExifVersion", [](Found &to, Value v) { to.exif.exifVersion = listedExifVersion(v); }},
        {"tiff:Model", cameraText<ExifText::CameraModel>},
        {"tiff:Make", cameraText<ExifText::CameraMake>},
        {"xap:CreatorTool", cameraText<ExifText::Software>},
        {"exif:UserComment", cameraText<ExifText::UserComment>},
        {"exif:ExposureTime",
            [](Found &to, Value v) { to.exif.exifExposureTime = exifConvGetExposureTimeFromString(v); }},
        {"exif:FNumber", [](Found &to, Value v) { to.exif.exifFNumber = fStop(v); }},
        {"exif:Flash/exif:Fired",
            [](Found &to, Value v) {
                // Any value other than "True", in upper or lower case, means that the flash didn't
                // fire.
                to.exif.exifFlash = v.compare(QLatin1String("True"), Qt::CaseInsensitive) == 0;
            }},
        {"exif:FocalLength", [](Found &to, Value v) { to.exif.exifFocalLength = wholeRational(v); }},
        {"exif:DateTimeOriginal", [](Found &to, Value v) { exifSetCaptureDate(to.exif, exifDateOfText(v)); }},
        {"exif:ISOSpeedRatings",
            [](Found &to, Value v) { to.exif.exifISOSpeedRating = listedShortNumber(v); }},
        {"exif:GPSLatitude", [](Found &to, Value v) { xmpParseGPSCoordinate(v, &to.exif.exifGPSLattitude); }},
        {"exif:GPSLongitude",
            [](Found &to, Value v) { xmpParseGPSCoordinate(v, &to.exif.exifGPSLongitude); }},
        {"exif:GPSAltitude",
            [](Found &to, Value v) { to.exif.exifGPSAltitude = exifConvGetRationalFromString(v); }},
        {"exif:GPSAltitudeRef",
            [](Found &to, Value v) { to.exif.exifGPSBelowTheSea = listedNumber(v) != 0; }},
        {"exif:GPSImgDirection",
            [](Found &to, Value v) {
                to.exif.exifGPSAzimuth = convRationalToFloat(exifConvGetRationalFromString(v));
            }},
    };
    return keys;
}
}

// The caller has to select the file's rows with find() first, as DiskLibrary::readItem() does.
// Column 0 is the key and column 1 the value, in the order given to m_metadata there.
void readDiskLibraryMetadata(SqliteRows &pairs, const QString &fileName, ReaderResult &found)
{
    LibraryMetadata metadata;
    // The type comes from the file name alone and doesn't count as a match, so a file without
    // known keys gets no picture data.
    metadata.picture.type = listedPictureType(fileName);
    const auto isReadBy = [&](const ValueKeys &keys, const QString &key, const QString &value) {
        // For an unknown key, QHash::value() returns a null pointer, which means that this table
        // doesn't have it.
        const ReadValue read = keys.value(key);
        if (read)
            read(metadata, value);
        return read != nullptr;
    };
    bool hasSong = false, hasIptc = false, hasPicture = false, hasCamera = false;
    while (pairs.next()) {
        const QString key = pairs.row().text(0), value = pairs.row().text(1);
        // An empty value neither replaces an earlier one nor counts as a match.
        if (value.isEmpty())
            continue;
        // Unlike ||, |= always evaluates its right side, so each table sees the pair even after it
        // has had a match.
        hasSong |= isReadBy(songKeys(), key, value);
        hasIptc |= isReadBy(iptcKeys(), key, value);
        hasPicture |= isReadBy(pictureKeys(), key, value);
        hasCamera |= isReadBy(cameraKeys(), key, value);
    }
    if (hasSong)
        addListed(metadata.song, found);
    // IPTC or camera data alone is enough for picture data. A file with only "dc:title" gets the
    // picture type and the IPTC texts, but no song or camera data.
    if (hasPicture || hasIptc || hasCamera)
        addListed(metadata.picture, found);
    if (hasIptc)
        found.add(metadata.iptc);
    if (hasCamera)
        addListed(metadata.exif, found);
}
