/*
 * Tests the audio converter from outside, through calls to a running session. The first test
 * compares the codes for wrong input and checks that a valid request produces a file. The second
 * quits during a conversion that can't finish, and expects that neither a partial file nor a
 * process remains.
 */
#include "session.h"

#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QDir>
#include <gtest/gtest.h>
#include <unistd.h>

// An ffmpeg that starts to write its output, then hangs without a word.
static void installSilentFfmpeg(const Session &session)
{
    const QString path = session.path("data/Tavrolind/ffmpeg");
    QDir().mkpath(QFileInfo(path).path());
    // The last argument of ffmpeg is the output file, so one line there makes the conversion look
    // begun.
    writeFile(path, "#!/bin/bash\necho begun > \"${@: -1}\"\nsleep 600\n");
    QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner);
}

TEST(Converters, OfSongsSayWhatIsWrong)
{
    Session session;
    session.start({}, false);
    const QString folder = session.makeFolder("Songs", {"letter.txt"});
    // The name is difficult on purpose: ffmpeg can take %d for the number of a file in a series,
    // and what precedes a colon for a protocol.
    const QString song = madeByFfmpeg(folder + "/a %d: b.wav", "-f lavfi -i sine=d=0.2");
    const QVariantMap mp3 = {{"fileFormatWanted", "mp3"}};
    const auto with = [&](const QString &key, const QVariant &value) {
        QVariantMap options = mp3;
        options.insert(key, value);
        return options;
    };
    // The wrong cases come first and leave the song unconverted; the last one is valid and returns
    // 0.
    const struct {
        QString file;
        QVariantMap options;
        int code;
    } cases[] = {
        {folder + "/letter.txt", mp3, -13},
        {folder + "/missing.wav", mp3, -14},
        {song, {}, -15},
        {song, {{"fileFormatWanted", "mp4"}}, -16},
        {song, with("numChannels", 6), -17},
        {song, with("audioBitrate", 320000), -18},
        {song, with("destinationFolder", folder + "/none"), -20},
        {song, {{"fileFormatWanted", "flac"}, {"audioBitrate", 64000}, {"numChannels", 2}}, 0},
    };
    for (const auto &c : cases)
        EXPECT_EQ(session.call("SimpleAudioConverter", {c.file, c.options}), QVariant(c.code)) << c.code;
    // The call returns before the conversion is done, so the file has to be awaited.
    EXPECT_TRUE(eventually([&] { return QFile::exists(folder + "/a %d: b.flac"); }));

    if (::geteuid() != 0) { // root can write anywhere
        EXPECT_EQ(
            session.call("SimpleAudioConverter", {song, with("destinationFolder", "/")}), QVariant(-21));
        // Without the right to write, the folder can still be listed and entered, so only creating
        // the output fails. EXPECT_EQ goes on after a failure, so the permissions are restored in
        // that case too.
        const QFile::Permissions usual = QFile::permissions(folder);
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::ExeOwner);
        EXPECT_EQ(session.call("SimpleAudioConverter", {song, mp3}), QVariant(-22));
        QFile::setPermissions(folder, usual);
    }
}

TEST(Converters, QuittingAsksAndLeavesNothingUnfinished)
{
    Session session;
    // Has to be in place before the program starts, so that no conversion can get a real ffmpeg.
    installSilentFfmpeg(session);
    session.start();
    const QString folder = session.makeFolder("Songs", {"song.wav"});
    // Includes hidden files, so that a partial output with a hidden name is counted too.
    const auto files = [&] { return QDir(folder).entryList(QDir::Files | QDir::Hidden); };
    ASSERT_EQ(session.call(
                  "SimpleAudioConverter", {folder + "/song.wav", QVariantMap{{"fileFormatWanted", "MP3"}}}),
        QVariant(0));
    // The second file is the one that the script has begun, so quitting now interrupts a running
    // conversion.
    ASSERT_TRUE(eventually([&] { return files().size() == 2; }));
    session.call("Quit");
    const QStringList buttons = session.nextSignal("AlertShown").value(2).toStringList();
    // Answers count from 1000 in the order of the buttons: if Quit is the second, its answer is
    // 1001.
    session.call("AnswerAlert", {1000 + int(buttons.indexOf("Quit"))});
    EXPECT_EQ(session.waitForEnd(), 0);
    EXPECT_EQ(files(), QStringList("song.wav"));
    EXPECT_TRUE(eventually([&] { return session.processes().isEmpty(); }));
}
