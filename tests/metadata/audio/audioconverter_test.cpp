/*
 * Converts generated songs into previews and measures the results with ffprobe and ffmpeg, which
 * have to be installed. A preview is saved to disk for this, as convertAudioFile returns its
 * bytes. Input without sound of its own has to give an empty array.
 */
#include "core/files/fileengine.h"
#include "metadata/audio/audioconverter.h"
#include "metadata/audio/songsamples.h"
#include "platform/system/childprocess.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// The frequency of the first second in Hz.
static int pitchOf(const QString &path)
{
    const QByteArray samples =
        platform::runChild("ffmpeg", {"-v", "error", "-i", path, "-t", "1", "-f", "s8", "-"}, 120'000).output;
    // A tone rises through zero once per period, so the count in one second is its frequency. With
    // <= on the left and > on the right, the samples -3, 0, 4 count once. Interleaved channels
    // would spoil this, so the sound has to be mono.
    int rises = 0;
    for (qsizetype i = 1; i < samples.size(); ++i)
        rises += qint8(samples[i - 1]) <= 0 && qint8(samples[i]) > 0;
    return rises;
}

TEST(AudioPreview, IsTheBeginningAsASmallAacFile)
{
    // recorder.wav has its tone in the last of ten channels, which a mix of the first two would
    // lose. A song shorter than the 3 seconds asked for keeps its own length.
    const struct {
        const char *name;
        double seconds;
        QStringList options;
        double wanted;
    } cases[] = {
        {"stereo.mp3", 4, {"-ac", "2"}, 3},
        {"surround.flac", 4, {"-ac", "6"}, 3},
        {"recorder.wav", 4, {"-af", "pan=10C|c9=c0"}, 3},
        {"short.wav", 1.5, {"-ac", "2", "-ar", "8000", "-c:a", "pcm_u8"}, 1.5},
    };
    const QTemporaryDir folder;
    const QString preview = folder.filePath("preview.mov");
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        encodeSong(folder.filePath(c.name), c.seconds, c.options);
        miAudioConverter converter;
        converter.setDuration(3);
        const QByteArray bytes = converter.convertAudioFile(folder.filePath(c.name));
        // 9000 bytes for 3 seconds are 24 kbit/s.
        EXPECT_LT(bytes.size(), 9000);
        ASSERT_EQ(feSaveFile(preview, bytes), 0);
        const auto told =
            platform::runChild("ffprobe", {"-v", "error", "-show_streams", "-of", "json", preview}, 120'000);
        const QJsonValue track = QJsonDocument::fromJson(told.output)["streams"][0];
        EXPECT_EQ(track["codec_name"].toString(), "aac");
        EXPECT_EQ(track["channels"].toInt(), 1);
        EXPECT_EQ(track["sample_rate"].toString(), "12000");
        EXPECT_NEAR(track["duration"].toString().toDouble(), c.wanted, 0.01);
        EXPECT_NEAR(pitchOf(preview), 440, 10);
    }
}

TEST(AudioPreview, IsNotMadeForAFileWithoutItsOwnSound)
{
    const QTemporaryDir folder;
    encodeSong(folder.filePath("real.wav"), 1);
    encodeSong(folder.filePath("silent.mov"), 1, {"-f", "lavfi", "-i", "color=s=32x32:d=1", "-map", "1"});
    // This text refers to a playable file, so the sound of real.wav would come out if the
    // reference were followed.
    ASSERT_EQ(feSaveFile(folder.filePath("list.mp3"), "ffconcat version 1.0\nfile real.wav\n"), 0);
    for (const char *name : {"silent.mov", "list.mp3", "missing.mp3"})
        EXPECT_EQ(miAudioConverter().convertAudioFile(folder.filePath(name)), "") << name;
}
