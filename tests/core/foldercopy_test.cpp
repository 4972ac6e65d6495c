/*
 * Tests that a folder can be replaced without ever being absent, provided that the file system can
 * exchange two names in one step. WatchedDisk stands between the replacing code and the real
 * calls: it can refuse the exchange, and it notes whether the folder was there after each rename
 * and whether data was flushed.
 */
#include "core/files/foldercopy.h"

#include "platform/files/filelayer.h"

#include <QDir>
#include <QTemporaryDir>
#include <cerrno>
#include <cstdio>
#include <gtest/gtest.h>

namespace {
struct WatchedDisk : platform::FileLayer {
    WatchedDisk(const QString &folder, bool canExchange)
        : folder(folder)
        , canExchange(canExchange)
    {
        platform::setFileLayer(this);
    }
    ~WatchedDisk() override { platform::setFileLayer(nullptr); }

    int rename(const char *from, const char *to, unsigned flags) override
    {
        // Fails as a file system without this ability does, which forces the detour through
        // ordinary renames.
        if (flags == RENAME_EXCHANGE && !canExchange) {
            errno = EINVAL;
            return -1;
        }
        const int result = FileLayer::rename(from, to, flags);
        if (result != 0 && flags == RENAME_EXCHANGE)
            canExchange = false; // the real file system can't either
        // Once false, this stays false, so a short gap is still known at the end.
        wasAlwaysThere &= QFileInfo::exists(folder);
        return result;
    }

    int fsync(int file) override
    {
        wasFlushed = true;
        return FileLayer::fsync(file);
    }

    const QString folder;
    bool canExchange;
    bool wasFlushed = false; // without that, a power cut could replace the old files with empty ones
    bool wasAlwaysThere = true;
};
}

TEST(ReplacedFolders, ExistAtEveryMoment)
{
    const QTemporaryDir place;
    const QString target = place.filePath("installed/design");
    for (const char *path : {"new/b.txt", "installed/design/a.txt"}) {
        ASSERT_TRUE(QDir(place.path()).mkpath(QFileInfo(path).path()));
        ASSERT_TRUE(QFile(place.filePath(path)).open(QFile::WriteOnly));
    }
    // The second pass uses "new" again, so replacing must copy that folder and not move it away.
    for (const bool canExchange : {true, false}) {
        ASSERT_TRUE(QFile(target + "/old.txt").open(QFile::WriteOnly));
        WatchedDisk disk(target, canExchange);
        EXPECT_EQ(feReplaceFolder(place.filePath("new"), target), 0);
        // Without an exchange the gap is expected. Comparing with the disk's own flag also covers
        // file systems that turned out to lack the ability.
        EXPECT_EQ(disk.wasAlwaysThere, disk.canExchange);
        EXPECT_TRUE(disk.wasFlushed);
        EXPECT_EQ(QDir(target).entryList(QDir::Files), QStringList("b.txt"));
        // Includes hidden entries, to notice temporary folders left beside the target.
        EXPECT_EQ(QDir(place.filePath("installed"))
                      .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
            QStringList("design"));
    }
}
