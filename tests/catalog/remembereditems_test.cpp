/*
 * Checks that remembered items lead to the same photos after catalogs change, and to nothing
 * rather than to a wrong photo. Most of the work is in the sample data: born() derives a creation
 * date from the size, so a test decides by size alone which files are the same photo. Tests
 * remember an item, update or edit the catalog, and compare the path from found() with the
 * expected one. Others check FormerVersion, which maps the IDs of an earlier version to those of
 * the current one.
 */
#include "catalog/changes/remembereditems.h"

#include "catalog/database/catalogupdate.h"
#include "catalog/entries/formerversion.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/versions/thumbnails.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "platform/files/hangingservers.h"
#include "support/hangingserver.h"
#include "support/volumetable.h"

#include <gtest/gtest.h>

namespace {
// Photos keep their creation date if people rename or edit them. Here it's the last digit of the size.
void born(NewCatalog &catalog)
{
    for (quint64 index = 0; index < catalog.data.count(); ++index) {
        ItemRecord record = *catalog.data.recordAt(index);
        // Sizes 11 and 21 both give 30,000,001, so a file that grows from 11 to 21 is an edited
        // photo. Size 12 gives 30,000,002 and thus another photo.
        record.created = 30'000'000 + TMTime(record.size() % 10);
        // The record above is a copy, so the new date has to be written back into the catalog.
        memSetItem(catalog.data.items, index, &record);
    }
}

std::string found(const RememberedItems &items)
{
    // value(0) gives an empty reference if nothing was found, where [0] would read past the end.
    const ItemRef item = items.find().value(0);
    // Drops everything up to the first colon, which is the catalog's own name, so "Trips:in:c.jpg"
    // becomes "in:c.jpg".
    return item ? item->fullItemPath().section(':', 1).toStdString() : "gone";
}
}

TEST(RememberedItems, FollowTheirFilesThroughUpdates)
{
    enum class By { Us, AnotherComputer };
    const struct {
        const char *what;
        By whom;
        std::vector<SampleFile> now;
        // In "exchanged", the photo with size 11 is now called b.jpg. Comparing both versions
        // finds it there. With only the stored values, the name leads to a photo with another
        // date, so the answer is "gone" and not the wrong a.jpg.
        std::string expected, afterRestart; // then the version before the update isn't known
    } cases[] = {
        {"new IDs", By::Us, {{"0.jpg", 10}, {"a.jpg", 11}, {"b.jpg", 12}}, "a.jpg", "a.jpg"},
        {"exchanged", By::Us, {{"0.jpg", 10}, {"a.jpg", 12}, {"b.jpg", 11}}, "b.jpg", "gone"},
        {"moved", By::Us, {{"in/c.jpg", 11}, {"b.jpg", 12}}, "in:c.jpg", "gone"},
        {"edited", By::Us, {{"0.jpg", 10}, {"a.jpg", 21}, {"b.jpg", 12}}, "a.jpg", "a.jpg"},
        {"replaced by another", By::Us, {{"a.jpg", 12}}, "gone", "gone"},
        {"new IDs", By::AnotherComputer, {{"0.jpg", 10}, {"a.jpg", 11}, {"b.jpg", 12}}, "a.jpg", "a.jpg"},
        {"exchanged", By::AnotherComputer, {{"a.jpg", 12}, {"b.jpg", 11}}, "b.jpg", "gone"},
    };
    const SampleLibrary library;
    for (const auto &[what, whom, now, expected, afterRestart] : cases) {
        SCOPED_TRACE(what);
        const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}}, nullptr, born);
        const RememberedItems items({itemAt(trips, "a.jpg")});
        // Stored before the update, as if the program had quit then and started again afterwards.
        const QVariantList stored = items.toStore();
        NewCatalog fresh;
        fresh.data = sampleItems(now);
        born(fresh);
        if (whom == By::Us) {
            // The test posts both notices itself, one on each side of the update, so that it can
            // look at the items in between.
            Notifications::center().post(Notify::CatalogWillUpdate, trips->token());
            ASSERT_EQ(lsDoAnUpdate(std::move(fresh), trips->itemID()), 0);
        } else
            updateElsewhere(trips, fresh.data);
        // By now 0.jpg may have taken the ID that a.jpg had, so an item that still used its old ID
        // would show another photo.
        EXPECT_EQ(found(items), expected) << "before windows hear of the update";
        if (whom == By::Us)
            Notifications::center().post(Notify::CatalogUpdated, trips->token());
        else
            RunLoop::runFor(0.01);
        EXPECT_EQ(found(items), expected);
        // These items are made from the stored list alone and know nothing of the ones above.
        EXPECT_EQ(found(RememberedItems::fromStored(stored, {})), afterRestart);
    }
}

