/*
 * Packs three items as bookmark data and expects the same items back in the same order, then
 * expects an empty list for each damaged input.
 */
#include "organize/albums/bookmarks.h"

#include "catalog/fixtures/samplelibrary.h"
#include "core/formats/zlibdata.h"
#include "organize/albums/albumsmanager.h"

#include <gtest/gtest.h>

TEST(Bookmarks, FindTheirItemsAgainAndIgnoreDamagedFiles)
{
    const SampleLibrary library;
    // Both volumes hold b/c, so a bookmark that kept only the path could not tell the two apart.
    const ItemRef disk = library.add("Disk", {{"a"}, {"b/c"}}), other = library.add("Other", {{"b/c"}});
    const auto open = TavBookmarkManager::vextalItemsFromCompressedBookmarkData;
    const QByteArray data =
        TavBookmarkManager::compressedBookmarkData({itemAt(other, "b/c"), disk, itemAt(disk, "b/c")});
    QStringList paths;
    for (const ItemRef &item : open(data))
        paths << item->uniqueID();
    EXPECT_EQ(paths,
        QStringList({itemAt(other, "b/c")->uniqueID(), disk->uniqueID(), itemAt(disk, "b/c")->uniqueID()}));

    constexpr qsizetype tooLarge = 65 << 20;
    const QByteArray item = zlibUnpacked(data, 10'000);
    // The fifth entry unpacks to over 65 MiB, since 65 << 20 is 68157440 spaces, though its packed
    // form is small.
    const QByteArray damaged[] = {"", "<item>", data.first(data.size() / 2), data.sliced(1),
        zlibPacked(QByteArray(tooLarge, ' ') + item), zlibPacked(item.first(40))};
    for (const QByteArray &bytes : damaged)
        EXPECT_TRUE(open(bytes).isEmpty()) << bytes.size();
}
