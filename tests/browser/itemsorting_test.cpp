/*
 * Tests the order of items in two ways: short lists against names written out by hand, and a long
 * list against the standard stable sort. Each short list is sorted at once and also built by
 * inserting item after item, and the two results have to agree, ties included. The long list is
 * split; its first part is sorted and the rest is merged in.
 */
#include "catalog/items/itemsorting.h"

#include "catalog/fixtures/samplelibrary.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "core/preferences/preferences.h"

#include <gtest/gtest.h>
#include <random>

static std::string sorted(ItemList items, const SortDescriptors &order)
{
    ItemList inserted;
    // An equal item has to go after those already there, or ties would come out reversed and
    // differ from sortItems, which keeps their order.
    for (const ItemRef &item : std::as_const(items))
        inserted.insert(sortedPlace(inserted, *item, order), item);
    sortItems(items, order);
    EXPECT_EQ(inserted, items) << "comparing item by item gives another order";
    return namesOf(items).join(' ').toStdString();
}

TEST(ItemSorting, ByEveryKindOfValue)
{
    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"img10", 5}, {"Img2", 7}, {"z/inside", 1}, {"äpfel", 5}});
    const auto describe = [&](const QString &name, const QString &camera, quint16 partOfSecond,
                              const QString &annotation) {
        exifDataRecord exif;
        exif.exifExposureTime = makeRational(1, partOfSecond);
        exif.exifStrings[ExifText::CameraModel] = camera;
        exif.exifGPSVersion = 2;
        // The same number gives the latitude in tenths of a degree: 60 is 6 degrees south and 250
        // is 25 degrees south. Img2 therefore has the lower value and sorts first.
        exif.exifGPSLattitude = {makeRational(partOfSecond, 10), makeRational(0, 1), makeRational(0, 1), 'S'};
        storeField(itemAt(disk, name), ItemField::Exif, exif.encode(), ItemFlag::HasMetadata);
        storeField(itemAt(disk, name), ItemField::Iptc, iptcFullData{.customFields = annotation}.encode());
    };
    describe("img10", "D40", 60, "Box=9");
    describe("Img2", "D5", 250, "Box=10");
    const ItemList items = disk->subNodes();
    ASSERT_EQ(namesOf(items).join(' '), "img10 Img2 z äpfel");

    EXPECT_EQ(sorted(items, {}), "img10 Img2 z äpfel");
    EXPECT_EQ(sorted(items, {{"no such value"}}), "img10 Img2 z äpfel");
    // Case is ignored, ä sorts like a, and digits compare as numbers, so Img2 comes before img10.
    EXPECT_EQ(sorted(items, {{"name"}}), "äpfel Img2 img10 z");
    EXPECT_EQ(sorted(items, {{"name", false}}), "z img10 Img2 äpfel");
    EXPECT_EQ(sorted(items, {{"size", false}}), "Img2 img10 äpfel z");
    // img10 and äpfel both have size 5, so the second descriptor decides between them.
    EXPECT_EQ(sorted(items, {{"size", false}, {"name"}}), "Img2 äpfel img10 z");
    EXPECT_EQ(sorted(items, {{"EXIFCameraModel"}}), "z äpfel Img2 img10");
    // As literal text "D40" comes before "D5", since 4 is less than 5; in the line above, 5 comes
    // before 40.
    EXPECT_EQ(sorted(items, {{"EXIFCameraModel", true, SortDescriptor::LiteralValue}}), "z äpfel img10 Img2");
    EXPECT_EQ(sorted(items, {{"EXIFExposureTime"}}), "z äpfel Img2 img10");
    EXPECT_EQ(sorted(items, {{"EXIFLatitude"}}), "z äpfel Img2 img10") << "both are in the south";
    EXPECT_EQ(sorted(items, {{"Box", false, SortDescriptor::Annotation}}), "Img2 img10 z äpfel");

    VXPrefsManager::singleton().prefSetBOOL(true, "sortFoldersTogether");
    // Calling it twice has to sort like calling it once, and the selector string still names the
    // given key alone.
    const SortDescriptors foldersFirst = withFoldersTogether(withFoldersTogether({{"name"}}));
    EXPECT_EQ(sorted(items, foldersFirst), "z äpfel Img2 img10");
    EXPECT_EQ(sortSelectorString(foldersFirst), "name");
    EXPECT_TRUE(withFoldersTogether({}).isEmpty());
    // The manager is shared, so the preference would otherwise stay on after this test.
    VXPrefsManager::singleton().prefSetBOOL(false, "sortFoldersTogether");
    EXPECT_EQ(sorted(items, withFoldersTogether({{"name"}})), "äpfel Img2 img10 z");
}

TEST(ItemSorting, SortingLongListsOnAllCoresGivesTheSameOrder)
{
    const SampleLibrary library;
    std::mt19937 random(1);
    std::vector<SampleFile> files;
    // With 50 sizes for 17,000 files, about 340 share each size, so a sort or merge that mixes up
    // ties is noticed.
    for (int i = 0; i < 17'000; ++i)
        files.push_back({QString("file %1 %2").arg(random() % 500).arg(i), random() % 50});
    const ItemList all = library.add("Disk", files)->subNodes();

    for (const SortDescriptors &order : {SortDescriptors{{"name"}}, SortDescriptors{{"size", false}}}) {
        ItemList expected = all;
        std::ranges::stable_sort(
            expected, [&](const ItemRef &a, const ItemRef &b) { return compareItems(*a, *b, order) < 0; });
        // These sizes are sorted in three, five and eight runs. If few items are left to merge, each is
        // inserted; if many are, they are sorted first.
        for (const qsizetype first : {6200, 10'300, 16'900, 17'000}) {
            ItemList items = all.first(first);
            sortItems(items, order);
            // Merging starts from a sorted list, so that is checked first.
            ASSERT_TRUE(std::ranges::is_sorted(
                items, [&](const ItemRef &a, const ItemRef &b) { return compareItems(*a, *b, order) < 0; }));
            // The items left, 10,800, 6,700, 100 or none, stood later in the full list, so in a
            // tie they have to go behind those already sorted.
            mergeItems(items, all.sliced(first), order);
            EXPECT_TRUE(items == expected) << order[0].key.toStdString() << ' ' << first;
        }
    }
}
