/*
 * Checks a small store that keeps tagged values one after another in a single byte array, and a
 * search function for bytes. The tests compare the exact layout, since it is also written into
 * fields of a larger store and read back from there. Damaged bytes are put in directly to see that
 * lengths are checked before use.
 */
#include "core/base/results.h"
#include "core/stores/miniflexstore.h"

#include <gtest/gtest.h>

namespace {
// A missing tag gives a null array, which the damage test tells apart from an empty value.
QByteArray valueOf(const miniFlexDynArray &buffer, quint16 tag)
{
    quint32 length = 0;
    const char *data = nullptr;
    return memGetMiniFDAInfo(buffer, tag, &length, &data) == 0 ? QByteArray(data, length) : QByteArray();
}
}

TEST(MiniFlexStore, StoresValuesByTag)
{
    miniFlexDynArray buffer;
    quint32 length = 0;
    const char *data = nullptr;
    EXPECT_EQ(memGetMiniFDAInfo(buffer, 4, &length, &data), Result::NoStorage);
    EXPECT_EQ(memDeleteOneMiniFDAItem(buffer, 4), Result::NoStorage);
    ASSERT_EQ(memAppendMiniFDAData(buffer, 4, 3, "abc"), 0);
    ASSERT_EQ(memAppendMiniFDAData(buffer, 0xFFFF, 0, nullptr), 0);
    ASSERT_EQ(memAppendMiniFDAData(buffer, 9, 2, "de"), 0);
    // Two bytes of length, two of tag, then the data, with the low byte first: 7 + 4 + 6 = 17
    // bytes. The size is passed because the literal contains zeros.
    EXPECT_EQ(buffer.bytes, QByteArray("\3\0\4\0abc\0\0\xFF\xFF\2\0\x9\0de", 17));
    EXPECT_EQ(memDeleteOneMiniFDAItem(buffer, 4), 0);
    EXPECT_EQ(memDeleteOneMiniFDAItem(buffer, 7), Result::NotFound);
    EXPECT_EQ(valueOf(buffer, 9), "de");
    // An item of length 0 is still found, and it has survived the removal of the one before it.
    EXPECT_EQ(memGetMiniFDAInfo(buffer, 0xFFFF, &length, &data), 0);

    // The length has 16 bits, so 65535 is the most it can hold; one byte more is refused and
    // leaves no item behind.
    const QByteArray largest(65535, 'x');
    EXPECT_EQ(memAppendMiniFDAData(buffer, 5, 65535, largest.constData()), 0);
    EXPECT_EQ(valueOf(buffer, 5), largest);
    EXPECT_EQ(memAppendMiniFDAData(buffer, 6, 65536, largest.constData()), Result::BadParameter);
    EXPECT_EQ(memGetMiniFDAInfo(buffer, 6, &length, &data), Result::NotFound);
}

TEST(MiniFlexStore, CanBeStoredInAField)
{
    miniFlexDynArray buffer, again;
    flexDynArray store;
    memNewFlexDynArray(store, 0);
    memAppendMiniFDAData(buffer, 4, 3, "abc");
    EXPECT_EQ(memWriteMiniFDAToFlexDynArrayItem(buffer, store, 1, 8), 0);
    EXPECT_EQ(memNewMiniFDAFromFlexDynArrayItem(again, store, 1, 8), 0);
    EXPECT_EQ(valueOf(again, 4), "abc");
    EXPECT_EQ(memNewMiniFDAFromFlexDynArrayItem(again, store, 2, 8), Result::NotFound);
}

TEST(MiniFlexStore, DamagedItemsAreNotFound)
{
    // The second item claims 5 bytes but only 3 follow. It must be neither read nor deleted, and a
    // later append with the same tag must still be found.
    miniFlexDynArray buffer = {QByteArray("\1\0\4\0a\5\0\7\0bcd", 12)};
    EXPECT_EQ(valueOf(buffer, 4), "a");
    EXPECT_TRUE(valueOf(buffer, 7).isNull());
    EXPECT_EQ(memDeleteOneMiniFDAItem(buffer, 7), Result::NotFound);
    ASSERT_EQ(memAppendMiniFDAData(buffer, 7, 1, "e"), 0);
    EXPECT_EQ(valueOf(buffer, 7), "e");
}

TEST(MiniFlexStore, PatternsAreFoundOneByteEarly)
{
    // "ABCD" starts at index 2 in the first case and 1 is returned. A match at the very start
    // therefore gives -1, the same as no match.
    const struct {
        const char *data;
        const char *pattern;
        qint64 offset;
    } cases[] = {
        {"XXABCDE", "ABCD", 1},
        {"ABCD", "ABCD", -1},
        {"AABCD", "ABCD", -1}, // doesn't try again from the second A
        {"AB", "ABCD", -1},
        {"", "A", -1},
        {"xA", "", -1},
    };
    for (const auto &c : cases)
        EXPECT_EQ(memFindDataOffset(c.data, c.pattern), c.offset) << c.data;
}
