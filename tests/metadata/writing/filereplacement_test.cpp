/*
 * Replaces photos in a real temporary folder and checks what is left there afterwards. A
 * replacement runs in a fixed order: begin(), writing the new content into copy(), prepare() and
 * finish(). The replace() helper makes these calls and stops at the first error, while tests that
 * need an event in between make them one by one. Failing disks and network shares are simulated by
 * objects that act for one scope. Listings of the folder include hidden files, so a forgotten copy
 * fails a test.
 */
#include "metadata/writing/filereplacement.h"

#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"
#include "support/faultydisk.h"
#include "support/pictures.h"

#include <QFile>
#include <QTest>
#include <QtEndian>
#include <atomic>
#include <sys/stat.h>
#include <thread>
#include <utime.h>

namespace {
class FileReplacementTest : public testing::Test {
protected:
    QString file(const QString &name, const QByteArray &content = "old")
    {
        writeFile(m_folder.filePath(name), content);
        return m_folder.filePath(name);
    }
    // A Result counts as true when it holds an error, so each step runs only if the one before
    // succeeded. The FileReplacement is gone when this returns, and callers can look for copies it
    // left.
    static Result replace(const QString &path, const QByteArray &content = "the new one")
    {
        FileReplacement file(path);
        Result error = file.begin();
        if (!error)
            error = feSaveFileItself(file.copy(), content, false);
        if (!error)
            error = file.prepare();
        return error ? error : file.finish();
    }
    QStringList names() const
    {
        // The copies have names that start with a dot and would not be listed without
        // QDir::Hidden.
        return QDir(m_folder.path()).entryList(QDir::Files | QDir::System | QDir::Hidden);
    }

    QTemporaryDir m_folder;
};
}

TEST_F(FileReplacementTest, KeepsRightsDatesAndAttributes)
{
    const QString path = file("photo.jpg");
    const QByteArray bytes = path.toUtf8();
    ASSERT_EQ(::chmod(bytes, 0640), 0);
    ASSERT_EQ(platform::writeAttribute(bytes, "user.xdg.tags", "red"), 0);
    platform::FileId before, after;
    platform::fileId(bytes, &before);

    ASSERT_EQ(replace(path), 0);
    EXPECT_EQ(contentOf(path), "the new one");
    platform::fileId(bytes, &after);
    EXPECT_EQ(after.mode, before.mode);
    EXPECT_EQ(platform::readAttribute(bytes, "user.xdg.tags"), "red");
    const auto date = platform::readAttribute(bytes, platform::creationDateAttribute);
    ASSERT_TRUE(date && date->size() == 8);
    // The new file has a birth date of its own, so the old one is kept in an attribute: 8 bytes,
    // little-endian, a thousandth of the number in FileId.
    EXPECT_EQ(qFromLittleEndian<qint64>(date->constData()), before.birth / 1000);
    // The file's own birth date is now that of the first replacement. The attribute has to win
    // over it.
    ASSERT_EQ(replace(path, "a newer one"), 0);
    EXPECT_EQ(platform::readAttribute(bytes, platform::creationDateAttribute), date)
        << "the first one is kept";
    EXPECT_EQ(names(), QStringList{"photo.jpg"});
}

TEST_F(FileReplacementTest, ReplacesTheTargetOfALinkAndOnlyOneOfSeveralHardLinks)
{
    const QString path = file("photo.jpg"), link = m_folder.filePath("link.jpg");
    ASSERT_EQ(::symlink("photo.jpg", link.toUtf8()), 0);
    ASSERT_EQ(::link(path.toUtf8(), m_folder.filePath("backup.jpg").toUtf8()), 0);
    ASSERT_EQ(replace(link), 0);
    EXPECT_TRUE(QFileInfo(link).isSymLink());
    EXPECT_EQ(contentOf(path), "the new one");
    // Writing in place would have changed this name too, because both shared one file. The new
    // content is in a file of its own.
    EXPECT_EQ(contentOf(m_folder.filePath("backup.jpg")), "old");
}

TEST_F(FileReplacementTest, RefusesFilesThatMayNotBeChanged)
{
    const QString path = file("photo.jpg");
    EXPECT_EQ(replace(m_folder.filePath("missing.jpg")), Result::FileNotFound);
    // Renaming over a file needs rights for the folder only, so the system alone would not refuse
    // this.
    ASSERT_EQ(::chmod(path.toUtf8(), 0444), 0);
    EXPECT_EQ(replace(path), Result::AccessDenied);
    ASSERT_EQ(::chmod(path.toUtf8(), 0644), 0);

    FileReplacement replacement(path);
    ASSERT_EQ(replacement.begin(), 0);
    ASSERT_EQ(feSaveFileItself(replacement.copy(), "new", false), 0);
    ASSERT_EQ(replacement.prepare(), 0);
    writeFile(path, "of another program");
    EXPECT_EQ(replacement.finish(), Result::ChangedMeanwhile);
    EXPECT_EQ(contentOf(path), "of another program");
}

