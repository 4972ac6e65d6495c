/*
 * Makes small videos with ffmpeg and checks the pictures, sizes and facts that are read back from
 * them. Two sources come up again and again: colored quarters show how a frame is turned, and a
 * clock that gets brighter tells its time by timeShownBy(). Preferences are changed with prefer()
 * in the middle of a test, so the same file can give other results after such a line.
 */
#include "metadata/movies/videos.h"

#include "metadata/client/ffmpegconnector.h"
#include "metadata/client/moviegenerators.h"
#include "metadata/movies/minicontactsheet.h"

TEST_F(Videos, StillsAreUprightAndHaveTheShapeOfTheVideo)
{
    const QString plain = video("plain.mp4", quarters(128, 64) + "-c:v mpeg4");
    for (const char *angle : {"90", "180", "270"}) {
        const QString turned = video("turned.mp4", "-i " + plain + " -c copy");
        setTags(turned, {QString("-Rotation=") + angle});
        const QImage theirs(video("frame.png", "-i " + turned + " -frames:v 1"));
        const ReadVideo read(turned);
        // If neither side turned the frame, both would show "rgbw" and the comparison below would
        // prove nothing.
        EXPECT_NE(quarterColors(theirs), "rgbw");
        EXPECT_EQ(quarterColors(read.still), quarterColors(theirs)) << angle;
        EXPECT_EQ(read.size(), theirs.size());
        EXPECT_EQ(read.still.size(), theirs.size());
    }
    // The pixels aren't square: 576 lines at 16:9 are 576 * 16 / 9 = 1024 wide, though 720 are
    // stored. The still fits into ReadVideo's default of 128, which leaves 72 lines.
    for (const char *name : {"wide.mp4", "wide.mov", "wide.mkv", "wide.vob"}) {
        const ReadVideo read(video(name, quarters(720, 576) + "-frames:v 3 -c:v mpeg2video -aspect 16:9"));
        EXPECT_EQ(read.size(), QSize(1024, 576)) << name;
        EXPECT_EQ(read.still.size(), QSize(128, 72)) << name;
    }
}

TEST_F(Videos, StillsHaveTheColorsThatTheVideoDeclares)
{
    // Each entry first completes the scale filter and then declares the same colors for the
    // stream. For this color the luma is about 130 by BT.601 but 149 by BT.709, so a wrong matrix
    // misses by more than 5.
    for (const char *colors :
        {"bt601:out_range=tv -colorspace smpte170m", "bt709:out_range=tv -colorspace bt709",
            "bt709:out_range=pc -colorspace bt709 -color_range pc"}) {
        const ReadVideo read(video("a.mkv",
            QString("-f lavfi -i color=0x20C040:s=256x144:d=0.1,format=rgb24 -c:v ffv1 -pix_fmt yuv420p -vf "
                    "scale=out_color_matrix=")
                + colors));
        ASSERT_FALSE(read.still.isNull());
        const QColor color = read.still.pixelColor(20, 20);
        EXPECT_NEAR(color.red(), 0x20, 5) << colors;
        EXPECT_NEAR(color.green(), 0xC0, 5) << colors;
        EXPECT_NEAR(color.blue(), 0x40, 5) << colors;
    }
}

TEST_F(Videos, AStillMayBeTheKeyFrameBeforeItsTimeButNotTheFirst)
{
    // Six seconds are 150 frames, fewer than x264 puts between key frames by default, so only the
    // first is one. With -g 50 they are at 0, 2 and 4 seconds. Scene detection is off because it
    // could add others.
    const QString oneKey = video("one.mp4", clock() + "-c:v libx264 -sc_threshold 0");
    const QString manyKeys = video("many.mkv", clock() + "-c:v libx264 -sc_threshold 0 -g 50");
    EXPECT_NEAR(timeShownBy(ReadVideo(oneKey).still), 0.6, 0.15);
    EXPECT_NEAR(timeShownBy(ReadVideo(manyKeys).still), 0.6, 0.15);
    // Half of the video is at 3 s. The second file may give its key frame at 2 s, but the first
    // has only the one at the start, so it has to be decoded up to 3 s.
    prefer("MovieStillFrame", 50);
    EXPECT_NEAR(timeShownBy(ReadVideo(oneKey).still), 3, 0.15);
    EXPECT_NEAR(timeShownBy(ReadVideo(manyKeys).still), 2, 0.15);
    // 41 percent of 6 s is 2.46 s, with frames at 2.44 and 2.48 s around it.
    prefer("MovieStillFrame", 41); // between two frames, both of them key frames
    EXPECT_NEAR(timeShownBy(ReadVideo(video("all.avi", clock() + "-c:v mjpeg")).still), 2.44, 0.15);
    prefer("MovieStillFrame", 150);
    EXPECT_NEAR(timeShownBy(ReadVideo(oneKey).still), 0.6, 0.15);
}

