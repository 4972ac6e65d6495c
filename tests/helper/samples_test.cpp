/*
 * Compares what the readers find in real sample files with what exiftool reports. One test copies
 * each file to a folder of its own, reads it there, lets the helper's photo reader try it too and
 * then checks photos with compareAll(). The other reads songs in place and checks them with
 * compareSong(). Both put exiftool's tags into a Compared, whose methods skip what exiftool lacks
 * and count what they check. The counts add up to a total with a lower limit, so a run that
 * compares almost nothing fails.
 */
#include "catalog/media/filekinds.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/values/conversions.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "metadata/tags/exiftool.h"
#include "platform/system/childprocess.h"
#include "support/quietscan.h"

#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>

// Reads real files from many cameras and programs if TAVROLIND_SAMPLES names a folder of them. The cataloged
// values must be those that exiftool returns.
namespace {
// The keys of tool are tags with their group, as in IFD0:Make, for photos, but bare names such as
// Title for songs. The counter includes checks that failed, but not those that were skipped.
struct Compared {
    QString file;
    QJsonObject tool;
    int values = 0;

    // The order of the tags is their priority: the first one present wins. With none, the result
    // is a null value, which number() skips.
    QJsonValue value(std::initializer_list<const char *> tags) const
    {
        for (const char *tag : tags) {
            if (tool.contains(QLatin1String(tag)))
                return tool[QLatin1String(tag)];
        }
        return {};
    }
    // If several groups have different values, one of them must match. For example, an IPTC block that
    // another program has changed since takes priority over XMP.
    void text(std::initializer_list<const char *> tags, const QString &ours)
    {
        std::vector<std::string> theirs;
        for (const char *tag : tags) {
            const QVariant value = tool[QLatin1String(tag)].toVariant();
            // A list becomes one text, so the keywords sea and boat are compared as sea, a
            // carriage return and boat. Only exiftool's text is trimmed, so extra space at the
            // ends of ours is a difference.
            const QString text = value.toStringList().join('\r').trimmed();
            if (!text.isEmpty() && !text.startsWith("(Binary"))
                theirs.push_back(text.toStdString());
        }
        if (theirs.empty())
            return;
        EXPECT_THAT(theirs, testing::Contains(ours.toStdString()))
            << qPrintable(file) << ": " << *tags.begin();
        ++values;
    }
    void number(std::initializer_list<const char *> tags, double ours, double tolerance)
    {
        const QJsonValue theirs = value(tags);
        // A zero counts as missing here, so a rating of 0 or a position on the equator isn't
        // compared.
        if (!theirs.isDouble() || theirs.toDouble() == 0)
            return;
        EXPECT_NEAR(ours, theirs.toDouble(), tolerance) << qPrintable(file) << ": " << *tags.begin();
        ++values;
    }
};

void compareExif(Compared &compared, const exifDataRecord &exif, const QString &caption)
{
    // A description that is the same as the caption is stored only once.
    const QString &description = exif.exifStrings[ExifText::ImageDescription];
    compared.text({"IFD0:ImageDescription"}, description.isEmpty() ? caption : description);
    compared.text({"IFD0:Make"}, exif.exifStrings[ExifText::CameraMake]);
    compared.text({"IFD0:Model"}, exif.exifStrings[ExifText::CameraModel]);
    compared.text({"IFD0:Software"}, exif.exifStrings[ExifText::Software]);
    compared.text({"IFD0:Artist"}, exif.exifStrings[ExifText::Artist]);
    compared.text({"IFD0:Copyright"}, exif.exifStrings[ExifText::Copyright]);
    compared.text({"ExifIFD:UserComment"}, exif.exifStrings[ExifText::UserComment]);
    compared.number({"ExifIFD:ISO"}, exif.exifISOSpeedRating, 0);
    // The tolerance leaves room for a value rounded to one decimal, such as 1.8 for 1.78. The one
    // for the focal length below allows a dropped fraction, such as 4 for 4.25.
    compared.number({"ExifIFD:FNumber"}, convRationalToFloat(exif.exifFNumber), 0.051);
    compared.number({"ExifIFD:FocalLength"}, exif.exifFocalLength, 0.999);
    const double time = compared.value({"ExifIFD:ExposureTime"}).toDouble();
    // Times up to a second are allowed the error of a fraction 1/n whose n is off by a half, which
    // is about time * time / 2. For 1/60 that is 0.000139, and 1/60.5 differs by 0.000138.
    compared.number({"ExifIFD:ExposureTime"}, convRationalToFloat(exif.exifExposureTime),
        time > 1 ? 0.999 : time / 2 * time + 1e-9);
    const QString date = compared.value({"ExifIFD:DateTimeOriginal"}).toString();
    // Skips empty dates and those filled with zeros or blanks. The comparison ends at the minute:
    // the first 16 characters of 2019:05:04 13:07:59 are 2019:05:04 13:07.
    if (date.startsWith('1') || date.startsWith('2')) {
        EXPECT_EQ(convTMTimeToNSDate(exif.exifDateTime).toString("yyyy:MM:dd HH:mm").toStdString(),
            date.left(16).toStdString())
            << qPrintable(compared.file);
    }
    // The position is read from the encoded record. A record without one is compared as a default
    // ExifPosition.
    const ExifPosition position = exifGetGPSValues(exif.encode()).value_or(ExifPosition());
    compared.number({"Composite:GPSLatitude"}, position.latitude, 1e-4);
    compared.number({"Composite:GPSLongitude"}, position.longitude, 1e-4);
    compared.number({"Composite:GPSAltitude"}, position.altitude, 0.1);
}

void compareIptc(Compared &compared, const iptcFullData &iptc)
{
    compared.text({"XMP-dc:Description", "IPTC:Caption-Abstract"}, iptc.texts[IptcText::Caption]);
    compared.text({"XMP-photoshop:City", "IPTC:City"}, iptc.texts[IptcText::City]);
    compared.text(
        {"XMP-photoshop:Country", "IPTC:Country-PrimaryLocationName"}, iptc.texts[IptcText::Country]);
    compared.text({"XMP-photoshop:Headline", "IPTC:Headline"}, iptc.texts[IptcText::Headline]);
    compared.text({"XMP-dc:Title", "IPTC:ObjectName"}, iptc.texts[IptcText::ObjectName]);
    compared.text({"XMP-dc:Subject", "IPTC:Keywords"}, iptc.texts[IptcText::Keywords]);
    compared.number({"XMP-xmp:Rating"}, iptc.rating, 0);
}

// LibRaw crops a border, and diagonal sensors have no size of their own.
void compareSize(const Compared &compared, const tmMediaInfo &info)
{
    constexpr double border = 0.04;
    const QStringList sides = compared.value({"Composite:ImageSize"}).toString().split(' ');
    if (sides.size() != 2 || compared.file.endsWith(".raf") || compared.file.endsWith(".jxl"))
        return;
    // A raw picture 6000 pixels wide may differ by 240, any other picture not at all.
    const double tolerance = miIsRAWSuffix(compared.file) ? border : 0;
    EXPECT_NEAR(miGetWidth(info), sides[0].toInt(), sides[0].toInt() * tolerance)
        << qPrintable(compared.file);
    EXPECT_NEAR(miGetHeight(info), sides[1].toInt(), sides[1].toInt() * tolerance)
        << qPrintable(compared.file);
}

// Returns how many values were compared. A value that exiftool finds and our readers miss counts as a
// difference.
int compareAll(const QString &path, const ReaderResult &found)
{
    Compared compared{QFileInfo(path).fileName(), ExifTool::singleton().tags(path)};
    // A missing or undecodable record is compared as an empty one, not skipped, so that what
    // exiftool found is still checked.
    const auto exif = exifDataRecord::decode(found.values.value(ItemField::Exif)).value_or(exifDataRecord());
    const auto iptc = iptcFullData::decode(found.values.value(ItemField::Iptc)).value_or(iptcFullData());
    compareSize(compared, found.mediaInfo.value_or(tmMediaInfo()));
    compareExif(compared, exif, iptc.texts[IptcText::Caption]);
    compareIptc(compared, iptc);
    return compared.values;
}
}

