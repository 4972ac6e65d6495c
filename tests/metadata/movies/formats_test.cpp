/*
 * Makes short videos, mostly with ffmpeg, reads them with ReadVideo and compares format, size,
 * rate, tracks, texts and still with what went in. Some expected values depend on the container,
 * because mov and Matroska files are rounded differently. Other input is no proper video:
 * playlists under the name of a video must give nothing, and damaged files must still respect the
 * size asked for.
 */
#include "metadata/movies/videos.h"

#include "catalog/media/mediatexts.h"
#include "support/fuzz.h"

// One white frame at 25 frames per second, as a high-speed camera writes it.
static QByteArray cineVideo()
{
    // The file header takes 44 bytes and the image header 40, so the setup starts at 84 and the
    // list of images at 84 + 8192 = 8276.
    constexpr int setup = 84, setupSize = 0x2000, index = setup + setupSize, pixels = 64 * 48 * 3;
    ByteWriter file;
    file.bytes("CI").u16(44).u16(0).u16(1).u32(0).u32(1).u32(0).u32(1).u32(44).u32(setup).u32(index).zeros(8);
    file.u32(40).u32(64).u32(48).u16(1).u16(24).zeros(24);
    // Calls in a chain finish before the argument of the next one is worked out, so size() already
    // counts the 856 bytes written up to here, and 7420 zeros follow.
    file.zeros(140).bytes("ST").u16(setupSize).zeros(624).u32(25).zeros(index - file.size());
    // The only entry in the list is 8 bytes long and points right behind itself, to 8284.
    return file.u64(index + 8).u32(8).u32(pixels).result() + QByteArray(pixels, '\xFF');
}

TEST_F(Videos, OfEveryFormatHaveTheirValuesAndAStill)
{
    // The letters depend on the suffix as well as the codec: libx264 in an MP4 container is avc1
    // as .MP4 but h264 as .insv. Rows without sound leave that pointer null.
    const struct {
        const char *suffix, *options;
        quint16 type;
        const char *video, *sound;
    } cases[] = {
        {"mov", "-c:v prores -pix_fmt yuv422p10le -c:a pcm_s24le", MediaType::QuickTime, "apcn", "lpcm"},
        {"MP4", "-c:v libx264 -pix_fmt yuv420p -c:a aac", MediaType::QuickTime, "avc1", "aac "},
        {"m4v", "-c:v mpeg4 -c:a ac3", MediaType::QuickTime, "mp4v", "ac-3"},
        {"qt", "-f mov -c:v mjpeg -c:a libmp3lame", MediaType::QuickTime, "jpeg", ".mp3"},
        {"mpg", "-c:v mpeg1video -c:a mp2", MediaType::Mpeg, "mp1v", ".mp2"},
        {"mpeg", "-c:v mpeg2video -c:a mp2", MediaType::Mpeg, "mp2v", ".mp2"},
        {"dv", "-s 720x576 -aspect 4:3 -pix_fmt yuv420p", MediaType::Dv, "dvcp", "lpcm"},
        {"flv", "-c:v flv -c:a aac", MediaType::Flv, "flv1", "aac "},
        {"avi", "-c:v mpeg4 -c:a libmp3lame", MediaType::Avi, "mp4v", "mp3 "},
        {"divx", "-f avi -c:v msmpeg4 -c:a pcm_s16le", MediaType::Avi, "DIV3", "pcm_"},
        {"mxf", "-c:v mpeg2video -c:a pcm_s16le", MediaType::Mpeg, "MPG2", "pcm_"},
        {"webm", "-c:v libvpx -pix_fmt yuv420p -c:a libvorbis", MediaType::WebM, "vp8 ", "vorb"},
        {"insv", "-f mp4 -c:v libx264 -c:a aac", MediaType::Mpeg, "h264", "aac "},
        {"lrv", "-f mp4 -c:v mjpeg -c:a aac", MediaType::Mpeg, "MJPG", "aac "},
        {"m2v", "-an", MediaType::Mpeg, "MPG2"},
        {"mpv", "-f mpeg1video -an", MediaType::Mpeg, "MPG1"},
        {"vob", "-c:a ac3", MediaType::Mpeg, "MPG2", "ac-3"},
        {"m2ts", "-c:v libx264 -c:a ac3", MediaType::Mpeg, "h264", "ac-3"},
        {"mts", "-c:v libx264 -c:a eac3", MediaType::Mpeg, "h264", "ac-3"},
        {"ts", "-c:a mp2", MediaType::Mpeg, "MPG2", "mp2,"},
        {"mkv", "-c:v libx264 -c:a flac", MediaType::Matroska, "h264", "flac"},
        {"wmv", "-c:v wmv2 -c:a wmav2", MediaType::Wmv, "wmv2", "wmav"},
        {"3gp", "-c:v mpeg4 -c:a aac", MediaType::Mobile3gp, "mp4v", "aac "},
    };
    // Silence from anullsrc is stereo by default, hence the two channels expected below. A single
    // run of ffmpeg writes the files of all rows.
    QString outputs = "-f lavfi -i anullsrc=r=48000:d=1 ";
    for (const auto &row : cases)
        outputs += QString("%1 %2.%3 ").arg(row.options, path("a"), row.suffix);
    madeByFfmpeg("-", quarters() + outputs + "-f null");
    for (const auto &row : cases) {
        SCOPED_TRACE(row.suffix);
        const ReadVideo read(path("a.") + row.suffix);
        EXPECT_EQ(read.info.tmmiType, row.type);
        // 576 rows at 4:3 are 768 square pixels wide, though only 720 are stored per row.
        EXPECT_EQ(read.size(), row.type == MediaType::Dv ? QSize(768, 576) : QSize(64, 48));
        EXPECT_EQ(read.info.tmmiValue1, 25);
        EXPECT_FALSE(read.details.has(ItemDetail::FramesPerSecond));
        EXPECT_EQ(lettersOf(read.info.tmmiValue2), row.video);
        EXPECT_EQ(quarterColors(read.still), "rgbw");
        // DV has a fixed rate of about 25 megabits per second, far above this limit.
        if (row.type != MediaType::Dv) {
            EXPECT_LT(read.details.number(ItemDetail::VideoBitRate), 5000);
        }
        if (row.sound) {
            const AudioTrack sound = read.details.audioTracks().value(0);
            EXPECT_EQ(lettersOf(sound.codec), row.sound);
            EXPECT_EQ(std::pair(sound.channels, sound.sampleRate), std::pair(2u, 48000u));
        }
    }
    writeFile(path("a.cine"), cineVideo());
    EXPECT_EQ(ReadVideo(path("a.cine")).size(), QSize(64, 48));
    EXPECT_EQ(quarterColors(ReadVideo(path("a.cine")).still), "wwww");
}

