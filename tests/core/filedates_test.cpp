/*
 * Tests how modification and creation dates of files are read, written and copied. Dates go in as
 * QDateTime and come back as MacSeconds, so expectations pass through convCFDateRefToMacTime.
 * Settable creation dates live in an extended attribute, which is why the second test needs a file
 * system that has them.
 */
#include "core/files/fileengine.h"

#include "platform/files/attributes.h"
#include "platform/files/copying.h"

#include <QDateTime>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(FileDates, AreThoseOfTheItem)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("a");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    const QDateTime noon(QDate(2024, 7, 1), QTime(12, 0, 7));
    ASSERT_TRUE(file.setFileTime(noon, QFileDevice::FileModificationTime));
    // The file is still open here, so the date must not depend on closing it.
    EXPECT_EQ(feGetFileModificationDate(path), convCFDateRefToMacTime(noon));
    const MacSeconds created = feGetFileCreationDate(path); // 0 if the file system doesn't store it
    EXPECT_TRUE(created == 0 || KVGetDateTime() - created < 60);
    // A missing file has the date 0 and causes no error.
    EXPECT_EQ(feGetFileModificationDate(folder.filePath("b")), 0u);
    EXPECT_EQ(feGetFileCreationDate(folder.filePath("b")), 0u);
}

TEST(FileDates, CreationDateCanBeSetAndIsCopied)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("a"), copy = folder.filePath("b");
    ASSERT_EQ(feSaveFile(path, "text"), 0);
    if (platform::writeAttribute(path.toUtf8(), "user.test", "x") != 0)
        GTEST_SKIP() << "no attributes here";
    // One year just after the start of Mac time in 1904, one before 1970, where Unix time is
    // negative, and one after it.
    for (const int year : {1904, 1955, 1999}) {
        const QDateTime day(QDate(year, 7, 1), QTime(12, 0, 7));
        ASSERT_EQ(feSetFileCreationDate(path, day), 0);
        EXPECT_EQ(feGetFileCreationDate(path), convCFDateRefToMacTime(day)) << year;
    }
    const QDateTime second = QDateTime::fromSecsSinceEpoch(1'000'000'000);
    ASSERT_EQ(feSetFileCreationDate(path, second), 0);
    // Pins the stored bytes. Comparing only what is written and read back would miss a format
    // change made on both sides.
    EXPECT_EQ(
        platform::readAttribute(path.toUtf8(), "user.crtime_usec"), QByteArray::fromHex("0080c6a47e8d0300"));
    platform::CopyObserver observer;
    ASSERT_EQ(platform::copyItem(path.toUtf8(), copy.toUtf8(), {}, observer), 0);
    EXPECT_EQ(feGetFileCreationDate(copy), convCFDateRefToMacTime(second));
    EXPECT_NE(feSetFileCreationDate(folder.filePath("missing"), second), 0);

    // Catalogs would show no date at all.
    const QDate tooEarly(1895, 5, 1), meansNone(1960, 1, 1), tooLate(2041, 1, 1);
    // 1960 lies between years that were accepted above, so checking only the two ends of the range
    // is not enough.
    for (const QDate &day : {tooEarly, meansNone, tooLate})
        EXPECT_EQ(feSetFileCreationDate(path, QDateTime(day, QTime(0, 0))), Result::DateOutOfRange);
    EXPECT_EQ(feSetFileCreationDate(path, QDateTime::fromSecsSinceEpoch(0)), Result::DateOutOfRange);
    // A refused date leaves the previous one in place.
    EXPECT_EQ(feGetFileCreationDate(path), convCFDateRefToMacTime(second));
}