TEST(Samples, HaveTheSameValuesAsInExiftool)
{
    const QDir folder(qEnvironmentVariable("TAVROLIND_SAMPLES"));
    // QDir takes an empty path as the current folder, which exists, so the variable itself has to
    // be checked as well.
    if (!qEnvironmentVariableIsSet("TAVROLIND_SAMPLES") || !folder.exists())
        GTEST_SKIP() << "TAVROLIND_SAMPLES names no folder";
    int files = 0, photos = 0, pictures = 0, values = 0;
    QuietScan scan;
    const CrashGuard helper = crashGuardSimpleInit();
    const QTemporaryDir alone; // in one folder, some would count as sidecars of others
    for (const QFileInfo &file : folder.entryInfoList(QDir::Files)) {
        const QString path = alone.filePath(file.fileName());
        ASSERT_TRUE(QFile::copy(file.absoluteFilePath(), path));
        FileReading reading{{path, file.fileName()}, {.textPreviews = true, .fonts = true}, scan, *helper};
        reading.record.setSize(quint64(file.size()));
        caHandleMetaInfo(reading);
        cgSimpleResult ignored; // any file could be named like a photo
        // This runs on each file, whatever its type. Only the check after it matters: the helper
        // must still be running.
        crashGuardGetMetadata(*helper, path, 128, HelperReader::Photo, 0, &ignored);
        EXPECT_TRUE(crashGuardIsRunning(*helper)) << qPrintable(file.fileName());
        ++files;
        if (fteIsPhotoSuffix(path)) {
            values += compareAll(path, reading.result);
            pictures += reading.result.hasThumbnail();
            ++photos;
        }
        QFile::remove(path);
    }
    std::printf(
        "%d files, %d of them photos with %d thumbnails and %d values\n", files, photos, pictures, values);
    EXPECT_GT(values, 150);
}

