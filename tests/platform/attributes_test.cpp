/*
 * Checks the reading of Mac file information from extended attributes and from AppleDouble
 * companions, which are named like the file with "._" in front. The function companion builds such
 * a file byte by byte, and the tests read it whole, cut off or with changed bytes. The last test
 * covers the file's own attributes and their priority over the companion.
 */
#include "platform/files/appledouble.h"
#include "platform/files/attributes.h"

#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>
#include <gtest/gtest.h>

// Converts to eight bytes with the highest first and returns the last ones: big(0x4000, 2) skips
// six zero bytes and gives 40 00.
static QByteArray big(quint64 value, int bytes)
{
    value = qToBigEndian(value);
    return QByteArray(reinterpret_cast<const char *>(&value) + 8 - bytes, bytes);
}

// Finder information, followed by one more attribute and a resource fork.
static QByteArray companion(const QByteArray &attribute, const QByteArray &value)
{
    const QByteArray info = "TEXTttxt" + big(0x4000, 2) + QByteArray(22, '\0');
    // The header has 26 bytes and is followed by two entries of 12 bytes, so the Finder
    // information starts at 50. The value and the fork have fixed places, which limits the length
    // of the attribute's name and value: negative padding would shift what follows.
    const int infoStart = 26 + 2 * 12, valueStart = 200, forkStart = 300;
    // Entry 9 is the Finder information and covers everything from 50 to 300, including the
    // attributes. Entry 2 is the resource fork. After 32 bytes of information and 2 of padding,
    // "ATTR" is at 84, and the list of attributes starts at 120.
    QByteArray bytes = big(0x00051607, 4) + big(0x00020000, 4) + QByteArray(16, ' ') + big(2, 2) + big(9, 4)
        + big(infoStart, 4) + big(forkStart - infoStart, 4) + big(2, 4) + big(forkStart, 4) + big(4, 4) + info
        + QByteArray(2, '\0') + "ATTR" + QByteArray(30, '\0') + big(2, 2);
    for (const QByteArray &name : {QByteArray("other"), attribute}) {
        // Both attributes point to the same value. The length of the name includes its final zero
        // byte.
        const QByteArray entry =
            big(valueStart, 4) + big(value.size(), 4) + big(0, 2) + big(name.size() + 1, 1) + name + '\0';
        // Entries are aligned to 4 bytes: the one for "other" has 17 bytes and gets 3 more. The
        // outer remainder avoids adding 4 to an entry that already fits.
        bytes += entry + QByteArray((4 - entry.size() % 4) % 4, '\0');
    }
    bytes += QByteArray(valueStart - bytes.size(), '\0') + value;
    return bytes + QByteArray(forkStart - bytes.size(), '\0') + "fork";
}

class Attributes : public testing::Test {
protected:
    QByteArray write(const QString &name, const QByteArray &content) const
    {
        QFile file(m_folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        return file.fileName().toUtf8();
    }

private:
    QTemporaryDir m_folder;
};

TEST_F(Attributes, ReadsTheCompanionFilesOfMacs)
{
    const QByteArray file = write("letter", "text");
    EXPECT_FALSE(platform::fileTypeAndCreator(file));
    EXPECT_EQ(platform::resourceForkSize(file), 0u);
    write("._letter", companion("com.apple.metadata:tags", "value"));
    const auto codes = platform::fileTypeAndCreator(file);
    ASSERT_TRUE(codes);
    // The codes are four ASCII letters read as one big-endian number: "TEXT" is 54 45 58 54.
    EXPECT_EQ(codes->type, 0x54455854u);
    EXPECT_EQ(codes->creator, 0x74747874u);
    EXPECT_EQ(codes->flags, 0x4000);
    EXPECT_EQ(platform::macAttribute(file, "com.apple.metadata:tags"), "value");
    EXPECT_FALSE(platform::macAttribute(file, "com.apple.metadata:none"));
    EXPECT_EQ(platform::resourceFork(file), "fork");
    EXPECT_EQ(platform::resourceForkSize(file), 4u);
}

TEST_F(Attributes, SurvivesDamagedCompanions)
{
    const QByteArray whole = companion("name", "value");
    const QByteArray file = write("letter", "text");
    const auto readAll = [&](const QByteArray &damaged) {
        // Exactly as large as the contents, so that the sanitizers notice every read past the end.
        const std::vector<char> head(damaged.begin(), damaged.end());
        for (const char *name : {"com.apple.FinderInfo", "com.apple.ResourceFork", "name", "none"})
            platform::findInAppleDouble(QByteArrayView(head.data(), head.size()), name);
    };
    for (qsizetype size = 0; size < whole.size(); ++size)
        readAll(whole.first(size));
    // Replaces each byte in turn with the extremes of signed and unsigned values, which makes
    // offsets, lengths and counts too small or far too large.
    for (qsizetype at = 0; at < whole.size(); ++at) {
        for (const char value : {'\0', '\x7f', '\xff'})
            readAll(QByteArray(whole).replace(at, 1, QByteArray(1, value)));
    }
    // Parts that go beyond the end of the file are cut off there.
    write("._letter", whole.first(302));
    EXPECT_EQ(platform::resourceFork(file), "fo");
    // Byte 42 begins the offset of the second entry, after 26 + 12 bytes and its 4-byte number.
    // The fork then starts beyond the end, so nothing is left of it.
    write("._letter", QByteArray(whole).replace(42, 4, "\xff\xff\xff\xff"));
    EXPECT_EQ(platform::resourceFork(file), "");
}

TEST_F(Attributes, DistinguishesMissingFromEmptyOnes)
{
    const QByteArray file = write("file", "");
    // Writing an attribute is also the test for whether the file system supports them at all.
    if (platform::writeAttribute(file, "user.xdg.comment", "") != 0)
        GTEST_SKIP() << "this file system has no extended attributes";
    EXPECT_EQ(platform::readAttribute(file, "user.xdg.comment"), "");
    EXPECT_FALSE(platform::readAttribute(file, "user.xdg.tags"));
    EXPECT_EQ(platform::removeAttribute(file, "user.xdg.comment"), 0);
    // Removing an attribute that is already gone counts as success.
    EXPECT_EQ(platform::removeAttribute(file, "user.xdg.comment"), 0);
    EXPECT_FALSE(platform::readAttribute(file, "user.xdg.comment"));
    // The file's own attribute takes priority over the companion file.
    write("._file", companion("name", "companion"));
    // On Linux the attribute is stored with the prefix "user.", but macAttribute is asked for the
    // plain name.
    EXPECT_EQ(platform::writeAttribute(file, "user.name", "own"), 0);
    EXPECT_EQ(platform::macAttribute(file, "name"), "own");
}
