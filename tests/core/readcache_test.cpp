/*
 * Reads ranges, numbers and texts of a file through a cache with a small window. The fixture
 * writes the content to a temporary file, opens it and passes it to the cache, and from then on
 * closing goes through the cache. A read succeeds as a whole or not at all: a range that isn't
 * wholly inside the file gives an error.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/files/readcache.h"
#include "support/fuzz.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class ReadCache : public testing::Test {
protected:
    rcReadCache &open(const QByteArray &content, quint32 windowSize)
    {
        const QString path = m_folder.filePath("file");
        int file = -1;
        EXPECT_EQ(feSaveFile(path, content), 0);
        EXPECT_EQ(feOpenExistingFilePath(path, &file, false), 0);
        // Closes what an earlier call in the same test opened. On the first call the cache has
        // never been opened, which closing has to tolerate.
        rcCloseCacheAndFile(m_cache);
        EXPECT_EQ(rcOpenCache(m_cache, file, windowSize), 0);
        return m_cache;
    }
    // Runs before m_folder is destroyed, so the file is closed by the time its directory is
    // removed.
    ~ReadCache() override { rcCloseCacheAndFile(m_cache); }

    QTemporaryDir m_folder;
    rcReadCache m_cache;
};

}

TEST_F(ReadCache, ReadsAnyRangeOfTheFile)
{
    QByteArray content;
    for (int i = 0; i < 1000; ++i)
        content.append(char(i * 7));
    rcReadCache &cache = open(content, 64);
    // Among these are a range across offset 64, one as long as the window but shifted, one longer
    // than it, an empty one at the very end, and a step back to the start.
    for (const auto &[offset, length] : std::initializer_list<std::pair<int, int>>{
             {0, 4}, {62, 4}, {10, 64}, {990, 10}, {0, 1000}, {3, 500}, {1000, 0}, {5, 1}}) {
        QByteArray read(length, 0);
        EXPECT_EQ(rcReadFromCache(cache, offset, length, read.data()), 0) << offset;
        EXPECT_EQ(read, content.mid(offset, length)) << offset;
    }
    quint32 untouched = 5;
    // Near 2^64 the sum of offset and length wraps: 2^64 - 4 plus 4 is 0, which a plain comparison
    // with the file size would accept.
    for (const quint64 offset : {quint64(998), quint64(1001), ~quint64(0), ~quint64(0) - 3, quint64(1) << 63})
        EXPECT_EQ(rcReadFromCache(cache, offset, 4, &untouched), Result::EndOfFile) << offset;
    EXPECT_EQ(rcReadFromCache(cache, 4, ~quint64(0) - 3, &untouched), Result::EndOfFile);
    // A refused read writes nothing, even at 998, where two of the four bytes exist.
    EXPECT_EQ(untouched, 5u);
    EXPECT_EQ(rcCloseCacheAndFile(cache), 0);
    EXPECT_EQ(rcReadFromCache(cache, 0, 1, &untouched), Result::OutOfMemory);
}

TEST_F(ReadCache, ReadsNumbersInEitherByteOrder)
{
    rcReadCache &cache = open("\x01\x02\x03\x04", 4);
    quint16 shortNumber = 0;
    quint32 number = 0;
    EXPECT_EQ(rcReadUInt16FromCache(cache, 1, rcBigEndian, &shortNumber), 0);
    EXPECT_EQ(shortNumber, 0x0203);
    // The expected value takes the host to be little-endian.
    EXPECT_EQ(rcReadUInt32FromCache(cache, 0, rcHostOrder, &number), 0);
    EXPECT_EQ(number, 0x04030201u);
    EXPECT_EQ(rcReadUInt32FromCache(cache, 0, 1, &number), 0);
    EXPECT_EQ(number, 0x04030201u) << "an unknown order leaves it";
}

TEST_F(ReadCache, Texts)
{
    rcReadCache &cache = open(QByteArray("\x8Ate \0rest\xFF", 10), 4);
    // The text ends at the zero byte although ten bytes were asked for.
    EXPECT_EQ(rcReadCFStringFromCache(cache, 0, 10, TextEncoding::MacRoman), "äte ");
    EXPECT_EQ(rcReadCFStringFromCache(cache, 0, 3, TextEncoding::Windows1252), "Šte");
    EXPECT_EQ(rcReadCFStringFromCache(cache, 9, 1, TextEncoding::Latin1), "ÿ");
    EXPECT_EQ(rcReadCFStringFromCache(cache, 5, 4, TextEncoding::UTF8), "rest");
    // 8A can't start a UTF-8 character, so the result is null rather than a partly decoded text.
    EXPECT_TRUE(rcReadCFStringFromCache(cache, 0, 3, TextEncoding::UTF8).isNull());
    EXPECT_TRUE(rcReadCFStringFromCache(cache, 5, 6, TextEncoding::Latin1).isNull());
    EXPECT_TRUE(rcReadCFStringFromCache(cache, 0, 0xFFFFFFFF, TextEncoding::Latin1).isNull());
}

TEST_F(ReadCache, EmptyAndShrinkingFiles)
{
    quint32 number = 0;
    EXPECT_EQ(rcReadFromCache(open("", 64), 0, 4, &number), Result::EndOfFile);
    rcReadCache &cache = open(QByteArray(1000, 'a'), 64);
    // The file shrinks while the cache is open, so a length remembered from opening would be
    // wrong.
    ASSERT_EQ(feSetFileSize(m_folder.filePath("file"), 100), 0);
    EXPECT_EQ(rcReadFromCache(cache, 500, 4, &number), Result::EndOfFile);
    QByteArray all(1000, 0);
    EXPECT_EQ(rcReadFromCache(cache, 0, 1000, all.data()), Result::EndOfFile);
}

TEST_F(ReadCache, HandlesAnyOffsetAndLength)
{
    rcReadCache &cache = open(QByteArray(1000, 'a'), 100);
    QByteArray target(1000, 0);
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const quint64 offset = fuzzer.upTo(8) ? fuzzer.upTo(1100) : ~quint64(0) - fuzzer.upTo(1100);
        const quint64 length = fuzzer.upTo(8) ? fuzzer.upTo(1100) : ~quint64(0) - fuzzer.upTo(1100);
        // Subtracting avoids the wrap that offset + length could have.
        const bool isInside = offset <= 1000 && length <= 1000 - offset;
        ASSERT_EQ(
            rcReadFromCache(cache, offset, length, target.data()), isInside ? 0 : int(Result::EndOfFile));
    }
}
