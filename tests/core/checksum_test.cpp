/*
 * Sparse files of chosen lengths are hashed in pieces, and a CRC-32 is computed whole and in two
 * parts, so known digests show that splitting the input changes nothing.
 */
#include "core/files/checksum.h"
#include "core/files/fileengine.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Checksum, OfFilesOfAnySize)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("file");
    const quint64 window = 64 << 20;
    // The callback runs between windows of 64 MiB: 2 * window + 1 bytes make three pieces and two
    // calls, while a file of exactly one window makes none.
    const struct {
        quint64 zeros;
        const char *digest;
        int told;
    } cases[] = {{0, "d41d8cd98f00b204e9800998ecf8427e", 0}, {1, "93b885adfe0da089cdf634904fd59f71", 0},
        {window, "7f614da9329cd3aebf59b91aadc30bf0", 0},
        {window * 2 + 1, "5f690ef42abb96cadfdaef8d15d72148", 2}};
    for (const auto &c : cases) {
        ASSERT_EQ(feSaveFile(path, QByteArray()), 0);
        ASSERT_EQ(feSetFileSize(path, c.zeros), 0);
        QByteArray digest;
        int told = 0;
        EXPECT_EQ(csGetCheckSum(path, &digest, [&told] { ++told; }), 0);
        EXPECT_EQ(told, c.told);
        EXPECT_EQ(csMakeStringFromChecksum(digest), c.digest) << c.zeros;
    }
    QByteArray digest;
    EXPECT_EQ(csGetCheckSum(folder.filePath("missing"), &digest), -1);
    EXPECT_EQ(csMakeStringFromChecksum(digest), QString(32, '0'));
}

TEST(Checksum, Crc32CanBeContinued)
{
    EXPECT_EQ(crc32withInitialCrc32("123456789"), 0xCBF43926u);
    // The first result goes in as the start value of the second call.
    EXPECT_EQ(crc32withInitialCrc32("6789", crc32withInitialCrc32("12345")), 0xCBF43926u);
    EXPECT_EQ(crc32withInitialCrc32({}, 7), 7u);
}
