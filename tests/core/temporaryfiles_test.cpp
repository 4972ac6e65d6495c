/*
 * Checks the names, the access rights and the deletion of temporary files, the test for free room
 * and the choice of the folder. A file's name ends with the ID of the process that made it, and
 * cleaning up uses this ID to decide whether the file is still needed. The tests work in the real
 * temporary folder, so they delete what they leave there.
 */
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/preferences/preferences.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

static QString temporaryFile(const QString &name)
{
    const QString path = feCopyOfficialTempFolder() + '/' + name;
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::WriteOnly));
    return path;
}

TEST(TemporaryFiles, BelongToOneProcess)
{
    int file, other;
    const QString path = feCreateAndOpenUniqueTempFile(&file);
    const QString second = feCreateAndOpenUniqueTempFile(&other, ".pdf");
    ASSERT_TRUE(file >= 0 && other >= 0);
    EXPECT_NE(path, second);
    EXPECT_TRUE(second.endsWith('-' + QString::number(::getpid()) + ".pdf"));
    struct stat found;
    ASSERT_EQ(::stat(path.toUtf8(), &found), 0);
    // Just the owner may read and write the file.
    EXPECT_EQ(found.st_mode & 0777, 0600u);
    for (int open : {file, other})
        feCloseFile(open);
    for (const QString &made : {path, second})
        EXPECT_EQ(feDeleteFileAtPath(made), 0);
}

TEST(TemporaryFiles, AreDeletedWhenTheirProcessIsGone)
{
    // Gives the ID of a process that has ended. It must be waited for, since until then the system
    // still lists it.
    const pid_t gone = ::fork();
    if (gone == 0)
        ::_exit(0);
    ASSERT_EQ(::waitpid(gone, nullptr, 0), gone);
    const QString dead = QString::number(gone), alive = QString::number(::getpid());

    // Upper case and an extension don't protect a file, and neither does being a folder with
    // content.
    const QString left = temporaryFile("tavrolind-tmp-1-" + dead),
                  leftToo = temporaryFile("Tavrolind-TMP-2-" + dead + ".pdf");
    const QString folder = feCopyOfficialTempFolder() + "/tavrolind-tmp-4-" + dead + "-tool";
    ASSERT_TRUE(QDir().mkdir(folder) && QFile(folder + "/of a tool").open(QFile::WriteOnly));
    // These stay: the first process is running, the second name has no process ID, and the third
    // doesn't begin with the prefix.
    const QStringList kept{temporaryFile("tavrolind-tmp-1-" + alive), temporaryFile("tavrolind-tmp-notes"),
        temporaryFile("my tavrolind-tmp-1-" + dead)};
    const QString foreign = temporaryFile("tavrolind-tmp-3-" + dead);
    // Giving a file away needs privileges. If it fails, the file is still ours and must be deleted
    // with the rest.
    const bool isForeign = ::chown(foreign.toUtf8(), 65534, -1) == 0;
    feDeleteAllTavrolindTempFiles();
    EXPECT_FALSE(feFileExists(left) || feFileExists(leftToo) || feFileExists(folder));
    EXPECT_EQ(feFileExists(foreign), isForeign);
    EXPECT_EQ(feDeleteFileAtPath(foreign), isForeign ? 0 : ENOENT);
    for (const QString &path : kept)
        EXPECT_EQ(feDeleteFileAtPath(path), 0) << qPrintable(path);
}

TEST(Room, IsAssumedIfADiskDoesNotReportItsSize)
{
    // This file system reports a size of 0, which means unknown rather than full. A path that
    // doesn't exist is refused.
    EXPECT_TRUE(hasRoomFor(1'000'000, "/proc"));
    EXPECT_FALSE(hasRoomFor(1'000'000, "/no/such"));
}

// A process chooses the folder only once, so each choice is tested in a new process. Google Test runs suites
// with this ending first.
TEST(TemporaryFilesDeathTest, AreInTheFolderFromThePreferences)
{
    // The exit code is 1 for the default folder and 2 for another one. Leaving with _exit() runs
    // no destructors, so the new process doesn't delete the folder made below.
    const auto folderWith = [](const QString &stored) {
        UserDefaults::standard().set("tmpFolder", stored);
        usePreferredTemporaryFolder();
        ::_exit(feCopyOfficialTempFolder() == QDir::tempPath() ? 1 : 2);
    };
    QTemporaryDir folder;
    EXPECT_EXIT(folderWith(folder.path()), testing::ExitedWithCode(2), "");
    // This exists but isn't a folder: the default is used and nothing may be printed. A missing
    // path is reported.
    EXPECT_EXIT(folderWith("/dev/null"), testing::ExitedWithCode(1), "^$");
    EXPECT_EXIT(folderWith("/no/such"), testing::ExitedWithCode(1), "'tmpFolder' path not valid .*/no/such");
}
