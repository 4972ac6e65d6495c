/*
 * Writes arrays and flexible stores into a file behind other data and reads them back by offset
 * and size. The fixture keeps one file open per test, in a temporary directory. Besides the round
 * trip, the tests ask for ranges that don't fit, some with numbers chosen so that sums or products
 * wrap around 64 bits.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/stores/flexstore.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <limits>

namespace {
class StoreFiles : public testing::Test {
protected:
    StoreFiles() { EXPECT_EQ(feCreateAndOpenFile(m_folder.filePath("store"), &file), 0); }
    ~StoreFiles() override { feCloseFile(file); }

    int file = -1;

private:
    QTemporaryDir m_folder;
};
}

TEST_F(StoreFiles, StoreArrays)
{
    dynArray array, again;
    memNewDynArray(array, 8, 0);
    for (quint64 value = 0; value < 30000; ++value)
        memAppendItem(array, &value);
    EXPECT_EQ(feWriteToFile(file, 0, 5, "head:"), 0);
    ASSERT_EQ(memWriteToFileContentsMMIO(file, array, 5), 0);
    ASSERT_EQ(memAppendFileContentsMMIO(file, array), 0);
    EXPECT_EQ(feGetEOF(file), 5 + 2 * 240000u);
    // Item 10,000 lies at 5 + 80,000. The range takes the last 20,000 items of the first copy and
    // the 30,000 of the second, so it ends with 29,999.
    ASSERT_EQ(memGetFileContentsMMIO(file, 5 + 80000, 50000, 8, again), 0);
    EXPECT_EQ(memGetItemCount(again), 50000u);
    EXPECT_EQ(memGetItemID(again, 0), 10000u);
    EXPECT_EQ(memGetItemID(again, 49999), 29999u);

    // Counts and offsets come from file headers, so they can be anything.
    const quint64 most = std::numeric_limits<quint64>::max();
    // Times 8, the third count wraps to 8 bytes. In the fourth case offset plus size wraps to 0,
    // and in the last to 479,999, which is inside the file. An offset past the end fails even with
    // a count of 0.
    const struct {
        quint64 offset, count;
    } cases[] = {{5, 60001}, {480006, 0}, {5, most / 8 + 2}, {most - 7, 1}, {most, 60000}};
    for (const auto &c : cases)
        EXPECT_EQ(memGetFileContentsMMIO(file, c.offset, c.count, 8, again), Result::Failed) << c.offset;
}

TEST_F(StoreFiles, StoreFlexibleStores)
{
    flexDynArray store, again;
    memNewFlexDynArray(store, 0);
    const QByteArray text(3000000, 'x'); // longer than one read
    for (quint32 id = 0; id < 100000; ++id)
        memAddFlexDataAtEnd(store, id, 1, id == 500 ? quint64(text.size()) : 10, text.constData());
    // This is a length in bytes, as it serves as offset and size in the file.
    const quint64 size = memGetFlexCount(store);
    for (const bool bigEndian : {false, true}) {
        EXPECT_EQ(feWriteToFile(file, 0, 3, "any"), 0);
        ASSERT_EQ(memAppendFlexArrayToFileMMIO(file, store, bigEndian), 0);
        ASSERT_EQ(memWriteFlexArrayToFileMMIO(file, store, 3 + size, bigEndian), 0);
        ASSERT_EQ(memGetFileContentsFlexMMIO(file, 3 + size, size, again, bigEndian), 0);
        EXPECT_EQ(memFlexChain(again), memFlexChain(store));
        // The range is inside the file but one byte short of the store, so it is the content that
        // is refused, with a result of its own.
        EXPECT_EQ(memGetFileContentsFlexMMIO(file, 3, size - 1, again, bigEndian), Result::BadPosition);
        EXPECT_EQ(memGetFileContentsFlexMMIO(file, 4 + size, size, again, bigEndian), Result::Failed);
        // 4 + (2^64 - 1) wraps to 3, which would look like a range inside the file.
        EXPECT_EQ(memGetFileContentsFlexMMIO(file, 4, ~quint64(0), again, bigEndian), Result::Failed);
    }
}
