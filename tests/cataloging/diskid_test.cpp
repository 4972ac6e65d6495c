/*
 * Checks how a volume gets its disk ID: soCopyDeviceIDString only reads the ID file in the
 * volume's top folder, and soWriteOrGetDiskID also creates it if there is none yet. Both return a
 * null string if they have no ID to give. A temporary folder plays the volume, and the tests look
 * at its files afterwards, also with foreign things in the place of the ID file, failing disk
 * calls and several threads.
 */
#include "cataloging/volumes/diskid.h"

#include "core/preferences/preferences.h"
#include "support/faultydisk.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>

class DiskID : public testing::Test {
protected:
    QByteArray content() const
    {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    void write(const QByteArray &text, const QString &to = {}) const
    {
        QFile file(to.isNull() ? path : to);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text) == text.size());
    }
    QStringList files() const
    {
        return QDir(volume.path())
            .entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    }

    // Declared before path, whose initial value is made from it.
    const QTemporaryDir volume;
    const QString path = volume.filePath(".tavrolind.ulvanor.volinfo.xml");
};

TEST_F(DiskID, IsMadeOnceAndKept)
{
    EXPECT_TRUE(soCopyDeviceIDString(volume.path()).isNull());
    const QString id = soWriteOrGetDiskID(volume.path());
    EXPECT_TRUE(QRegularExpression("^[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}$").match(id).hasMatch())
        << qPrintable(id);
    EXPECT_EQ(content(),
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<disk-id>" + id.toUtf8()
            + "</disk-id>\n<program-id>Tavrolind " TAVROLIND_VERSION "</program-id>");
    EXPECT_EQ(soWriteOrGetDiskID(volume.path()), id);
    EXPECT_EQ(soCopyDeviceIDString(volume.path() + '/'), id);
    EXPECT_EQ(files().size(), 1);

    // No XML header, an ID of another form and text after the closing tag: an existing ID is taken
    // as it stands.
    write("<disk-id>by an older version</disk-id> and more");
    EXPECT_EQ(soWriteOrGetDiskID(volume.path()), "by an older version");
}

TEST_F(DiskID, ReplacesOnlyAFileWithoutOne)
{
    write("<disk-id></disk-id>");
    const QString id = soWriteOrGetDiskID(volume.path());
    EXPECT_FALSE(id.isNull());
    EXPECT_EQ(soCopyDeviceIDString(volume.path()), id);
    EXPECT_EQ(files().size(), 1);
}

TEST_F(DiskID, NeverTouchesOtherThingsWithItsName)
{
    const QString letter = volume.filePath("letter");
    write("Dear Ada", letter);
    // Writing through this link would overwrite the letter, so a link gives no ID.
    ASSERT_TRUE(QFile::link(letter, path));
    EXPECT_TRUE(soWriteOrGetDiskID(volume.path()).isNull());
    QFile file(letter);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "Dear Ada");
    EXPECT_TRUE(QFileInfo(path).isSymLink());

    // A link to nothing looks like a missing file, but opening it for writing would create
    // "nowhere".
    ASSERT_TRUE(QFile::remove(path) && QFile::link("nowhere", path));
    EXPECT_TRUE(soWriteOrGetDiskID(volume.path()).isNull());
    EXPECT_TRUE(QFileInfo(path).isSymLink());

    ASSERT_TRUE(QFile::remove(path));
    ASSERT_EQ(mkfifo(QFile::encodeName(path), 0600), 0); // must not wait for a writer
    EXPECT_TRUE(soWriteOrGetDiskID(volume.path()).isNull());
}

TEST_F(DiskID, IsNotWrittenIfPeopleDoNotWantIt)
{
    VXPrefsManager::singleton().prefSetBOOL(true, "noDeviceIDFile");
    EXPECT_TRUE(soWriteOrGetDiskID(volume.path()).isNull());
    EXPECT_TRUE(files().isEmpty());
    // The preference forbids creating the file, not reading one that is there.
    write("<disk-id>known</disk-id>");
    EXPECT_EQ(soWriteOrGetDiskID(volume.path()), "known");
}

TEST_F(DiskID, IsReturnedOnlyIfItReachedTheDisk)
{
    // Lets the first disk call fail, then the second and so on. If making an ID took 5 calls,
    // round 6 would meet no failure, count 5 and end the test. If 19 rounds aren't enough for
    // that, the test fails.
    for (int call = 1; call < 20; ++call) {
        QString id;
        int calls;
        {
            FaultyDisk disk;
            disk.failAt = call;
            id = soWriteOrGetDiskID(volume.path());
            calls = disk.calls;
        }
        const QString found = soCopyDeviceIDString(volume.path());
        EXPECT_TRUE(id.isNull() || id == found) << call;
        EXPECT_EQ(files().size(), found.isNull() ? 0 : 1) << call; // no partly written file is left
        // The next round has to start without an ID, or it would only read this one.
        QFile::remove(path);
        if (calls < call)
            return; // all calls have been tested
    }
    FAIL();
}

TEST_F(DiskID, IsTheSameForAllThreadsThatAskAtOnce)
{
    QString ids[4];
    std::vector<std::thread> threads;
    for (QString &id : ids)
        threads.emplace_back([&] { id = soWriteOrGetDiskID(volume.path()); });
    for (std::thread &thread : threads)
        thread.join();
    // Threads that lose the race must return the ID of the winner and not one of their own.
    for (const QString &id : ids)
        EXPECT_EQ(id, soCopyDeviceIDString(volume.path()));
}
