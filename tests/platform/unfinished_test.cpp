#include "platform/files/unfinished.h"

#include "platform/files/filelayer.h"
#include "platform/files/filelock.h"
#include "support/filecontent.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

using platform::UnfinishedFile;

static QByteArray write(const QByteArray &path, const QByteArray &content = "half")
{
    writeFile(QFile::decodeName(path), content);
    return path;
}

static QStringList namesIn(const QTemporaryDir &folder)
{
    return QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
}

// Each program runs in its own process, which exits at the end.
TEST(UnfinishedFileDeathTest, IsDeletedIfTheProgramQuitsMeanwhile)
{
    const QTemporaryDir folder;
    const QByteArray photo = write(QFile::encodeName(folder.filePath("photo.jpg")));
    const auto run = [&] {
        const UnfinishedFile copy(platform::hiddenNameBeside(photo)), tree(platform::hiddenNameBeside(photo));
        write(copy.path());
        write(copy.path() + "_exiftool_tmp");
        QDir().mkpath(QFile::decodeName(tree.path() + "/inside"));
        write(tree.path() + "/inside/one");
        const UnfinishedFile ofProcess12(QFile::encodeName(folder.filePath("tmp-7-12")));
        write(ofProcess12.path());
        write(ofProcess12.path() + '3');
        QFile::setPermissions(QFile::decodeName(tree.path() + "/inside"), QFile::ReadOwner);
        UnfinishedFile::removeAll();
        std::thread([&] { write(UnfinishedFile(platform::hiddenNameBeside(photo)).path()); }).detach();
        ::usleep(20'000);
        ::_exit(0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "^$");
    EXPECT_EQ(namesIn(folder), QStringList({"photo.jpg", "tmp-7-123"}));
}

static void startAndQuit(const QByteArray &record)
{
    UnfinishedFile::keepRecord(record);
    UnfinishedFile::removeAll();
    ::_exit(0);
}

TEST(UnfinishedFileDeathTest, DoesNotPreventQuittingWhenTheDiskHangs)
{
    struct HangingDisk : platform::FileLayer {
        int remove(const char *) override { return ::pause(); }
    };
    const QTemporaryDir folder;
    const auto run = [&] {
        HangingDisk disk;
        platform::setFileLayer(&disk);
        const UnfinishedFile copy(
            platform::hiddenNameBeside(QFile::encodeName(folder.filePath("photo.jpg"))));
        write(copy.path());
        UnfinishedFile::removeAll();
        ::_exit(0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "^$");
}

TEST(UnfinishedFileDeathTest, IsDeletedAtTheNextStartAfterACrash)
{
    const QTemporaryDir folder, data;
    const QByteArray photo = write(QFile::encodeName(folder.filePath("photo.jpg")));
    const QByteArray record = QFile::encodeName(data.filePath("record"));
    const auto crash = [&] {
        UnfinishedFile::keepRecord(record);
        const UnfinishedFile whole(platform::hiddenNameBeside(photo)),
            half(platform::hiddenNameBeside(photo));
        write(half.path());
        ::_exit(9);
    };
    const auto start = [&](qsizetype left) {
        UnfinishedFile::keepRecord(record);
        ::_exit(QTest::qWaitFor([&] { return namesIn(folder).size() == left; }, 30'000) ? 0 : 1);
    };
    EXPECT_EXIT(crash(), testing::ExitedWithCode(9), "^$");
    EXPECT_EQ(namesIn(folder).size(), 2);
    EXPECT_EXIT(start(1), testing::ExitedWithCode(0), "^$");
    EXPECT_EQ(namesIn(folder), QStringList("photo.jpg"));

    // A power cut may have damaged the record.
    const QByteArray cutOff = write(platform::hiddenNameBeside(photo));
    write(record, photo + '\0' + photo.chopped(5) + '\0' + cutOff.chopped(20) + QByteArray(2, '\0'));
    EXPECT_EXIT(startAndQuit(record), testing::ExitedWithCode(0), "^$");
    EXPECT_EQ(namesIn(folder).size(), 2);
}

TEST(UnfinishedFile, OnAnUnpluggedDiskIsDeletedWhenTheDiskIsBack)
{
    struct : platform::FileLayer { // removes files only from memory
        int fsync(int) override { return errno = EIO, -1; }
    } unpluggedDisk;
    const QTemporaryDir folder;
    const QString disk = folder.filePath("disk"), away = folder.filePath("away");
    QDir().mkpath(disk);
    const QByteArray film = write(QFile::encodeName(disk + "/film.mov"));
    for (const char *mountFolder : {"gone", "empty", "in use", "not yet unmounted"}) {
        QByteArray half;
        {
            UnfinishedFile copy(platform::hiddenNameBeside(film));
            half = write(copy.path());
            if (*mountFolder == 'n')
                platform::setFileLayer(&unpluggedDisk);
            else
                QDir().rename(disk, away);
            if (*mountFolder == 'e' || *mountFolder == 'i')
                QDir().mkpath(disk);
            if (*mountFolder == 'i')
                write(QFile::encodeName(disk + "/of another program"));
            copy.giveUp();
            platform::setFileLayer(nullptr);
        }
        UnfinishedFile::removeLeft(); // people may plug in another disk first
        QTest::qWait(50);
        if (*mountFolder == 'n') {
            write(half);
        } else {
            QDir(disk).removeRecursively();
            QDir().rename(away, disk);
        }
        UnfinishedFile::removeLeft();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !QFile::exists(QFile::decodeName(half)); }, 30'000))
            << mountFolder;
    }
    EXPECT_EQ(QDir(disk).entryList(QDir::Files | QDir::Hidden), QStringList("film.mov"));
}

TEST(UnfinishedFileDeathTest, IsKeptWhileInUseAndRememberedWhileItsDiskIsNotMounted)
{
    const QTemporaryDir folder, data;
    const QString disk = folder.filePath("disk"), away = folder.filePath("away");
    QDir().mkpath(disk);
    const QByteArray film = write(QFile::encodeName(disk + "/film.mov"));
    const QByteArray half = write(platform::hiddenNameBeside(film));
    const QByteArray record = write(QFile::encodeName(data.filePath("record")), half + QByteArray(2, '\0'));
    const int other = ::open(record.constData(), O_RDWR | O_CLOEXEC);
    ASSERT_EQ(platform::lockFile(other), platform::FileLock::Taken);
    EXPECT_EXIT(startAndQuit(record), testing::ExitedWithCode(0), "^$");
    ::close(other);
    EXPECT_TRUE(QFile::exists(QFile::decodeName(half)));

    QDir().rename(disk, away);
    EXPECT_EXIT(startAndQuit(record), testing::ExitedWithCode(0), "^$");
    QDir().mkpath(disk); // an empty mount folder
    EXPECT_EXIT(startAndQuit(record), testing::ExitedWithCode(0), "^$");
    QDir().rmdir(disk);
    QDir().rename(away, disk);
    EXPECT_EXIT(startAndQuit(record), testing::ExitedWithCode(0), "^$");
    EXPECT_FALSE(QFile::exists(QFile::decodeName(half)));
    EXPECT_EQ(namesIn(data), QStringList());
}
