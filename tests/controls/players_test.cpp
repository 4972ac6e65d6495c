/*
 * Tests the players for films and for previews of songs, both of which run `mpv` as a separate
 * process. The fixture has a temporary folder for the media, a view for the controls and, if a
 * test asks for it, a script named `mpv` that comes first in the search path. Films are made with
 * ffmpeg. As the process works on its own, tests wait for the controls, the alerts or the files
 * that it causes to change. Problems are told by alerts, not by the result of the setup.
 */
#include "controls/players/audioplayer.h"
#include "controls/players/avplayer.h"
#include "core/preferences/pref.h"
#include "metadata/ondisk/finderitem.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QSlider>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

// An `mpv` in this folder is used instead of the installed one.
class Players : public testing::Test {
protected:
    Players() { m_view.resize(400, 300); }

    QString path(const QString &name) const { return m_folder.filePath(name); }
    ItemRef item(const QString &name) const
    {
        return VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path(name)));
    }
    // Returns nothing because `ASSERT_TRUE` needs that.
    void writeFile(const QString &name, const QByteArray &content) const
    {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }
    // Puts a shell script in place of the player. The folder goes in front of the search path that
    // was saved at the start, so other programs are still found. Call it once in a test, as the
    // script is left without permission to write.
    void usePlayer(const QByteArray &script)
    {
        writeFile("mpv", "#!/bin/sh\n" + script);
        QFile::setPermissions(path("mpv"), QFile::ReadOwner | QFile::ExeOwner);
        // Has to be set before the player starts, since the process is looked up in this path.
        qputenv("PATH", QFile::encodeName(m_folder.path()) + ':' + m_searchPath);
    }
    QSlider &time() { return control<QSlider>(m_view, "Time"); }
    // Saves the frame as "saved.jpg" and returns the name that the panel suggested.
    QString nameOfSavedFrame()
    {
        QString proposed;
        // A picture from an earlier call would end the wait below too soon.
        QFile::remove(path("saved.jpg"));
        // The answer is prepared before the menu command is triggered, because that command opens
        // the panel.
        inNextDialog([&](QWidget &dialog) {
            auto &panel = static_cast<QFileDialog &>(dialog);
            // Must be read before `selectFile` replaces the suggestion.
            proposed = panel.selectedFiles().value(0);
            panel.selectFile(path("saved.jpg"));
            // `accept` is protected in `QFileDialog` but public in its base class; being virtual,
            // it still runs the panel's own version.
            static_cast<QDialog &>(panel).accept();
        });
        m_view.findChild<QMenu *>()->actions().first()->trigger();
        EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(path("saved.jpg")); }, 60'000));
        return QFileInfo(proposed).fileName();
    }

    QTemporaryDir m_folder;
    const QByteArray m_searchPath = qgetenv("PATH");
    QWidget m_view;
    KVAVPlayer m_player;
};

TEST_F(Players, RecognizeVideosByTheirNames)
{
    // The files are empty, so the name alone decides. Upper and lower case are the same, a name
    // without a dot doesn't count, and only the last extension matters, as in "a.mov.txt".
    const std::pair<const char *, bool> cases[] = {{"a.mov", true}, {"a.Mp4", true}, {"a.M2TS", true},
        {"a.mxf", true}, {"a.mkv", false}, {"mov", false}, {"a.mov.txt", false}};
    for (const auto &[name, canPlay] : cases) {
        writeFile(name, {});
        EXPECT_EQ(KVAVPlayer::canPlayFile(*item(name)), canPlay) << name;
    }
    QDir(m_folder.path()).mkdir("folder.mov");
    // A folder is no film, whatever its name.
    EXPECT_FALSE(KVAVPlayer::canPlayFile(*item("folder.mov")));
    const Pref<bool> mxf("tryToPlayMXF", true);
    // MXF files are subject to a preference, which is asked anew for each file.
    mxf.set(false);
    EXPECT_FALSE(KVAVPlayer::canPlayFile(*item("a.mxf")));
    mxf.reset();
}