TEST_F(Videos, FramesAreFromTheRightTimeInEveryContainer)
{
    const char *const suffixes[] = {"mp4", "mkv", "ts", "flv", "avi", "mpg", "m2v", "wmv", "mxf", "dv"};
    QString outputs;
    // One run writes all files from the same source. The first four suffixes get H.264, and dv
    // gets a frame size that its format allows.
    for (int i = 0; const char *suffix : suffixes)
        outputs += QString("%1 -g 60 %2.%3 ")
                       .arg(i++ < 4                      ? "-c:v libx264"
                               : suffix == QString("dv") ? "-s 720x576"
                                                         : "-q:v 2",
                           path("a"), suffix);
    madeByFfmpeg("-", clock() + outputs + "-f null");
    for (const char *suffix : suffixes) {
        // Key frames are at most 60 frames or 2.4 s apart, so 2.3 may be far behind one, and 5.9
        // is close to the last frame at 5.96 s.
        for (const double time : {0.0, 1.0, 2.3, 3.5, 5.9}) {
            const QImage frame = QImage::fromData(movieFrame(path("a.") + suffix, time, 0));
            EXPECT_NEAR(timeShownBy(frame), time, 0.15) << suffix;
        }
    }
}

// A video that was cut without reencoding starts with frames from before the cut, from the last key frame on.
TEST_F(Videos, ACutVideoStartsWhereItWasCut)
{
    // The only key frame is at 0, so the copy has to contain the 1.5 s before the cut too. Time 3
    // in the cut video is 4.5 on the clock.
    const QString whole = video("whole.mp4", clock() + "-c:v libx264 -sc_threshold 0");
    const QString cut = video("cut.mp4", "-ss 1.5 -i " + whole + " -c copy");
    for (const double time : {0.0, 1.0, 3.0})
        EXPECT_NEAR(timeShownBy(QImage::fromData(movieFrame(cut, time, 0))), 1.5 + time, 0.15);
}

TEST_F(Videos, ACoverReplacesTheStillUnlessPeopleSayOtherwise)
{
    // The cover has another shape than the video's 64 by 48, so the size alone tells which of them
    // became the still.
    quarteredPicture(80, 120).save(path("cover.jpg"));
    const QString videos[] = {
        video("a.mp4",
            clock() + "-i " + path("cover.jpg") + " -map 0 -map 1 -c:v:1 copy -disposition:v:1 attached_pic"),
        video("a.mkv", clock() + "-attach " + path("cover.jpg") + " -metadata:s:t mimetype=image/jpeg")};
    for (const QString &file : videos) {
        EXPECT_EQ(ReadVideo(file).still.size(), QSize(80, 120));
        EXPECT_EQ(ReadVideo(file).size(), QSize(64, 48));
    }
    prefer("ignoreVideoCoverArt", 1);
    for (const QString &file : videos)
        EXPECT_EQ(ReadVideo(file).still.size(), QSize(64, 48));
}