// Windows have the old IDs until they hear of the update.
TEST(RememberedItems, ChosenAfterAnUntoldUpdateAreNeverOthers)
{
    const SampleLibrary library;
    for (const bool inMemory : {true, false}) {
        SCOPED_TRACE(inMemory);
        const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}}, nullptr, born);
        const ItemRef chosen = itemAt(trips, "a.jpg");
        const CatalogRef catalog = CatalogList::singleton().find(trips->itemID());
        ASSERT_EQ(CatalogStorage::save(*catalog), 0);
        // The first round skips unload() because || stops at true. The second one has to drop
        // something from memory, and the save before it keeps the contents on disk.
        ASSERT_TRUE(inMemory || CatalogStorage::unload(*catalog) > 0);
        updateElsewhere(trips, sampleItems({{"0.jpg", 10}, {"a.jpg", 11}, {"b.jpg", 12}}));
        // The chosen item still has the ID from before the update, which now belongs to 0.jpg.
        const RememberedItems items({chosen});
        // The old contents can tell which photo the ID meant only while they are in memory.
        // Otherwise no answer is better than 0.jpg.
        const std::string expected = inMemory ? "a.jpg" : "gone";
        EXPECT_EQ(found(items), expected);
        RunLoop::runFor(0.01);
        EXPECT_EQ(found(items), expected);
    }
}

TEST(RememberedItems, StayTheSameIfPeopleExchangeNamesHere)
{
    const SampleLibrary library;
    // Both files have the same size and therefore the same date, so only their IDs tell them
    // apart.
    const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 11}}, nullptr, born);
    const quint32 a = itemAt(trips, "a.jpg")->itemSubID(), b = itemAt(trips, "b.jpg")->itemSubID();
    const RememberedItems items({itemAt(trips, "a.jpg")});
    // The names are exchanged by way of x.jpg, so that the two files never share a name between
    // the steps.
    ASSERT_EQ(dbCatItemFilesWereRenamed(trips->itemID(), {{a, "x.jpg"}, {b, "a.jpg"}}), 0);
    ASSERT_EQ(dbCatItemFilesWereRenamed(trips->itemID(), {{a, "b.jpg"}}), 0);
    EXPECT_EQ(found(items), "b.jpg");
    EXPECT_EQ(found(RememberedItems::fromStored(items.toStore(), {})), "b.jpg");
}

TEST(RememberedItems, StoredByAnOlderVersionAreFoundByName)
{
    const SampleLibrary library;
    const ItemRef trips = library.add("Trips", {{"a.jpg", 11}}, nullptr, [](NewCatalog &catalog) {
        born(catalog);
        catalog.block.mCatalogIs64 = false; // so it has no date of its last update
    });
    // Written out by hand instead of with toStore(), so the test still covers this form if
    // toStore() changes.
    const QVariantList stored{
        dbGetCatalogUUID(trips->itemID()), itemAt(trips, "a.jpg")->itemSubID(), QString(), "a.jpg"};
    EXPECT_EQ(found(RememberedItems::fromStored(stored, {})), "a.jpg");
}