TEST_F(Videos, AreRoundedLikeTheToolThatReadsThem)
{
    // The rate is 29.97 and the length 0.4 seconds. For mov these become 29 and 1, for Matroska 30
    // and 0. The semicolon of the time code is kept only for Matroska.
    const QString source = "-f lavfi -i testsrc=s=64x48:r=30000/1001:d=0.4 -c:v mpeg4 -timecode 01:02:03;04";
    const ReadVideo mov(video("a.mov", source)), mkv(video("a.mkv", source));
    EXPECT_EQ(std::pair(mov.info.tmmiValue1, mkv.info.tmmiValue1), std::pair(29u, 30u));
    EXPECT_NEAR(mov.details.decimal(ItemDetail::FramesPerSecond), 29.97, 0.001);
    EXPECT_EQ(mkv.details.decimal(ItemDetail::FramesPerSecond), 29.97f);
    EXPECT_EQ(mov.info.tmmiSortValue1, 1);
    EXPECT_EQ(mkv.info.tmmiSortValue1, 0);
    EXPECT_EQ(mov.details.text(ItemDetail::TimeCode), "01:02:03.04");
    EXPECT_EQ(mkv.details.text(ItemDetail::TimeCode), "01:02:03;04");
    // Files with the wrong suffix are read in their real format.
    QFile::copy(path("a.mkv"), path("b.mov"));
    // 30 instead of 29 shows that the contents were read as Matroska.
    EXPECT_EQ(ReadVideo(path("b.mov")).info.tmmiValue1, 30);
}

TEST_F(Videos, KeepADurationOfDays)
{
    // One frame per hour keeps 27 hours down to 27 frames. The sort value stops at 65535, so the
    // full 97200 seconds can't come from it alone.
    const ReadVideo read(video("long.mkv", "-f lavfi -i color=s=16x16:r=1/3600:d=97200 -c:v mjpeg"));
    EXPECT_EQ(read.info.tmmiSortValue1, 65535);
    EXPECT_EQ(miGetDuration(read.info, read.details), 27 * 3600);
}

