/*
 * Converts short songs and films, made on the spot by ffmpeg, through a real ConversionQueue and
 * inspects the results with ffprobe and exiftool. song() and video() turn the wanted settings into
 * a Conversion; run() queues it, waits until no process is left and compares the alerts shown with
 * expectedAlerts, which a test therefore has to set beforehand. Results go into the folder "out"
 * unless a test changes the folder. Besides formats, the tests cover metadata, damaged sources,
 * names that are taken, errors while writing, and canceling.
 */
#include "core/desktop/fileinfo.h"
#include "core/feedback/listedprogress.h"
#include "core/feedback/multiprogress.h"
#include "core/feedback/resulttext.h"
#include "mediatools/converting/audioconversion.h"
#include "mediatools/converting/conversionqueue.h"
#include "mediatools/converting/converting.texts.h"
#include "mediatools/converting/movieconversion.h"
#include "metadata/xmp/xmpsidecar.h"
#include "platform/system/childprocess.h"
#include "support/alertanswers.h"
#include "support/mediafiles.h"
#include "support/otherfilesystem.h"
#include "support/pictures.h"
#include "support/privatemounts.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <csignal>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {
// The streams of a file, as "codec,width,frame rate" and "codec,sample rate,channels".
std::string factsOf(const QString &path)
{
    const QStringList arguments = {"-v", "error", "-show_entries",
        "stream=codec_name,width,sample_rate,channels,r_frame_rate", "-of", "csv=p=0", path};
    // simplified() turns the line breaks between the streams into spaces, so a file with several
    // streams gives one line.
    const QByteArray facts = platform::runChild("ffprobe", arguments, 60'000).output.simplified();
    // ffprobe fills fields that a stream lacks with N/A and gives sound a frame rate of 0/0.
    // Without them, "aac,44100,2,0/0" becomes "aac,44100,2".
    return QByteArray(facts).replace(",N/A", "").replace(",0/0", "").toStdString();
}

QByteArray titleOf(const QString &path, const QString &key = "title")
{
    // Some formats, such as Ogg, keep the title with the stream instead of the file, so both
    // places are asked. A missing tag gives an empty answer, which tests compare with "".
    const QStringList arguments = {"-v", "error", "-show_entries",
        "format_tags=" + key + ":stream_tags=" + key, "-of", "default=nw=1:nk=1", path};
    return platform::runChild("ffprobe", arguments, 60'000).output.trimmed();
}

class Converting : public testing::Test {
protected:
    QString path(const QString &name) const { return m_folder.filePath(name); }
    QStringList filesIn(const QString &folder) const
    {
        // Hidden files are listed too, so a leftover whose name starts with a dot also fails a
        // test that expects an empty folder.
        return QDir(path(folder)).entryList(QDir::Files | QDir::Hidden, QDir::Name);
    }

    // Makes one second of film with three tracks: a picture of 320x180 at 25 frames, stereo sound
    // at 44100 Hz and one subtitle. The expected facts in the tests repeat these values wherever a
    // conversion should leave them alone.
    QString makeVideo(const QString &name) const
    {
        writeFile(path("lines.srt"), "1\n00:00:00,100 --> 00:00:00,800\nGood morning\n");
        return madeByFfmpeg(path(name),
            "-f lavfi -i testsrc=s=320x180:r=25 -f lavfi -i sine=r=44100 -i " + path("lines.srt")
                + " -t 1 -map 0 -map 1 -map 2 -c:v libx264 -pix_fmt yuv420p -c:a aac -ac 2 -c:s mov_text");
    }
    // The options follow the generated sound, so they can add a second input, such as a cover, as
    // well as choose a codec. The sound is mono, hence the single channel in most expected facts.
    QString makeSong(const QString &name, const QString &options = {}) const
    {
        return madeByFfmpeg(
            path(name), "-f lavfi -i sine=r=44100:d=1 " + options + " -metadata title=Morning");
    }

    // Converts into the new folder "out".
    Conversion conversion(
        const QString &source, const char *suffix, const decltype(Conversion::order) &order) const
    {
        QDir().mkpath(path("out"));
        return {.source = source,
            .folder = path("out"),
            .suffix = suffix,
            .order = order,
            .name = QFileInfo(source).fileName()};
    }
    Conversion video(const QString &source, const MovieConversion &wanted) const
    {
        const char *suffix = movieFormats().at(wanted.fileFormatWanted).argument;
        // Binding the settings leaves one argument open, a string that is supplied when the order
        // is asked for. Nothing is worked out at this point.
        return conversion(source, suffix, std::bind_front(movieArguments, wanted));
    }
    Conversion song(const QString &source, const AudioConversion &wanted) const
    {
        const char *suffix = audioFormats().at(wanted.fileFormatWanted).argument;
        return conversion(source, suffix, std::bind_front(audioArguments, wanted));
    }

    void run(const QList<Conversion> &files)
    {
        queue.add(files);
        // The wait keeps the event loop running, which lets the queue go on and show its alerts in
        // the meantime.
        EXPECT_TRUE(QTest::qWaitFor([] { return multiProgressGetProcessCount() == 0; }, 200'000));
        EXPECT_EQ(alerts.join('\n').toStdString(), expectedAlerts.join('\n').toStdString());
        // Just the shown alerts are cleared. The expected ones stay for the next run, so a test
        // that goes on with a conversion without alerts has to clear them itself.
        alerts.clear();
    }
    // Converts one file, returns the result and deletes it.
    std::string factsAfter(const Conversion &file)
    {
        run({file});
        // If nothing was made, value(0) is an empty name and the facts come out empty, so the
        // comparison in the test fails without a crash.
        const QString result = path("out/" + filesIn("out").value(0));
        const std::string facts = factsOf(result);
        // The next call takes the first file in "out" again, so an old result must not stay there.
        QFile::remove(result);
        return facts;
    }

    ConversionQueue queue{Text::VideoConverter, Text::VideoConverterError};
    QStringList alerts, expectedAlerts;

private:
    QTemporaryDir m_folder;
    const Installed<AlertAnswers> m_answers{[this](const Alert &alert) {
        // Message and information are joined by a space, so the text of an alert without
        // information ends with one. Some expectations below have that space at their end.
        alerts << alert.message + ' ' + alert.information;
        return AlertAnswer::FirstButton;
    }};
};
}

TEST_F(Converting, VideosGetTheChosenFormat)
{
    using Movie = MovieConversion;
    // These names contain what can be misread: "%d" as a number pattern, the colon as the end of a
    // protocol name and the leading dash as an option.
    const QString source = makeVideo("my film %d: 1.mov"), sound = makeSong("-sound.flac", "-ac 1");
    const QByteArray before = contentOf(source);
    // The small numbers are choices, not measures. In the Mkv case, size 4 turns a width of 320
    // into 640, frame rate 3 gives 30000/1001 and channel choice 1 makes the stereo sound mono.
    const std::pair<MovieConversion, const char *> cases[] = {
        {{.fileFormatWanted = Movie::Mov}, "h264,320,25/1 aac,44100,2 mov_text"},
        {{.fileFormatWanted = Movie::Mp4, .videoCodecWanted = Movie::Hevc},
            "hevc,320,25/1 aac,44100,2 mov_text"},
        {{.fileFormatWanted = Movie::Mkv,
             .videoCodecWanted = Movie::H264,
             .videoSizeWanted = 4,
             .videoBitrateWanted = 3,
             .videoFPSWanted = 3,
             .audioFormatWanted = Movie::AudioToMp3,
             .audioBitrateWanted = 2,
             .audioChannelWanted = 1},
            "h264,640,30000/1001 mp3,44100,1 ass"},
        {{.fileFormatWanted = Movie::Avi,
             .videoCodecWanted = Movie::Hevc,
             .videoBitrateWanted = 2,
             .audioFormatWanted = Movie::AudioToAac},
            "hevc,320,25/1 aac,44100,2"},
        {{.fileFormatWanted = Movie::Mp4,
             .audioFormatWanted = Movie::OtherAudio,
             .replacementAudioFilePath = sound},
            "h264,320,25/1 aac,44100,1"},
        {{.fileFormatWanted = Movie::Srt}, "subrip"},
        {{.fileFormatWanted = Movie::Mp3,
             .videoCodecWanted = Movie::H264,
             .audioFormatWanted = Movie::OtherAudio,
             .replacementAudioFilePath = sound},
            "mp3,44100,2"},
        {{.fileFormatWanted = Movie::M4a}, "aac,44100,2"},
    };
    for (const auto &[wanted, facts] : cases) {
        expectedAlerts.clear();
        // The Mp3 case asks for other audio too, but it makes no film. Its replacement is ignored,
        // as the two channels in its facts show: the replacement has one.
        const bool replacesAudio = wanted.makesFilm() && wanted.audioFormatWanted == Movie::OtherAudio;
        // Avi can't take these subtitles, and a film with replaced sound loses them as well.
        // Tracks are counted from 1 in the order picture, sound, subtitles, hence track 3.
        if (wanted.fileFormatWanted == Movie::Avi || replacesAudio) {
            expectedAlerts << "'my film %d: 1.mov' was converted without some of its parts. "
                              "Subtitles (track 3)";
        }
        EXPECT_EQ(factsAfter(video(source, wanted)), facts) << wanted.fileFormatWanted;
    }
    // EXPECT_EQ would print the bytes of both films on a failure.
    EXPECT_TRUE(contentOf(source) == before);
}

TEST_F(Converting, AVideoWithACoverKeepsAllOfItsNewSoundAndItsMetadata)
{
    writeFile(path("cover.png"), savedAs(quarteredPicture(40, 40), "png"));
    // The cover becomes a second video stream, marked as an attached picture. It comes after
    // picture and sound, which makes it track 3 in the expected alert.
    const QString source = madeByFfmpeg(path("film.mp4"),
        "-i " + makeVideo("bare.mov") + " -i " + path("cover.png")
            + " -map 0:v -map 0:a -map 1 -c copy -disposition:v:1 attached_pic");
    setTags(source, {"-XMP-dc:Creator=Anna"});
    Conversion conversion = video(source,
        {.audioFormatWanted = MovieConversion::OtherAudio,
            .replacementAudioFilePath = makeSong("song.flac")});
    conversion.usesExifTool = true;
    expectedAlerts = {"'film.mp4' was converted without some of its parts. "
                      "Cover picture (track 3)"};
    run({conversion});
    const auto answer = [&](const char *program, const QStringList &options) {
        return platform::runChild(program, options + QStringList{path("out/film.mp4")}, 60'000)
            .output.trimmed();
    };
    // The new sound lasts one second. A cover is a stream with a single picture, so a film that
    // ended with its shortest stream could lose most of the sound.
    EXPECT_GT(
        answer("ffprobe",
            {"-v", "error", "-select_streams", "a", "-show_entries", "stream=duration", "-of", "csv=p=0"})
            .toDouble(),
        0.9);
    EXPECT_EQ(answer("exiftool", {"-s3", "-XMP-dc:Creator"}), "Anna");
}

TEST_F(Converting, AVideoKeepsWhatItsSidecarSays)
{
    const Installed<XmpSidecars> sidecars;
    const QString source = makeVideo("film.mov"), sidecar = path("film.xmp");
    // The extension stored here ties film.xmp to film.mov. That matters once film.mp4 lies beside
    // it, because both films share the base name "film".
    setTags(sidecar, {"-XMP-dc:Description=Grandma dances", "-XMP-photoshop:SidecarForExtension=mov"});
    Conversion conversion = video(source, {.fileFormatWanted = MovieConversion::Mp4});
    conversion.copiesMetadata = true;
    conversion.folder.clear(); // beside the film, which keeps its own
    run({conversion});
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(source, sidecar));
    // film.xmp already belongs to the source, so the sidecar of the copy carries the full name of
    // the new film, including its extension.
    const QString copy = path("film.mp4.xmp");
    EXPECT_TRUE(contentOf(copy).contains("Grandma dances"));
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(path("film.mp4"), copy));
}

TEST_F(Converting, ASongKeepsItsCommentAndTags)
{
    const Installed<XmpSidecars> sidecars;
    const QString source = makeSong("song.flac");
    // Comments need support from the file system, which a temporary folder doesn't have
    // everywhere.
    if (feWriteFinderComment(source, "From tape 12", false) == EOPNOTSUPP)
        GTEST_SKIP() << "the disk can't store comments";
    ASSERT_EQ(feWriteItemTags(source, "oldies\rfamily"), 0);
    Conversion withNotes = song(source, {}), fromCatalog = song(makeSong("other.flac"), {});
    withNotes.copiesMetadata = fromCatalog.copiesMetadata = true;
    // The comment in the file wins over the one handed along, so "outdated" must not appear.
    // other.flac has none of its own and gets "From a stick".
    withNotes.comment = "outdated";
    fromCatalog.comment = "From a stick";
    run({withNotes, fromCatalog});
    EXPECT_EQ(feCopyFinderComment(path("out/song.mp3")), "From tape 12");
    EXPECT_EQ(feCopyItemTags(path("out/song.mp3"), false), "oldies\rfamily");
    EXPECT_EQ(feCopyFinderComment(path("out/other.mp3")), "From a stick");
}

TEST_F(Converting, ANewSoundIsCombinedWithTheLargestPicture)
{
    // The larger picture is the second one, so taking simply the first would give a width of 64.
    // Its odd width of 321 becomes 320, as H.264 in yuv420p needs even sizes.
    const QString source = madeByFfmpeg(path("film.mkv"),
        "-f lavfi -i testsrc=s=64x64:d=1 -f lavfi -i testsrc=s=321x181:d=1 -map 0 -map 1 -c:v ffv1");
    EXPECT_EQ(factsAfter(video(source,
                  {.videoCodecWanted = MovieConversion::H264,
                      .audioFormatWanted = MovieConversion::OtherAudio,
                      .replacementAudioFilePath = makeSong("song.flac")})),
        "h264,320,25/1 aac,44100,1");
}

TEST_F(Converting, AVideoKeepsItsTitleAndDateOnlyIfPeopleWantItsMetadata)
{
    using Movie = MovieConversion;
    const QString source = madeByFfmpeg(path("film.mov"),
        "-i " + makeVideo("bare.mov")
            + " -c copy -metadata title=Morning -metadata creation_time=2019-07-05T14:30:00Z");
    // The four results differ in their suffix, so they don't compete for a name in "out" and can
    // be converted in one run.
    run({video(source, {.fileFormatWanted = Movie::Mp4}), video(source, {.fileFormatWanted = Movie::Mkv}),
        video(source,
            {.fileFormatWanted = Movie::Mov,
                .audioFormatWanted = Movie::OtherAudio,
                .copyMetadata = false,
                .replacementAudioFilePath = makeSong("song.flac")}),
        video(source, {.fileFormatWanted = Movie::M4a, .copyMetadata = false})});
    EXPECT_EQ(titleOf(path("out/film.mp4")), "Morning");
    EXPECT_EQ(titleOf(path("out/film.mkv")), "Morning");
    // ffprobe may add fractions of a second and a time zone after this part.
    EXPECT_TRUE(titleOf(path("out/film.mkv"), "creation_time").startsWith("2019-07-05T14:30:00"));
    EXPECT_EQ(titleOf(path("out/film.mov")), "");
    EXPECT_EQ(titleOf(path("out/film.m4a")), "");
}

TEST_F(Converting, SongsGetTheChosenFormatAndKeepTitleAndCover)
{
    using Song = AudioConversion;
    writeFile(path("cover.png"), savedAs(quarteredPicture(40, 40), "png"));
    const QString source = makeSong(
        "song.flac", "-i " + path("cover.png") + " -map 0 -map 1 -c:v png -disposition:v attached_pic");
    // A cover counts as a video stream: "png,40,90000/1" is its codec and width, followed by a
    // nominal frame rate that says nothing about a speed. No alerts are expected in this loop, so
    // a cover reported as lost would fail it too.
    const std::pair<AudioConversion, const char *> cases[] = {
        {{.fileFormatWanted = Song::Mp3,
             .audioBitrateWanted = 4,
             .audioChannelWanted = 2,
             .audioSampleRateWanted = 48000},
            "mp3,48000,2 png,40,90000/1"},
        {{.fileFormatWanted = Song::M4a}, "aac,44100,1 png,40,90000/1"},
        {{.fileFormatWanted = Song::Alac}, "alac,44100,1 png,40,90000/1"},
        {{.fileFormatWanted = Song::Aiff}, "pcm_s16be,44100,1 png,40,90000/1"},
        {{.fileFormatWanted = Song::Wav}, "pcm_s16le,44100,1 png,40,90000/1"},
        {{.fileFormatWanted = Song::Flac}, "flac,44100,1 png,40,90000/1"},
        {{.fileFormatWanted = Song::Ogg}, "vorbis,44100,1 png,40,90000/1"},
    };
    for (const auto &[wanted, facts] : cases)
        EXPECT_EQ(factsAfter(song(source, wanted)), facts) << wanted.fileFormatWanted;
    // Caf has no place for the cover, so the sound is converted alone and the loss is reported.
    expectedAlerts = {"'song.flac' was converted without some of its parts. Cover picture (track 2)"};
    EXPECT_EQ(factsAfter(song(source, {.fileFormatWanted = Song::Caf})), "pcm_s16be,44100,1");
    expectedAlerts.clear();

    const auto withCover = [&](const QString &codec) {
        return makeSong(codec + ".mp3",
            "-i " + path("cover.png") + " -map 0 -map 1 -disposition:v attached_pic -c:v " + codec);
    };
    const QString photo = withCover("mjpeg"), drawing = withCover("gif");
    // A JPEG cover is taken over as it is, while a GIF has to come out as PNG in each of these
    // formats.
    for (const int format : {Song::Mp3, Song::M4a, Song::Flac}) {
        EXPECT_THAT(factsAfter(song(photo, {.fileFormatWanted = format})), testing::HasSubstr("mjpeg"));
        EXPECT_THAT(factsAfter(song(drawing, {.fileFormatWanted = format})), testing::HasSubstr("png"));
    }

    // An Ogg file keeps its title with the sound stream, so copying just the tags of the file
    // itself would lose it.
    const QString ogg = makeSong("tagged.ogg");
    run({song(source, {.fileFormatWanted = Song::M4a}), song(ogg, {}),
        song(makeSong("bare.ogg"), {.copyMetadata = false})});
    EXPECT_EQ(titleOf(path("out/song.m4a")), "Morning");
    EXPECT_EQ(titleOf(path("out/tagged.mp3")), "Morning");
    EXPECT_EQ(titleOf(path("out/bare.mp3")), "");
}

TEST_F(Converting, SongsKeepTheirBitDepthAndTags)
{
    using Song = AudioConversion;
    // The source is named song.flac in each case, even where "-f" makes it a Wav or Mp3 file, so
    // the content has to decide and not the name. FLAC made from s32 samples holds 24 bits, hence
    // pcm_s24. 8 bits are widened to 16, and Mp3, which has no bit depth of its own, gives 16 as
    // well.
    const struct {
        const char *options;
        AudioConversion wanted;
        const char *codec;
    } cases[] = {
        {"-c:a flac -sample_fmt s32", {.fileFormatWanted = Song::Wav}, "pcm_s24le"},
        {"-c:a flac -sample_fmt s32", {.fileFormatWanted = Song::Aiff}, "pcm_s24be"},
        {"-c:a flac -sample_fmt s32", {.fileFormatWanted = Song::Caf}, "pcm_s24be"},
        {"-c:a pcm_s32le -f wav", {.fileFormatWanted = Song::Aiff}, "pcm_s32be"},
        {"-c:a pcm_f32le -f wav", {.fileFormatWanted = Song::Wav}, "pcm_f32le"},
        {"-c:a pcm_u8 -f wav", {.fileFormatWanted = Song::Caf}, "pcm_s16be"},
        {"-c:a libmp3lame -f mp3", {.fileFormatWanted = Song::Wav}, "pcm_s16le"},
    };
    for (const auto &[options, wanted, codec] : cases) {
        const QString source = makeSong("song.flac", options);
        run({song(source, wanted)});
        const QString result = path("out/" + filesIn("out").value(0));
        EXPECT_EQ(factsOf(result), codec + std::string(",44100,1")) << options;
        EXPECT_EQ(titleOf(result), "Morning") << options;
        QFile::remove(result);
    }
    run({song(makeSong("song.flac", "-metadata composer=Anna"), {.fileFormatWanted = Song::Wav})});
    EXPECT_EQ(
        platform::runChild("exiftool", {"-s3", "-Composer", path("out/song.wav")}, 60'000).output.trimmed(),
        "Anna");
}

TEST_F(Converting, AVideoKeepsAllTracksThatItsNewFormatSupports)
{
    using Movie = MovieConversion;
    // The text needn't be a font, since the attachment is recognized by the mimetype that is set
    // below.
    writeFile(path("letters.ttf"), "a font");
    writeFile(path("cover.png"), savedAs(quarteredPicture(40, 40), "png"));
    // Seven tracks result: the picture, German sound in WavPack, English sound in AAC titled
    // "Comments", French subtitles, forced German subtitles, a font and a cover.
    const QString source = madeByFfmpeg(path("film.mkv"),
        "-i " + makeVideo("bare.mov")
            + " -map 0:v -map 0:a -map 0:a -map 0:s -map 0:s -c:v copy -c:a:0 wavpack"
            + " -c:a:1 aac -c:s srt -metadata:s:a:0 language=ger -metadata:s:a:1 language=eng"
            + " -metadata:s:a:1 title=Comments -metadata:s:s:0 language=fre -metadata:s:s:1 language=ger"
            + " -disposition:s:0 0 -disposition:s:1 forced -attach " + path("letters.ttf")
            + " -metadata:s:t:0 mimetype=application/x-truetype-font -attach " + path("cover.png")
            + " -metadata:s:t:1 mimetype=image/png");
    // Each track gives one line with codec, forced, attached picture and then those tags that
    // exist. "subrip|1|0|ger" is a forced German subtitle that is no picture.
    const auto tracksOfResult = [&](const QString &name) {
        const QStringList arguments = {"-v", "error", "-show_entries",
            "stream=codec_name:stream_disposition=forced,attached_pic:stream_tags=language,title,handler_"
            "name",
            "-of", "compact=p=0:nk=1", path(name)};
        return platform::runChild("ffprobe", arguments, 60'000).output.trimmed().toStdString();
    };
    // Languages and track titles stay even without copyMetadata, since people need them to choose
    // a track.
    run({video(source, {.fileFormatWanted = Movie::Mkv, .copyMetadata = false})});
    EXPECT_EQ(tracksOfResult("out/film.mkv"),
        "h264|0|0\nwavpack|0|0|ger\naac|0|0|eng|Comments\nsubrip|0|0|fre\nsubrip|1|0|ger\nttf|0|0\npng|0|1");
    // Mp4 takes neither the WavPack sound nor the font. The English sound, both subtitles, now as
    // mov_text, and the cover remain.
    expectedAlerts = {"'film.mkv' was converted without some of its parts. "
                      "Audio (German)\nAttached files (letters.ttf)"};
    run({video(source, {.videoCodecWanted = Movie::H264})});
    // "und" stands for an undetermined language: the picture had none.
    EXPECT_EQ(tracksOfResult("out/film.mp4"),
        "h264|0|0|und|VideoHandler\naac|0|0|eng|Comments\nmov_text|0|0|fre|SubtitleHandler\n"
        "mov_text|1|0|ger|SubtitleHandler\npng|0|1");
}

TEST_F(Converting, MatroskaVideosKeepTheirPictureInAviAndTheirLanguageInMov)
{
    const auto factOf = [&](const char *suffix, const QString &fact, const QString &track) {
        const QStringList arguments = {"-v", "error", "-count_frames", "-select_streams", track,
            "-show_entries", fact, "-of", "csv=p=0", path("out/film.") + suffix};
        return platform::runChild("ffprobe", arguments, 60'000).output.trimmed().toStdString();
    };
    for (const char *codec : {"libx264", "libx265"}) {
        const QString source = madeByFfmpeg(path("film.mkv"),
            "-f lavfi -i testsrc=s=64x64:r=25:d=1 -f lavfi -i sine=d=1 -pix_fmt yuv420p -c:v "
                + QString(codec) + " -c:a aac -metadata:s:a:0 language=fre");
        run({video(source, {.fileFormatWanted = MovieConversion::Avi}),
            video(source, {.fileFormatWanted = MovieConversion::Mov})});
        // Matroska stores H.264 and H.265 with length prefixes, while Avi expects start codes, so
        // a careless copy can have the right size and still not play. Counting makes ffprobe
        // decode the frames: one second at 25 per second has to give 25.
        EXPECT_EQ(factOf("avi", "stream=nb_read_frames", "v"), "25") << codec;
        // French has two codes of three letters. The source says "fre", and the Mov file has to
        // say "fra".
        EXPECT_EQ(factOf("mov", "stream_tags=language", "a"), "fra") << codec;
        // The next codec makes files with the same names, which must not meet the old ones.
        // conversion() creates the folder again.
        QDir(path("out")).removeRecursively();
    }
}

TEST_F(Converting, AVideoShotUprightStaysUprightInAvi)
{
    const QString upright =
        madeByFfmpeg(path("film.mp4"), "-f lavfi -i testsrc=s=64x48:d=0.2 -c:v libx264 -pix_fmt yuv420p");
    // This changes a note in the file and leaves the pictures at 64x48. Avi has no such note, so
    // the pictures themselves have to be turned, which makes the new film 48 wide.
    setTags(upright, {"-Rotation=90"});
    EXPECT_EQ(factsAfter(video(upright, {.fileFormatWanted = MovieConversion::Avi})), "h264,48,25/1");
}

TEST_F(Converting, H264HasTheColorsThatEveryPlayerShows)
{
    using Movie = MovieConversion;
    const QString song = makeSong("song.flac");
    // The letters are options of zscale: transfer, primaries and matrix. Each case stores the same
    // color in another way, and the second one also replaces the sound, so that the colors are
    // checked on that path too.
    const std::pair<const char *, Movie::AudioFormat> cases[] = {
        {"t=bt709:p=bt709:m=bt709", Movie::SameAudio},
        {"t=smpte2084:p=bt2020:m=bt2020nc:npl=203", Movie::OtherAudio}, // PQ
        {"t=arib-std-b67:p=bt2020:m=bt2020nc:npl=203", Movie::SameAudio}, // HLG
    };
    for (const auto &[colors, audio] : cases) {
        // 0xC86432 is red 200, green 100, blue 50, the values compared at the end. The odd size
        // and the 10 bits without reduced color resolution don't fit yuv420p, so the picture has
        // to be converted in any case.
        const QString source = madeByFfmpeg(path("film.mkv"),
            "-f lavfi -i color=0xC86432:s=63x65:d=0.2 -f lavfi -i sine=d=0.2 -c:v libx264 -vf format=gbrp,"
            "setparams=color_primaries=bt709:color_trc=bt709:colorspace=gbr,zscale="
                + QString(colors) + ",format=yuv444p10le");
        run({video(source,
            {.videoCodecWanted = Movie::H264,
                .audioFormatWanted = audio,
                .replacementAudioFilePath = song})});
        const QString result = path("out/film.mp4");
        const auto answer = [&](const char *program, const QStringList &arguments) {
            return platform::runChild(program, QStringList{"-v", "error", "-i", result} + arguments, 60'000)
                .output;
        };
        EXPECT_TRUE(
            answer("ffprobe", {"-show_entries", "stream=codec_type,pix_fmt,color_transfer", "-of", "csv=p=0"})
                .startsWith("video,yuv420p,bt709\naudio"))
            << colors;
        // Takes the first frame as a PNG through the pipe and looks at a pixel near its center,
        // away from the edges.
        const QColor shown =
            QImage::fromData(answer("ffmpeg", {"-frames:v", "1", "-c:v", "png", "-f", "image2pipe", "-"}))
                .pixelColor(30, 30);
        // Conversion and compression round the values, so each channel may be off by up to 9. HDR
        // values that were merely relabeled as bt709 would be noticeably off.
        EXPECT_TRUE(std::abs(shown.red() - 200) < 10 && std::abs(shown.green() - 100) < 10
            && std::abs(shown.blue() - 50) < 10)
            << colors << ' ' << qPrintable(shown.name());
        QFile::remove(result);
    }
}

TEST_F(Converting, AFailureIsReportedLeavesNothingAndDoesNotStopTheNextFile)
{
    using Movie = MovieConversion;
    const QString silent = madeByFfmpeg(path("silent.mp4"), "-f lavfi -i testsrc=s=64x64:d=0.2");
    writeFile(path("damaged.mov"), "no video at all");
    expectedAlerts = {"'silent.mp4' could not be converted. It has no subtitles."};
    run({video(silent, {.fileFormatWanted = Movie::Srt})});
    expectedAlerts = {"'damaged.mov' could not be converted. It is damaged, or not the type of file that its "
                      "name suggests."};
    // The damaged file comes first, so the one after it shows that the queue goes on after a
    // failure.
    run({video(path("damaged.mov"), {}), video(silent, {})});
    expectedAlerts = {
        "'cut.ogg' could not be converted. It is damaged, or not the type of file that its name suggests."};
    // 300 bytes are enough to begin like an Ogg file but not to hold the song.
    writeFile(path("cut.ogg"), contentOf(makeSong("whole.ogg")).first(300));
    run({song(path("cut.ogg"), {})});
    Conversion intoSystem = video(silent, {});
    intoSystem.folder = "/sys"; // even root can't write there
    expectedAlerts = {"'silent.mp4' could not be converted. " + resultText(Result::NoWritePermission)};
    run({intoSystem});
    // Of all these conversions, just the one queued behind the damaged film succeeded. Anything
    // else here would be a leftover of a failure.
    EXPECT_EQ(filesIn("out"), QStringList("silent.mp4"));
}

// A damaged file and a damaged disk look the same to ffmpeg.
TEST_F(Converting, AVideoThatEndsEarlyIsConvertedUnlessItsDiskCannotBeRead)
{
    // Replaces the file layer of the whole process for as long as the object exists, and then
    // takes itself out again.
    struct DamagedDisk : platform::FileLayer {
        DamagedDisk() { platform::setFileLayer(this); }
        ~DamagedDisk() override { platform::setFileLayer(nullptr); }
        ssize_t pread(int file, void *data, size_t length, off_t offset) override
        {
            const ssize_t count = FileLayer::pread(file, data, length, offset);
            // Data that exists is passed on. The end of the file, where pread returns 0, becomes
            // an input/output error instead, so a file that was cut looks like one on an
            // unreadable disk.
            if (count > 0)
                return count;
            errno = EIO; // where the rest should be
            return -1;
        }
    };
    // faststart moves the index to the front. Without it, the index would be in the third that is
    // cut off and the film couldn't be opened at all.
    const QString whole = madeByFfmpeg(path("whole.mp4"),
        "-f lavfi -i testsrc=s=320x180:r=25:d=2 -c:v libx264 -pix_fmt yuv420p -movflags +faststart");
    const QByteArray content = contentOf(whole);
    writeFile(path("cut.mp4"), content.first(content.size() * 2 / 3));
    expectedAlerts = {"'cut.mp4' is incomplete or damaged, so only a part of it was converted. "};
    EXPECT_EQ(factsAfter(video(path("cut.mp4"), {})), "h264,320,25/1");
    // An Avi file has its index at the end, so the half that is kept has none, and its pictures
    // must still be found.
    const QByteArray avi =
        contentOf(madeByFfmpeg(path("whole.avi"), "-f lavfi -i testsrc=s=320x180:r=25:d=2 -c:v mpeg4"));
    writeFile(path("cut.avi"), avi.first(avi.size() / 2));
    expectedAlerts = {"'cut.avi' is incomplete or damaged, so only a part of it was converted. "};
    EXPECT_EQ(factsAfter(video(path("cut.avi"), {})), "mpeg4,320,25/1");

    // Begins after the files above were written and lasts until the end of the test. The same film
    // that was partly converted before now has to fail.
    const DamagedDisk disk;
    expectedAlerts = {"'cut.mp4' could not be converted. " + resultText(EIO)};
    run({video(path("cut.mp4"), {})});
    EXPECT_EQ(filesIn("out"), QStringList());
}

// ffmpeg converts what is there and reports no error.
TEST_F(Converting, PeopleLearnWhichSongsAreIncomplete)
{
    QList<Conversion> songs;
    for (const QString name : {"cut.wav", "cut.flac", "cut.mp3", "damaged.flac", "unwritten.mp3",
             "whole.flac", "silent end.caf", "silent end.wav"}) {
        const QString form = name == "silent end.wav" ? " -rf64 always" : "";
        // Noise hardly compresses, so a share of the bytes is about the same share of the time,
        // even in FLAC.
        QByteArray content = contentOf(madeByFfmpeg(path(name), "-f lavfi -i anoisesrc=d=10" + form));
        // Here the zeros are real silence, roughly 10,000 samples of 16 bits. They must not be
        // mistaken for a part that was never written, so no alert names these two songs.
        if (name.startsWith("silent"))
            std::fill(content.end() - 20'000, content.end(), '\0');
        // 45 percent of 10 seconds are 4.5, which the alert shows as 0:04.
        if (name.startsWith("cut"))
            content.truncate(content.size() * 45 / 100);
        // The damage lies in the middle and covers roughly 3 of the 10 seconds, so sound follows
        // it again and about 7 are left.
        if (name.startsWith("damaged"))
            std::fill_n(content.begin() + content.size() / 2, 300'000, 'x');
        // The size is right, but the second half is empty, as after a copy that was interrupted. 5
        // seconds remain.
        if (name.startsWith("unwritten"))
            std::fill(content.begin() + content.size() / 2, content.end(), '\0');
        writeFile(path(name), content);
        songs << song(path(name), {});
        // This is the length that the new file is measured against, the "0:10" in the alert.
        songs.last().seconds = 10;
    }
    // One alert sums up the whole batch and lists the songs in the order of the queue. The
    // complete song and the two with a silent end are missing from it.
    expectedAlerts = {"5 files are incomplete or damaged, so only parts of them were converted. "
                      "cut.wav: The new file lasts 0:04 instead of 0:10.\n"
                      "cut.flac: The new file lasts 0:04 instead of 0:10.\n"
                      "cut.mp3: The new file lasts 0:04 instead of 0:10.\ndamaged.flac: The new file lasts "
                      "0:07 instead of 0:10.\nunwritten.mp3: The new file lasts 0:05 instead of 0:10."};
    run(songs);
}

// In this case, ffmpeg reports an error but exits with 0.
TEST_F(Converting, AFileThatDoesNotFitOnTheDiskIsAFailure)
{
    const QString source = makeSong("song.wav");
    // Writing beyond the limit sends SIGXFSZ, which ends a process by default. If it is ignored,
    // the write fails with "File too large" instead. Child processes inherit both the ignored
    // signal and the limit.
    const auto tooLong = std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual = {};
    ASSERT_EQ(::getrlimit(RLIMIT_FSIZE, &usual), 0);
    // Just the soft limit is lowered, to 2000 bytes. The hard limit stays, because a process
    // without privileges couldn't raise it again.
    const rlimit small = {2000, usual.rlim_max};
    ASSERT_EQ(::setrlimit(RLIMIT_FSIZE, &small), 0);
    queue.add({song(source, {})});
    // Waits for the alert itself instead of using run(), so that the limit, which applies to the
    // whole test process, is lifted before anything is compared.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !alerts.isEmpty(); }, 60'000));
    ::setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, tooLong);
    EXPECT_TRUE(alerts.value(0).contains("song.wav") && alerts.value(0).contains("File too large"))
        << qPrintable(alerts.value(0));
    EXPECT_EQ(filesIn("out"), QStringList());
}

TEST_F(Converting, AUsedNameIsReplacedByOneWithTheDateBesideTheSource)
{
    const QString song1 = makeSong("song.wav");
    const AudioConversion toWav = {.fileFormatWanted = AudioConversion::Wav};
    Conversion beside = song(song1, toWav);
    beside.folder = QString();
    // The first two go beside the source, where song.wav is the source itself, so both get a name
    // with the date. The third becomes out/song.wav. The fourth finds that name taken and goes
    // beside the source as well, which makes four files there and one in "out".
    run({beside, beside, song(song1, toWav), song(song1, toWav)});
    EXPECT_EQ(filesIn("out"), QStringList("song.wav"));
    // The date is optional, so that the source matches too. The digit at the end tells apart files
    // made within the same second.
    const QStringList files = filesIn("").filter(
        QRegularExpression(R"(^song( - \d{4}-\d\d-\d\d \d\d\.\d\d\.\d\d [+-]\d{4}( \d)?)?\.wav$)"));
    EXPECT_EQ(files.size(), 4) << qPrintable(filesIn("").join('\n'));

    // 251 letters and ".wav" make 255, the longest name that common Linux file systems accept.
    // ".flac" is one character longer, so one letter has to go: 250 + 5 = 255.
    const QString longest = path(QString(251, 'x') + ".wav");
    ASSERT_TRUE(QFile::copy(song1, longest));
    run({song(longest, {.fileFormatWanted = AudioConversion::Flac})});
    EXPECT_EQ(filesIn("out").value(1), QString(250, 'x') + ".flac");
}

TEST_F(Converting, AUsedNameIsReplacedInTheChosenFolderIfTheSourceIsOnAReadOnlyDisk)
{
    QDir().mkpath(path("disc"));
    const QString disc = path("disc"), source = makeSong("disc/song.wav");
    // The folder is mounted onto itself first, because a single folder can be made read-only just
    // as a mount of its own. The song has to be in it before that. Without private mounts, neither
    // call is made.
    if (!hasPrivateMounts() || ::mount(disc.toUtf8(), disc.toUtf8(), nullptr, MS_BIND, nullptr) != 0
        || ::mount(nullptr, disc.toUtf8(), nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) != 0)
        GTEST_SKIP() << "cannot mount";
    const Conversion toFlac = song(source, {.fileFormatWanted = AudioConversion::Flac});
    run({toFlac, toFlac});
    // The second file finds song.flac taken and can't be written beside its source, so it gets
    // another name in "out".
    EXPECT_EQ(filesIn("out").size(), 2);
    // The temporary folder can't be removed while the mount is there. MNT_DETACH takes it away
    // even if something still uses it.
    EXPECT_EQ(::umount2(disc.toUtf8(), MNT_DETACH), 0);
}

TEST_F(Converting, ANameThatACardRefusesIsChanged)
{
    const Conversion trip = song(makeSong("Trip: 1.2.wav"), {.fileFormatWanted = AudioConversion::Flac});
    // Comes after the song is made, since its name has the colon that the card refuses. Just the
    // colon is replaced, and the dot in "1.2" must not be taken for the start of the suffix.
    OtherFileSystem card;
    card.acceptsAllNames = false;
    run({trip});
    EXPECT_EQ(filesIn("out"), QStringList("Trip; 1.2.flac"));
}

TEST_F(Converting, CancelingEndsAHangingFfmpegAndTheNextBatchRuns)
{
    // anullsrc gives silence without end, and "-re" reads it at normal speed, so the file grows
    // slowly until ffmpeg is stopped.
    const QStringList endless = {"-v", "quiet", "-re", "-f", "lavfi", "-i", "anullsrc"};
    const QString source = makeSong("song.wav");
    queue.add({conversion("endless.wav", "wav",
                   [&](const QString &) {
                       return ConversionOrder{{}, endless};
                   }),
        song(source, {})});
    // Once a file exists, ffmpeg is running, so the cancellation meets a live process and not one
    // that is yet to start.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !filesIn("out").isEmpty(); }, 60'000));
    EXPECT_EQ(multiProgressStates().value(0).prompt, "endless.wav");
    multiProgressStopProgress(multiProgressStates().value(0).id);
    run({song(source, {.fileFormatWanted = AudioConversion::Ogg})});
    // Canceling ended the whole batch: neither the unfinished endless.wav nor a result of the song
    // queued behind it is here.
    EXPECT_EQ(filesIn("out"), QStringList("song.ogg"));

    // A server that doesn't answer when ffprobe asks it for the film.
    std::promise<void> answer;
    // Atomic because the order is asked for on another thread, while this one keeps polling.
    std::atomic<bool> isAsked = false;
    // A shared future can be copied along with the lambda, which a plain one can't.
    const std::shared_future<void> answered(answer.get_future());
    queue.add({conversion("away.wav", "wav", [&isAsked, answered](const QString &) {
        isAsked = true;
        answered.wait();
        return ConversionOrder();
    })});
    ASSERT_TRUE(QTest::qWaitFor([&] { return isAsked.load(); }, 60'000));
    multiProgressStopProgress(multiProgressStates().value(0).id);
    // The canceled order is still blocked at this point, so the new batch must be able to run
    // without waiting for it.
    run({song(source, {.fileFormatWanted = AudioConversion::Flac})});
    EXPECT_EQ(filesIn("out"), QStringList({"song.flac", "song.ogg"}));
    // Lets the blocked order return at last.
    answer.set_value();
}

// Then people with one drive can exchange the discs.
TEST_F(Converting, AFileIsOnlyLookedForWhenThoseBeforeItAreConverted)
{
    const AudioConversion toFlac = {.fileFormatWanted = AudioConversion::Flac};
    Conversion first = song(makeSong("1.wav"), toFlac), second = song(makeSong("2.wav"), toFlac),
               gone = first;
    // Emptying the source leaves find as the one way to the file. The check inside it runs at the
    // moment of the search, when 1.flac has to be finished and nothing else may have been started.
    second.find = [this, source = std::exchange(second.source, {})] {
        EXPECT_EQ(filesIn("out"), QStringList("1.flac"));
        return source;
    };
    // An empty path means that the file wasn't found. The alert then uses the name kept in the
    // Conversion, here that of the first song.
    gone.find = [] { return QString(); };
    expectedAlerts = {"'1.wav' could not be converted. " + resultText(Result::FileNotFound)};
    run({first, second, gone});
    EXPECT_EQ(filesIn("out"), QStringList({"1.flac", "2.flac"}));
}

TEST(TimeStamps, CountWholeSeconds)
{
    // 1:23.45 is 60 + 23 = 83, with the fraction dropped, and 10:00:01 is 10 * 3600 + 1 = 36001.
    // Text that isn't a complete stamp gives 0, even "00:01:2", which lacks one digit.
    const std::pair<const char *, quint32> cases[] = {
        {"00:01:23.45", 83}, {"10:00:01", 36001}, {"N/A", 0}, {"", 0}, {"00:01:2", 0}};
    for (const auto &[stamp, seconds] : cases)
        EXPECT_EQ(secondsFromTimeStamp(stamp), seconds) << stamp;
}