TEST_F(Players, SaveTheVisibleFrame)
{
    // Key frames are up to 50 frames apart, which is 2 seconds at 25 frames per second. The
    // position used below lies between two of them, so a player that only jumps to key frames
    // saves the wrong picture.
    const QString plain = madeByFfmpeg(path("plain.mp4"),
        "-f lavfi -i testsrc2=s=128x64:r=25:d=8 -f lavfi -i sine=d=8 -c:v libx264 -g 50 -c:a aac");
    // The film is stored as 128 by 64 and only tagged as turned; the saved frame must be 64 by
    // 128.
    setTags(madeByFfmpeg(path("turned.mov"), "-i " + plain + " -c copy"), {"-Rotation=90"});
    QLineEdit list(&m_view), after(&m_view);
    m_view.show();
    list.setFocus();
    ASSERT_EQ(m_player.setupPlayerForView(&m_view, item("turned.mov")), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return time().isEnabled() && time().value() > 0; }, 60'000));
    // The controls come right behind the widget that had the focus, not behind `after` at the end
    // of the chain.
    EXPECT_EQ(list.nextInFocusChain(), &control(m_view, "Pause"));

    control(m_view, "Pause").click();
    time().setValue(5040);
    ASSERT_TRUE(QTest::qWaitFor([&] { return time().value() == 5040; }, 60'000));
    // 5040 ms are shortened to whole seconds, and the time is written with dots, which suit file
    // names.
    EXPECT_EQ(nameOfSavedFrame(), "turned (0.00.05).jpg");

    const QImage saved(path("saved.jpg"));
    // Frame 126 starts at 5.04 s. Asking ffmpeg for 5.03 makes it return that frame despite
    // rounding.
    const QImage theirs(
        madeByFfmpeg(path("theirs.png"), "-ss 5.03 -i " + path("turned.mov") + " -frames:v 1"));
    ASSERT_EQ(saved.size(), QSize(64, 128));
    ASSERT_EQ(theirs.size(), saved.size());
    qint64 difference = 0;
    for (int y = 0; y < saved.height(); ++y) {
        for (int x = 0; x < saved.width(); ++x)
            difference += qAbs(qGray(saved.pixel(x, y)) - qGray(theirs.pixel(x, y)));
    }
    // JPEG changes single pixels, so the average counts: fewer than 4 of 255 gray levels per
    // pixel, or a sum below 32768 for these 8192 pixels.
    EXPECT_LT(double(difference) / (saved.width() * saved.height()), 4);

    time().setValue(7900);
    control(m_view, "Play").click();
    // The button is called "Pause" during playback and "Play" again when the film has stopped.
    ASSERT_TRUE(QTest::qWaitFor([&] { return findControl(m_view, "Play"); }, 60'000)); // it has ended
    EXPECT_EQ(time().value(), time().maximum());
    // The last of the 200 frames starts at 7.96 s, so the name says 7 even though the film lasts 8
    // seconds.
    EXPECT_EQ(nameOfSavedFrame(), "turned (0.00.07).jpg");
    m_player.playPause();
    EXPECT_TRUE(QTest::qWaitFor([&] { return time().value() < 4000; }, 60'000)); // starts again
}

TEST_F(Players, ReportWhatCannotBePlayedAndRestoreTheView)
{
    madeByFfmpeg(path("good.mp4"), "-f lavfi -i testsrc2=s=64x64:r=25:d=1 -c:v libx264");
    writeFile("damaged.mov", QByteArray(5000, 'x'));
    // A playlist in disguise: the player must not go on to the film that it names.
    writeFile("playlist.mp4", "#EXTM3U\n" + QFile::encodeName(path("good.mp4")) + '\n');
    writeFile("session.mp4", // asks the player to listen to the network
        "v=0\no=- 0 0 IN IP4 127.0.0.1\ns=x\nc=IN IP4 127.0.0.1\nt=0 0\nm=video 0 RTP/AVP 96\n"
        "a=rtpmap:96 H264/90000\n");
    // With a null player the search path stays as it is. These cases must come first, because the
    // others change the path for the rest of the test.
    const struct {
        const char *film, *player, *reason;
    } cases[] = {
        {"damaged.mov", nullptr, "damaged"},
        {"playlist.mp4", nullptr, "damaged"},
        {"session.mp4", nullptr, "damaged"},
        {"good.mp4", "kill -9 $$", "unexpectedly"},
        {"good.mp4", "", "not installed"},
    };
    QStringList told;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        told << alert.information;
        return AlertAnswer::FirstButton;
    });
    for (const auto &[film, player, reason] : cases) {
        if (player && *player)
            usePlayer(player);
        else if (player)
            qputenv("PATH", "/nowhere");
        told.clear();
        // The setup succeeds even for a film that can't be played; the reason follows later as an
        // alert. The same player is used for each case, so a failure must leave it ready for the
        // next film.
        ASSERT_EQ(m_player.setupPlayerForView(&m_view, item(film)), 0);
        EXPECT_TRUE(m_player.isSetUp());
        ASSERT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty(); }, 60'000)) << film;
        EXPECT_TRUE(told.value(0).contains(reason)) << qPrintable(told.value(0));
        EXPECT_FALSE(m_player.isSetUp());
        EXPECT_TRUE(m_view.findChildren<QWidget *>().isEmpty());
    }
}

TEST_F(Players, PlayThePreviewOfASongOnRequest)
{
    // The real player is looked up before the script hides it; otherwise, the script would call
    // itself. It writes the sound to a file, and the shell creates "started" as soon as the script
    // runs, which shows whether a process was started at all.
    usePlayer(QFile::encodeName("exec " + QStandardPaths::findExecutable("mpv")
        + " --ao=pcm --ao-pcm-file=" + path("heard.wav") + " \"$@\" 2>" + path("started")));
    QFile preview(madeByFfmpeg(path("preview.m4a"), "-f lavfi -i sine=d=2 -c:a aac"));
    ASSERT_TRUE(preview.open(QFile::ReadOnly));
    KVAudioPlayerView view;
    view.setAudioData(preview.readAll());
    // The view has received the bytes, so it must be able to play without the file.
    preview.remove();
    QTest::qWait(50);
    EXPECT_FALSE(QFile::exists(path("started")));
    EXPECT_FALSE(view.isPlaying());

    view.playerKeyPressed();
    EXPECT_TRUE(view.isPlaying());
    ASSERT_TRUE(QTest::qWaitFor([&] { return !view.isPlaying(); }, 60'000)); // it has ended
    auto &time = control<QSlider>(view, "Time");
    EXPECT_NEAR(time.maximum(), 2000, 100);
    // The player tells its last position a moment after it has ended.
    EXPECT_TRUE(QTest::qWaitFor([&] { return time.value() > time.maximum() - 100; }, 60'000));
    // Empty data takes the song away and disables the slider.
    view.setAudioData({});
    EXPECT_FALSE(time.isEnabled());

    QProcess ffmpeg;
    ffmpeg.start("ffmpeg", {"-nostdin", "-i", path("heard.wav"), "-af", "volumedetect", "-f", "null", "-"});
    ASSERT_TRUE(ffmpeg.waitForFinished());
    const QString heard = ffmpeg.readAllStandardError();
    // ffmpeg prints a line such as "max_volume: -18.1 dB", of which the number is cut out. Silence
    // would be far below -30.
    EXPECT_GT(heard.section("max_volume: ", 1).section(' ', 0, 0).toDouble(), -30) << qPrintable(heard);
}