TEST_F(Videos, HaveTheirTracksAndChapters)
{
    writeFile(path("a.srt"), "1\n00:00:00,000 --> 00:00:01,000\nHello\n");
    // Times are in hundredths of a second, so Noon starts at 250 / 100 = 2.50 seconds.
    writeFile(path("chapters"),
        ";FFMETADATA1\ntitle=Whole\n[CHAPTER]\nTIMEBASE=1/100\nSTART=0\nEND=250\ntitle=Dawn\n"
        "[CHAPTER]\nTIMEBASE=1/100\nSTART=250\nEND=600\ntitle=Noon\n");
    // Inputs count from 0: clock, silence, subtitles, chapters. Mapping sound and subtitles twice
    // gives two tracks of each. The second subtitle track gets no language and is read as und.
    const QString source = clock() + "-f lavfi -i anullsrc=r=8000:cl=mono:d=6 -i " + path("a.srt") + " -i "
        + path("chapters")
        + " -map 0 -map 1 -map 1 -map 2 -map 2 -map_metadata 3 -c:v mpeg4 -c:a aac -metadata:s:a:0 "
          "language=eng "
          "-metadata:s:a:1 language=deu -metadata:s:s:0 language=fra";
    for (const QString &file : {video("a.mp4", source + " -c:s mov_text"), video("a.mkv", source)}) {
        const ReadVideo read(file);
        const QList<AudioTrack> sounds = read.details.audioTracks();
        ASSERT_EQ(sounds.size(), 2);
        EXPECT_EQ(sounds[0].language + sounds[1].language, "engdeu");
        EXPECT_EQ(read.details.text(ItemDetail::Subtitles), "fra\nund");
        EXPECT_EQ(read.details.text(ItemDetail::Chapters), "0.00\tDawn\n2.50\tNoon\n");
        EXPECT_EQ(read.iptc.texts[IptcText::ObjectName], "Whole");
        EXPECT_EQ(read.info.tmmiSortValue1, 6);
        EXPECT_GT(read.details.number(ItemDetail::VideoBitRate), 0);
    }
}

TEST_F(Videos, ReturnTheirColorsOnRequest)
{
    const QString file = video("a.mp4",
        quarters() + "-c:v libx264 -vf setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709");
    EXPECT_EQ(ReadVideo(file).iptc.iccProfile, "");
    // Without this preference the field stays empty. The three numbers are the codes for
    // primaries, transfer and matrix, each 1 for BT.709.
    prefer("readVideoProfileNames", 1);
    EXPECT_EQ(ReadVideo(file).iptc.iccProfile, "BT.709 (1-1-1)");
}

TEST_F(Videos, APlaylistIsNotAVideo)
{
    // The listed video exists, so a reader that followed the lists would find a picture and fail
    // the checks.
    const QString other = video("other.avi", quarters());
    writeFile(path("list.avi"), "ffconcat version 1.0\nfile other.avi\n");
    writeFile(path("list.ts"),
        "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n" + other.toUtf8() + "\n#EXT-X-ENDLIST\n");
    for (const char *name : {"list.avi", "list.ts"}) {
        EXPECT_EQ(ReadVideo(path(name)).info, tmMediaInfo());
        EXPECT_TRUE(movieFrame(path(name), 0, 64).isEmpty());
    }
}

TEST_F(Videos, SurviveDamagedBytes)
{
    // The size is given because the bytes contain zeros, which would end a plain string early.
    const QByteArray items = keyed({{"com.apple.quicktime.location.ISO6709", "+48.8577+002.2950-010.000/"}})
        + atomOf("udta",
            atomOf("NCDT", QByteArray("NCTG\1\x20\0\2\0\5\0\1abcdefgh", 20))
                + atomOf("\xA9nam", lettersOf(1 << 16) + "a"));
    const std::pair<QString, QByteArray> videos[] = {{path("a.mov"), contentOf(videoWith("a.mov", items))},
        {path("a.mkv"), contentOf(video("a.mkv", quarters() + "-c:v mpeg4"))}};
    // Both videos are made once, and each round writes a damaged copy of one. A missing still has
    // size 0 and passes, so only a still that is too large or a crash fails here.
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const auto &[file, bytes] = videos[fuzzer.upTo(2)];
        writeFile(file, fuzzer.damaged(bytes).toByteArray());
        const ReadVideo read(file, 64);
        ASSERT_LE(std::max(read.still.width(), read.still.height()), 64);
    }
}