// Checks one song against exiftool, and the duration of Ogg files against ffprobe. The caller must
// pass a result that has a mediaInfo, since it is dereferenced here.
static int compareSong(const QString &path, const ReaderResult &found)
{
    Compared compared{QFileInfo(path).fileName()};
    const QJsonObject byGroup = ExifTool::singleton().tags(path);
    for (const QString &key : byGroup.keys()) {
        // Removes the group, so ID3v2_3:Title becomes Title. If several groups have the same tag,
        // the last key in sorted order wins, and just that value can match.
        if (!key.startsWith("AIFF:Comment")) // only its ID3 tag is read
            compared.tool.insert(key.section(':', 1), byGroup[key]);
    }
    // Exiftool guesses the length of an Ogg file from its bit rate, even if it has no sound at all.
    if (path.endsWith(".ogg")) {
        const auto told = platform::runChild(
            "ffprobe", {"-v", "error", "-show_entries", "format=duration", "-of", "csv=p=0", path}, 120'000);
        if (told.exitCode != 0)
            return 0;
        compared.tool["Duration"] = told.output.trimmed().toDouble();
    }
    const auto tags =
        mp3CompressedTags::decode(found.values.value(ItemField::Id3)).value_or(mp3CompressedTags());
    compared.text({"Title"}, tags.title);
    compared.text({"Artist"}, tags.artist);
    compared.text({"Album"}, tags.album);
    compared.text({"Composer"}, tags.composer);
    compared.text({"Comment"}, tags.comment);
    compared.text({"Lyrics"}, tags.lyrics);
    // Entry 18 of the ID3 genre list is Techno, which our reader spells out while exiftool's
    // answer has the number.
    compared.text({"Genre"}, tags.genre == "Techno" ? "(18)" : tags.genre);
    compared.text({"AlbumArtist"}, found.details.text(ItemDetail::AlbumArtist));
    compared.number({"BeatsPerMinute"}, found.details.number(ItemDetail::BeatsPerMinute), 0);
    // A date given as text, such as 2004-05-01, isn't a number and is skipped.
    compared.number({"Year", "Date", "ContentCreateDate"}, tags.year, 0);
    compared.number({"Track", "TrackNumber"}, tags.track, 0);
    // Our rate is in thousands of bits, so 128 matches anything from 127,500 to 128,500.
    compared.number({"AudioBitrate", "NominalBitrate"}, tags.bitRate * 1000, 500);
    quint32 sampleRate = tags.sampleRate;
    miGetAudioInfo(AudioValue::SampleRate, *found.mediaInfo, &sampleRate);
    if (!compared.file.endsWith(".opus")) // these name the sample rate of the original recording
        compared.number({"SampleRate"}, sampleRate, 0);
    // For songs this value holds the duration in seconds. The tolerance allows for a dropped
    // fraction.
    compared.number({"Duration"}, found.mediaInfo->tmmiSortValue1, 0.999);
    return compared.values;
}

// Most samples are cut so short that a cataloging run would skip them.
TEST(Samples, SongsHaveTheSameValuesAsInExiftool)
{
    const QDir folder(qEnvironmentVariable("TAVROLIND_SAMPLES"));
    if (!qEnvironmentVariableIsSet("TAVROLIND_SAMPLES") || !folder.exists())
        GTEST_SKIP() << "TAVROLIND_SAMPLES names no folder";
    int songs = 0, values = 0;
    const CrashGuard helper = crashGuardSimpleInit();
    for (const QFileInfo &file : folder.entryInfoList(QDir::Files)) {
        MediaFile song{file.absoluteFilePath(), file.fileName()};
        // Gives each song a size of 1,048,576 bytes, however short it is, so that it is read
        // nonetheless.
        song.record.setSize(1 << 20);
        const ReaderResult found =
            fteIsSongSuffix(song.name) ? readOneFile(song, {}, *helper) : ReaderResult();
        if (!found.mediaInfo)
            continue;
        values += compareSong(file.absoluteFilePath(), found);
        ++songs;
    }
    std::printf("%d songs with %d values\n", songs, values);
    EXPECT_GT(values, 30);
}
