/*
 * Compares what ReadVideo finds in real videos with what ffprobe and exiftool report for the same
 * files. The test copies a video into its own folder and hands it to compareWithFfprobe for
 * picture, sound and duration. If that finds a video track, compareWithExifTool checks texts and
 * dates. Red files skip ffprobe, so their size, rate and camera values are compared with exiftool
 * instead.
 */
#include "metadata/movies/videos.h"

#include "metadata/client/movieformats.h"
#include "metadata/tags/tooltags.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

// Reads real videos if TAVROLIND_SAMPLES names a folder of them. The values must be those of ffprobe and
// exiftool.
namespace {
// Returns false if there is no video track.
bool compareWithFfprobe(const QString &path, const ReadVideo &read)
{
    const QStringList arguments = {"-v", "quiet", "-of", "json", "-show_format", "-show_streams", path};
    const QJsonDocument told =
        QJsonDocument::fromJson(platform::runChild("ffprobe", arguments, 120'000).output);
    QJsonValue video;
    QList<AudioTrack> sounds = read.details.audioTracks();
    for (const QJsonValue track : told["streams"].toArray()) {
        // Attached pictures are covers, so the first video track that isn't one counts.
        if (track["codec_type"] == "video" && video.isNull() && track["disposition"]["attached_pic"] == 0)
            video = track;
        if (track["codec_type"] != "audio" || read.size().isEmpty())
            continue;
        // Tracks are matched in order. If one is missing, an empty track makes the comparison
        // fail, where takeFirst on an empty list would be invalid.
        const AudioTrack sound = sounds.isEmpty() ? AudioTrack() : sounds.takeFirst();
        EXPECT_EQ(sound.channels, track["channels"].toInt());
        EXPECT_EQ(sound.sampleRate, track["sample_rate"].toString().toInt());
    }
    if (video.isNull())
        return false;
    // Pixels may not be square: 720 stored columns at 16:15 are shown as 768.
    const QStringList pixel = video["sample_aspect_ratio"].toString("1:1").split(':');
    EXPECT_EQ(read.size(),
        QSize(video["width"].toInt() * pixel[0].toInt() / pixel[1].toInt(), video["height"].toInt()));
    const QStringList rate = video["avg_frame_rate"].toString().split('/');
    // ffprobe writes 0/0 for an unknown rate. The tolerance of 0.99 accepts a whole number that
    // was cut or rounded, such as 29 or 30 for 29.97.
    if (rate[1] != "0") {
        EXPECT_NEAR(read.info.tmmiValue1, rate[0].toDouble() / rate[1].toDouble(), 0.99);
    }
    EXPECT_NEAR(read.info.tmmiSortValue1, told["format"]["duration"].toString().toDouble(), 1);
    return true;
}

// The map is taken by value because entries are removed from it.
void compareWithExifTool(QVariantMap told, const ReadVideo &read)
{
    // These values aren't read from such videos.
    if (read.info.tmmiType != MediaType::QuickTime)
        told.remove("Album");
    if (read.info.tmmiType == MediaType::Dv)
        told.remove("DateTimeOriginal");
    const std::pair<const char *, QString> texts[] = {
        {"Album", read.tags.album},
        {"Genre", read.tags.genre},
        {"Composer", read.tags.composer},
        {"FirmwareVersion", read.exif.exifStrings[ExifText::Software]},
        {"StartTimecode", read.details.text(ItemDetail::TimeCode)},
    };
    for (const auto &[tag, ours] : texts) {
        if (told.contains(tag)) {
            EXPECT_EQ(ours, told[tag].toString()) << tag;
        }
    }
    const QString date = told.value("DateTimeOriginal", told.value("CreateDate")).toString();
    // This leaves out dates before 2000, and with them the zeros or the year 1904 of a container
    // whose date was never set. Only the day is compared, not the time.
    if (date.startsWith('2')) {
        EXPECT_EQ(read.date().left(10), date.left(10).replace(':', '-'));
    }
    if (read.info.tmmiType != MediaType::Red)
        return;
    EXPECT_EQ(read.size(), QSize(told["ImageWidth"].toInt(), told["ImageHeight"].toInt()));
    EXPECT_NEAR(read.details.decimal(ItemDetail::FramesPerSecond), told["FrameRate"].toDouble(), 0.001);
    EXPECT_EQ(read.exif.exifStrings[ExifText::CameraModel], told["Model"].toString());
    EXPECT_EQ(read.exif.exifISOSpeedRating, told["ISO"].toInt());
    EXPECT_EQ(read.exif.exifFocalLength, told["FocalLength"].toInt());
    // The tolerance leaves room for an aperture rounded to one decimal.
    EXPECT_NEAR(convRationalToFloat(read.exif.exifFNumber), told["FNumber"].toDouble(), 0.051);
}
}

TEST_F(Videos, SamplesHaveTheSameValuesAsInOtherTools)
{
    const QDir folder(qEnvironmentVariable("TAVROLIND_SAMPLES"));
    if (!qEnvironmentVariableIsSet("TAVROLIND_SAMPLES") || !folder.exists())
        GTEST_SKIP() << "TAVROLIND_SAMPLES names no folder";
    int compared = 0;
    for (const QString &name : folder.entryList(QDir::Files)) {
        const MovieFormat &format = movieFormatOf(name);
        // movieFormatOf returns a format for other names too, so the suffix decides whether the
        // file is a video to compare.
        if (!name.endsWith(format.suffix, Qt::CaseInsensitive))
            continue;
        SCOPED_TRACE(qPrintable(name));
        ASSERT_TRUE(QFile::copy(folder.filePath(name), path(name))); // away from its sidecars
        const ReadVideo read(path(name));
        // The order matters: for Red files ffprobe isn't started at all.
        if (format.way == MovieFormat::Red || compareWithFfprobe(path(name), read)) {
            compareWithExifTool(readToolTags(path(name)).values, read);
            ++compared;
        }
    }
    // Without a minimum, a folder with no suitable videos would pass although nothing was
    // compared.
    EXPECT_GE(compared, 5);
}