TEST(FormerVersion, IsSharedOnlyUntilTheCatalogIsEdited)
{
    const SampleLibrary library;
    const quint32 trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}}, nullptr, born)->itemID();
    // Kept until the end of the test, so the version made after the deletion can't get the same
    // address and seem equal.
    const auto older = FormerVersion::of(CatalogSnapshot(trips));
    ASSERT_EQ(dbDeleteCatalogItem(trips, 2), 0);
    const auto former = FormerVersion::of(CatalogSnapshot(trips));
    EXPECT_NE(former, older);
    // Without an edit in between, the same version is handed out again instead of a second copy.
    EXPECT_EQ(former, FormerVersion::of(CatalogSnapshot(trips)));

    NewCatalog fresh;
    fresh.data = sampleItems({{"0.jpg", 10}, {"a.jpg", 11}});
    born(fresh);
    ASSERT_EQ(lsDoAnUpdate(std::move(fresh), trips), 0);
    // The ID 1 was a.jpg. In the update 0.jpg comes first, so a.jpg now has the ID 2.
    EXPECT_EQ(former->comparedWith(CatalogSnapshot(trips)).find(1), 2u);
    // This deletes a.jpg under its new ID, and 0 says that the photo has no counterpart any more.
    ASSERT_EQ(dbDeleteCatalogItem(trips, 2), 0);
    EXPECT_EQ(former->comparedWith(CatalogSnapshot(trips)).find(1), 0u);
}

// Albums and Undo compare versions on the thread with the windows.
TEST(FormerVersion, DoesNotWaitForThumbnailsOnAServerThatHangs)
{
    constexpr auto longestTrust = std::chrono::milliseconds(60); // in the server's last answer
    const SharedFolder shared;
    const VolumeTable table;
    // The table declares the shared folder to be on a network volume, so that its files are
    // treated as those of a server.
    ASSERT_TRUE(table.write("[{\"mountPath\": \"" + shared.folder().toUtf8() + "\", \"network\": true}]"));
    const CatalogRef catalog = shared.create("a.tavrolind7", sampleItems({{"1.jpg"}, {"2.jpg"}}), true);
    const Thumbnails thumbnails = storedThumbnails(catalog->contents().data, catalog->path());
    platform::neverWait();
    EXPECT_NE(thumbnails.checksum(1), 0u);
    {
        const HangingServer server;
        // Outlasts the time for which the answer to checksum(1) vouches for the server. Before
        // that, the next call might still try to read.
        std::this_thread::sleep_for(longestTrust);
        // The result is 0, for unknown, instead of a wait for the server.
        EXPECT_EQ(thumbnails.checksum(2), 0u);
    }
    // Has to be reached even after a failure, or later tests would run with the setting. That's
    // why the checks since neverWait() use EXPECT, which doesn't return.
    platform::neverWait(false);
    EXPECT_EQ(thumbnails.size(2), quint64(sampleThumbnail(2).size()));
}

TEST(RememberedItems, NewFilesDoNotTakeThePlaceOfDeletedOnes)
{
    const SampleLibrary library;
    // Size 23 gives a date ending in 3, so the new a.jpg is another photo with the old name. Size
    // 11 gives the old date again, so the deleted photo has come back.
    for (const auto &[size, expected] : {std::pair(23, "gone"), std::pair(11, "a.jpg")}) {
        SCOPED_TRACE(size);
        const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}}, nullptr, born);
        const RememberedItems items({itemAt(trips, "a.jpg")});
        ASSERT_EQ(dbDeleteCatalogItems(trips->itemID(), {itemAt(trips, "a.jpg")->itemSubID()}, false), 0);
        EXPECT_EQ(found(items), "gone");
        // Posted after the deletion, so the version before this update no longer contains a.jpg.
        Notifications::center().post(Notify::CatalogWillUpdate, trips->token());
        NewCatalog fresh;
        fresh.data = sampleItems({{"a.jpg", quint64(size)}, {"b.jpg", 12}});
        born(fresh);
        ASSERT_EQ(lsDoAnUpdate(std::move(fresh), trips->itemID()), 0);
        Notifications::center().post(Notify::CatalogUpdated, trips->token());
        EXPECT_EQ(found(items), expected);
    }
}