// The file is complete whichever call fails, even in a power cut.
TEST_F(FileReplacementTest, LeavesTheOldFileOrTheNewOne)
{
    for (const bool dies : {false, true}) {
        for (int failAt = 1; failAt < 12; ++failAt) {
            const QString path = file(QString("%1-%2.jpg").arg(dies).arg(failAt));
            Result error = Result::Ok;
            {
                // The disk works again at the end of this block, before the content is read.
                FaultyDisk disk;
                disk.failAt = failAt;
                disk.dies = dies;
                disk.error = ENOSPC;
                error = replace(path);
                if (dies)
                    disk.losePower();
            }
            // After a power cut, the new name may not have reached the disk.
            const bool mayBeOld = error || dies, mayBeNew = !error;
            // An error demands the old content and a success the new one. Only a success followed
            // by a power cut allows either.
            const QByteArray content = contentOf(path);
            EXPECT_TRUE((mayBeOld && content == "old") || (mayBeNew && content == "the new one")) << failAt;
        }
    }
    // Copies that couldn't be deleted are deleted when their disk is plugged in again.
    platform::UnfinishedFile::removeLeft();
    const auto areGone = [this] { return names().filter(".tavrolind").isEmpty(); };
    EXPECT_TRUE(QTest::qWaitFor(areGone, 30'000)) << qPrintable(names().join(' '));
}

TEST_F(FileReplacementTest, RemovesCopiesLeftByACrash)
{
    const QString old = file(".tavrolind-edit-1.jpg"), young = file(".tavrolind-edit-2.jpg");
    const time_t now = ::time(nullptr);
    // Only the copy that is two days old may go. The young one could belong to an edit that is
    // still running.
    const utimbuf twoDaysAgo = {now - 2 * 86400, now - 2 * 86400};
    ASSERT_EQ(::utime(old.toUtf8(), &twoDaysAgo), 0);
    ASSERT_EQ(replace(file("photo.jpg")), 0);
    EXPECT_EQ(names(), QStringList({".tavrolind-edit-2.jpg", "photo.jpg"}));
}

TEST_F(FileReplacementTest, LeavesFilesAloneThatAnotherProgramIsStillWriting)
{
    const QString path = file("photo.jpg", "the first half");
    QFile reader(path), writer(path);
    ASSERT_TRUE(reader.open(QFile::ReadOnly));
    {
        // The block ends the refused replacement, which has to take its copy along: the last line
        // of the test finds only the photo.
        FileReplacement replacement(path);
        ASSERT_EQ(replacement.begin(), 0) << "people may look at a photo while they rate it";
        ASSERT_EQ(feSaveFileItself(replacement.copy(), "new", false), 0);
        ASSERT_EQ(replacement.prepare(), 0);
        // The writer comes after begin() and prepare() have succeeded, so finish() must look once
        // more.
        ASSERT_TRUE(writer.open(QFile::Append));
        EXPECT_EQ(replacement.finish(), Result::BeingWritten);
    }
    EXPECT_EQ(replace(path), Result::BeingWritten);
    writer.write(" and the second");
    writer.close();
    EXPECT_EQ(contentOf(path), "the first half and the second");
    EXPECT_EQ(replace(path), 0);
    EXPECT_EQ(names(), QStringList{"photo.jpg"});
}

// The kernel then sends a signal, which ends programs that don't expect it.
TEST_F(FileReplacementTest, SurvivesThatOthersOpenTheFileAtTheSameMoment)
{
    const QString path = file("photo.jpg");
    std::atomic<bool> isOver = false;
    std::thread writer([&] {
        while (!isOver)
            QFile(path).open(QFile::Append);
    });
    constexpr int manyTimes = 2000;
    for (int i = 0; i < manyTimes; ++i)
        FileReplacement(path).begin().ignore("the file may be open or not");
    isOver = true;
    // The last replacement would be refused if the thread still had the file open.
    writer.join();
    EXPECT_EQ(replace(path), 0);
}

// Nobody can tell whether another computer has the file open.
TEST_F(FileReplacementTest, OnSharesAFileMustHaveBeenUnchangedForAMoment)
{
    // Installs itself as the file layer for as long as it lives, so there can be one at a time.
    struct Share : platform::FileLayer {
        Share() { platform::setFileLayer(this); }
        ~Share() override { platform::setFileLayer(nullptr); }
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            const int result = FileLayer::look(folder, path, flags, wanted, found);
            // Network file systems have no real device and report 0 as its major number.
            found->stx_dev_major = 0;
            found->stx_mnt_id = 0;
            return result;
        }
    };
    const QString path = file("photo.jpg");
    const auto setAge = [&](int seconds) {
        const time_t date = ::time(nullptr) - seconds;
        const utimbuf dates = {date, date};
        ASSERT_EQ(::utime(path.toUtf8(), &dates), 0);
    };
    const Share share;
    EXPECT_EQ(replace(path), Result::BeingWritten);
    setAge(10);
    EXPECT_EQ(replace(path, "rated"), 0);
    // The file is only a moment old again, but this program wrote it. That is remembered for the
    // file and not for its path, as the renaming below shows.
    EXPECT_EQ(replace(path, "rated again"), 0) << "nobody else has written it since";
    const QString renamed = path + ".jpg";
    ASSERT_EQ(platform::renameNoReplace(path.toUtf8(), renamed.toUtf8()), 0);
    EXPECT_EQ(replace(renamed, "tagged"), 0);
    EXPECT_EQ(replace(file("photo.jpg")), Result::BeingWritten) << "another file has the old name now";
}
