/*
 * Counts a small set of items by kind and checks both the totals and their stored form. The items
 * go in by hand, with names in the field array under the same ID as the record, because the kind
 * has to come from the name.
 */
#include "catalog/contents/statistics.h"

#include <gtest/gtest.h>

TEST(Statistics, CountFilesByKind)
{
    // The folder is named like a photo, yet its 999 must appear in no sum. Capital extensions
    // count too, and b.tif takes the photo total beyond 32 bits: 10 + 5,000,000,000. f.ai and
    // README are the two others, 1 + 4 = 5.
    const struct {
        const char *name;
        quint64 size;
        quint32 flags;
    } items[] = {
        {"Photos.jpg", 999, ItemFlag::Folder},
        {"a.jpg", 10, 0},
        {"b.tif", 5'000'000'000, 0},
        {"c.MOV", 7, 0},
        {"d.mp3", 3, 0},
        {"e.PDF", 2, 0},
        {"f.ai", 1, 0},
        {"README", 4, 0},
    };
    ItemData data;
    memNewDynArray(data.items, sizeof(ItemRecord), 0);
    memNewFlexDynArray(data.fields, 0);
    quint32 id = 0;
    for (const auto &item : items) {
        ItemRecord record{.id = ++id, .flags = item.flags};
        record.setSize(item.size);
        memAppendItem(data.items, &record);
        memChangeFlexData(data.fields, id, ItemField::Name, qstrlen(item.name), item.name);
    }

    const tmCatalogStatsRecord counted = countCatalogStatistics(data);
    const tmCatalogStatsRecord expected{.numSongs = 1,
        .numVideos = 1,
        .numPhotos = 2,
        .numPDFs = 1,
        .numOtherFiles = 2,
        .sizeOfSongs = 3,
        .sizeOfVideos = 7,
        .sizeOfPhotos = 5'000'000'010,
        .sizeOfPDFs = 2,
        .sizeOfOtherFiles = 5};
    EXPECT_EQ(counted, expected);

    const QByteArray stored = counted.encode();
    ASSERT_EQ(stored.size(), 96);
    // Skips three counts of 4 bytes. Finding the 2 in the first byte of the fourth shows that the
    // low byte is stored first.
    EXPECT_EQ(stored[4 * 3], 2); // photos
    EXPECT_EQ(tmCatalogStatsRecord::decode(stored), expected);
    // One byte too few must give no record at all.
    EXPECT_FALSE(tmCatalogStatsRecord::decode(stored.first(95)));
}
