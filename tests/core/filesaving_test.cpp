/*
 * Checks that saving replaces a file as a whole or not at all, even if calls fail, the disk fills
 * up or the power goes. A FaultyDisk is set up just around the save that is to be disturbed.
 * Afterwards contentOf() reads back what is there, and names() reveals leftovers. Further tests
 * cover links, rights, attributes and the limit for loading.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "support/faultydisk.h"

#include <QDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

class FileSaving : public testing::Test {
protected:
    QString path(const QString &name) const { return m_folder.filePath(name); }
    QByteArray contentOf(const QString &name) const
    {
        QByteArray content;
        EXPECT_EQ(feLoadFile(path(name), &content), 0) << qPrintable(name);
        return content;
    }
    QStringList names() const
    {
        // Hidden and System are needed to see temporary files with a leading dot, broken links and
        // pipes as well.
        return QDir(m_folder.path())
            .entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    }

private:
    QTemporaryDir m_folder;
};

TEST_F(FileSaving, LeavesTheOldOrTheNewFileWheneverItFails)
{
    const QByteArray old = "the old text", fresh(200'000, 'n');
    bool saved = false;
    // Moves the failure on by one call per round until a save gets through, so the number of calls
    // needn't be known here.
    for (int stop = 1; !saved; ++stop) {
        for (unsigned seed = 0; seed < 6; ++seed) {
            // Puts the old text back before the disk turns faulty, since the previous pass may
            // have left the new one.
            ASSERT_EQ(feSaveFile(path("a.txt"), old), 0);
            FaultyDisk disk;
            disk.failAt = stop;
            disk.dies = true;
            saved = feSaveFile(path("a.txt"), fresh) == 0;
            disk.losePower(seed);
            const QByteArray found = contentOf("a.txt");
            // After a reported success the new text must survive the power cut. After an error
            // both texts are fine, because the replacement may have happened before the failing
            // call, but a mixture or a shortened file is not.
            EXPECT_TRUE(found == fresh || (!saved && found == old))
                << "stopped at call " << stop << ", seed " << seed << ": " << found.size() << " bytes";
        }
        // Ends the test if the save never succeeds; otherwise the loop would run forever.
        ASSERT_LT(stop, 50);
    }
}

TEST_F(FileSaving, ReportsAFullDiskAndLeavesNothingBehind)
{
    ASSERT_EQ(feSaveFile(path("a.txt"), "old"), 0);
    {
        FaultyDisk disk;
        disk.room = 1000;
        EXPECT_EQ(feSaveFile(path("a.txt"), QByteArray(5000, 'x')), ENOSPC);
    }
    for (int call = 1;; ++call) { // network shares may report it in any call
        FaultyDisk disk;
        disk.failAt = call;
        disk.error = ENOSPC;
        const int result = feSaveFile(path("a.txt"), "new");
        EXPECT_EQ(names(), QStringList("a.txt"));
        // With fewer calls than the chosen number the failure never struck, so this save went
        // through and its text is checked below.
        if (disk.calls < call)
            break;
        EXPECT_EQ(result, ENOSPC) << call;
    }
    EXPECT_EQ(contentOf("a.txt"), "new");
}

TEST_F(FileSaving, ReturnsTheErrorOfTheWriter)
{
    ASSERT_EQ(feSaveFile(path("a.txt"), "old"), 0);
    // The writer's own code must come back unchanged, with the old file still in place.
    EXPECT_EQ(feSaveFile(path("a.txt"), [](int) { return -50; }), -50);
    EXPECT_EQ(contentOf("a.txt"), "old");
    EXPECT_EQ(names().size(), 1);
}

TEST_F(FileSaving, SavesTheTargetOfALink)
{
    ASSERT_TRUE(QDir(path("")).mkdir("other"));
    // The target is relative to the folder of the link, not to the working directory. It doesn't
    // exist during the first pass, which creates it; the second one changes it.
    ASSERT_EQ(::symlink("other/real.txt", path("link").toUtf8()), 0);
    for (const char *content : {"made through the link", "changed through the link"}) {
        EXPECT_EQ(feSaveFile(path("link"), content), 0);
        EXPECT_EQ(contentOf("other/real.txt"), content);
        EXPECT_TRUE(QFileInfo(path("link")).isSymLink());
    }
    ASSERT_EQ(::symlink("round", path("round").toUtf8()), 0);
    EXPECT_EQ(feSaveFile(path("round"), "x"), ELOOP);
}

TEST_F(FileSaving, KeepsRightsAndAttributes)
{
    const QByteArray file = path("a.txt").toUtf8();
    ASSERT_EQ(feSaveFile(path("a.txt"), "old"), 0);
    ASSERT_EQ(::chmod(file, 0640), 0);
    // Some file systems have no such attributes, and changing the group takes special rights, so
    // both are checked later only if they could be set.
    const bool hasAttributes = platform::writeAttribute(file, "user.xdg.comment", "mine") == 0;
    const bool otherGroup = ::chown(file, -1, 12) == 0;
    EXPECT_EQ(feSaveFile(path("a.txt"), "new"), 0);
    struct stat now;
    ASSERT_EQ(::stat(file, &now), 0);
    EXPECT_EQ(now.st_mode & 07777, 0640u);
    if (otherGroup) {
        EXPECT_EQ(now.st_gid, 12u);
    }
    if (hasAttributes) {
        EXPECT_EQ(platform::readAttribute(file, "user.xdg.comment"), "mine");
    }
}

TEST_F(FileSaving, RefusesAnythingButRegularFiles)
{
    // Opening a pipe for writing can wait forever for a reader, so it has to be refused
    // beforehand.
    ASSERT_EQ(::mkfifo(path("pipe").toUtf8(), 0600), 0);
    EXPECT_EQ(feSaveFile(path("pipe"), "x"), Result::Failed);
    EXPECT_EQ(feSaveFile(path(""), "x"), Result::Failed);
    EXPECT_EQ(feSaveFile({}, "x"), Result::NoPath);
    EXPECT_EQ(feSaveFile(path("no/such/folder"), "x"), ENOENT);
}

TEST_F(FileSaving, LoadsOnlyUpToTheLimit)
{
    ASSERT_EQ(feSaveFile(path("a"), "12345"), 0);
    QByteArray content;
    EXPECT_EQ(feLoadFile(path("a"), &content, 5), 0);
    EXPECT_EQ(content, "12345");
    // The limit is inclusive: 5 bytes pass with 5 and fail with 4. A failure also empties the
    // content left by the previous load.
    EXPECT_EQ(feLoadFile(path("a"), &content, 4), Result::OutOfMemory);
    EXPECT_TRUE(content.isEmpty());
}