TEST_F(Videos, AContactSheetShowsFourTimes)
{
    const QString mp4 = video("a.mp4", clock() + "-c:v libx264 -sc_threshold 0");
    const QString mkv = video("a.mkv", "-i " + mp4 + " -c copy");
    for (const QImage &sheet : {ReadVideo(mp4, 1024, 1).still, ReadVideo(mkv, 512, 1).still}) {
        EXPECT_EQ(sheet.size(), QSize(136, 102));
        for (int i = 0; const double time : {0, 2, 3, 5}) {
            // The frames run from left to right, then down. For i = 2 the point is 0.2, 0.7 in the
            // lower left frame, which shows 3 s.
            EXPECT_NEAR(timeShownBy(sheet, {0.2 + i % 2 * 0.5, 0.2 + i / 2 * 0.5}), time, 0.2);
            ++i;
        }
    }
    // 512 is enough for a sheet from the mkv but not from the mp4, and 4 s are too short for one.
    // Both cases fall back to the plain still.
    EXPECT_EQ(ReadVideo(mp4, 512, 1).still.size(), QSize(64, 48));
    EXPECT_EQ(ReadVideo(video("short.mkv", clock() + "-t 4"), 1024, 1).still.size(), QSize(64, 48));

    // Four full frames would take 3840 by 2160, so the sheet is scaled down in the same shape. One
    // empty frame is enough to get no sheet.
    const TimedFrame large{quarteredPicture(1920, 1080)};
    EXPECT_EQ(miAVBuildMiniContactSheet({large, large, large, large}).size(), QSize(1024, 576));
    EXPECT_TRUE(miAVBuildMiniContactSheet({large, large, {}, large}).isNull());
    EXPECT_EQ(movieTimeText(3725), "1:02:05");
}

TEST_F(Videos, TheGeneratorAsksGlintwick)
{
    const QString file =
        video("a.mov", clock() + "-f lavfi -i anullsrc=d=6 -c:v libx264 -timecode 00:57:36:15");
    TavMovieThumbnailGenerator engine;
    ASSERT_EQ(engine.setupEngineForFile(file), 0);
    EXPECT_NEAR(engine.movieDurationinSeconds(), 6, 0.05);
    EXPECT_EQ(engine.movieSize(), QSize(64, 48));
    EXPECT_EQ(engine.fps(), 25);
    EXPECT_EQ(QStringList({engine.videoCodecString(), engine.audioCodecString(),
                  engine.numAudioChannelsString(), engine.timecodeString()}),
        QStringList({"H.264", "AAC", "2 channels", "00:57:36.15"}));
    ASSERT_TRUE(engine.canReallyGetAThumbnail());
    const QImage frame = engine.movieThumbnailAtSeconds(4.5, {32, 32});
    EXPECT_EQ(frame.size(), QSize(32, 24));
    EXPECT_NEAR(timeShownBy(frame), 4.5, 0.15);
    EXPECT_EQ(engine.shutDownEngine(), 0);

    // The bytes are the same, so only the suffix can rule out the thumbnail.
    QFile::copy(file, path("a.braw"));
    ASSERT_EQ(engine.setupEngineForFile(path("a.braw")), 0);
    EXPECT_FALSE(engine.canReallyGetAThumbnail());
    EXPECT_EQ(engine.setupEngineForFile(video("sound.mp4", "-f lavfi -i anullsrc=d=1")), -13);

    EXPECT_TRUE(engine.canOpenFileWithSuffix("MXF"));
    prefer("tryToPlayMXF", 0);
    EXPECT_FALSE(engine.canOpenFileWithSuffix("mxf"));
}

TEST_F(Videos, PeoplesOwnFfmpegComesFirst)
{
    EXPECT_FALSE(ffmpegConnector(path({})).isPeoplesOwn());
    // The link leads to the ffmpeg that is used without it, so only the place where it is found
    // differs.
    ASSERT_TRUE(QFile::link(ffmpegConnector(path({})).ffmpegPath(), path("ffmpeg")));
    const ffmpegConnector own(path({}));
    EXPECT_TRUE(own.isPeoplesOwn());
    const QString file = video("a.avi", quarters());
    EXPECT_EQ(quarterColors(own.getOnlyThumbnailFor(file, "avi")), "rgbw");
    EXPECT_TRUE(own.getOnlyThumbnailFor(file, "flv").isNull());
}
