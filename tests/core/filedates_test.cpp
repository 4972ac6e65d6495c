#include "core/files/fileengine.h"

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
    EXPECT_EQ(feGetFileModificationDate(path), convCFDateRefToMacTime(noon));
    const MacSeconds created = feGetFileCreationDate(path); // 0 where the file system does not keep it
    EXPECT_TRUE(created == 0 || KVGetDateTime() - created < 60);
    EXPECT_EQ(feGetFileModificationDate(folder.filePath("b")), 0u);
    EXPECT_EQ(feGetFileCreationDate(folder.filePath("b")), 0u);
}
