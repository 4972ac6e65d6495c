/*
 * Edits a small sample catalog through the functions for single items and compares the result with
 * fresh reads, with the files on disk and with the announcements sent. The fixture builds a new
 * library and disk for each test, finds items by path and can close and reopen the library to see
 * what was really stored. expectTrueTotals() adds up the catalog independently of the stored
 * totals, so it can follow any series of edits. Most moves and renames are checked twice, in the
 * catalog and on disk, since the two can differ on purpose.
 */
#include "catalog/entries/itemedits.h"

#include "catalog/contents/statistics.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itemmoving.h"
#include "catalog/entries/itemreads.h"
#include "catalog/entries/metadataedits.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/statisticsgenerator.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/announce.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"
#include "support/hangingserver.h"
#include "support/volumetable.h"

#include <gmock/gmock.h>
#include <random>
#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
class ItemEdits : public testing::Test {
protected:
    QString text(const QString &path, ItemString::Code selector) const
    {
        return dbGetCatItemString(m_id, id(path), selector);
    }
    quint64 size(const QString &path) const
    {
        return dbGetCatItemIntegerData(m_id, id(path), ItemNumber::Size);
    }
    // Gives 0 for a path that isn't in the catalog. As 0 also stands for the top level, a mistyped
    // path in a test doesn't fail here but addresses the top level. The id is looked up on each
    // call because a move can renumber items.
    quint32 id(const QString &path) const { return itemAt(CatalogList::singleton().find(m_id), path); }
    QByteArray thumbnail(const QString &path) const
    {
        return dbGetBLOBForCatItem(m_id, id(path), BlockType::Thumbnail);
    }

    // Closes and reopens the library, so that later reads see what was stored and not what was
    // left in memory. The catalog is then found by its name, as the old id needn't be valid any
    // more.
    void restart()
    {
        m_library.quit();
        m_library.open();
        m_id = dbGetCatalogIDFromName("Disk");
    }

    // Adds up the files again and compares the totals with those of every folder and the catalog.
    void expectTrueTotals() const
    {
        const CatalogSnapshot catalog(m_id);
        QHash<quint32, quint64> sizes, children;
        quint64 files = 0;
        // Goes from the last record to the first. A parent has a smaller id than its children, so
        // by the time a folder is reached, everything inside it has been added to sizes and
        // children. Going forwards would compare each folder with sums that are still empty.
        for (quint64 i = catalog.data().count(); i-- > 0;) {
            const ItemRecord &item = *catalog.data().recordAt(i);
            ASSERT_LT(item.parent, item.id);
            ASSERT_TRUE(item.parent == 0 || catalog.data().record(item.parent));
            if (item.isFolder()) {
                EXPECT_EQ(item.size(), sizes.value(item.id)) << item.id;
                // The type of a folder holds the number of its direct children, so it must change
                // with every add, move and delete.
                EXPECT_EQ(item.type, children.value(item.id)) << item.id;
                EXPECT_EQ(catalog.children(item.id).size(), item.type) << item.id;
            }
            files += !item.isFolder();
            sizes[item.parent] += item.size();
            ++children[item.parent];
        }
        EXPECT_EQ(catalog.block().mNumberOfFiles, files);
        EXPECT_EQ(catalog.block().mNumberOfItems(), catalog.data().count());
        // Items at the top level have parent 0, so the sum for 0 is that of the whole catalog.
        EXPECT_EQ(dbGetCatalogIntegerData(m_id, CatalogNumber::UsedSize), sizes.value(0));
        // A deleted item must not leave fields behind, so each field needs a record with its id.
        for (const flexRecord &field : catalog.data().fields)
            EXPECT_TRUE(catalog.data().record(field.id)) << field.id;
    }

    // The order of these three matters: the disk is built in the library, and the id is taken from
    // the disk. The sizes add up to 313 for 2019, 400 for 2020 and 50 for old, 763 in all, and
    // later tests count on these numbers.
    SampleLibrary m_library;
    SampleVolume m_disk{m_library,
        {{"2019/Rome/IMG_1.JPG", 100}, {"2019/Rome/IMG_1.xmp", 1}, {"2019/Rome/IMG_1.JPG.phos", 2},
            {"2019/Rome/Forum/arch.jpg", 200}, {"2019/notes.txt", 10}, {"2020/Oslo/fjord.jpg", 400},
            {"old/a.txt", 20}, {"old/deep/b.txt", 30}}};
    quint32 m_id = m_disk.id();
};
}

TEST_F(ItemEdits, EveryKindOfEditSurvivesARestart)
{
    // A metadata edit reads the size again from a mounted disk, which would replace the 150 set
    // below.
    m_disk.isMounted = false;
    const quint32 photo = id("2019/Rome/IMG_1.JPG");
    const QDateTime taken = civilDateTime(2019, 7, 28, 14, 3, 59);
    const MetadataChange everyValue = {
        .texts = {{IptcText::SubLocation, "Forum"}, {IptcText::City, "Rome"}, {IptcText::State, "Lazio"},
            {IptcText::Country, "Italy"}, {StringType::AltText, "Round"}},
        .keywords = {.add = {"Italy|Rome", "Europe"}},
        .people = {.add = {"Ann", "Bo"}},
        .annotations = {{"Film", "Agfa"}, {"Roll", "7"}},
        .rating = 9,
        .dateCreated = convTMTimeToNSDate(31'000'020),
        .captureDate = taken,
        .exifTexts = {{ExifText::CameraModel, "Box"}},
        .lens = "50 mm",
        .position = ExifPosition{-41.5, 12.25, -20.9, 90.7}};
    // Applied after everyValue to show how a second change merges with the first: an empty text
    // removes a value, values that aren't mentioned stay, and keepsPlace lets the azimuth change
    // without losing latitude, longitude and altitude.
    const MetadataChange furtherValues = {
        .texts = {{IptcText::City, "Roma"}, {IptcText::State, ""}, {IptcText::Caption, "A dome"}},
        .keywords = {.remove = {"Europe"}},
        .people = {.remove = {"Bo"}},
        .annotations = {{"Film", "Kodak\n5"}, {"Roll", ""}},
        .position = ExifPosition{.azimuth = 180},
        .keepsPlace = true};
    // The elements of a braced list are evaluated from left to right, so the edits run in this
    // order, and each id() sees the catalog as the edits before it left it. new.jpg must be added
    // before Rome moves away, and a.txt must leave old before old is deleted.
    const int results[] = {
        dbSetCatalogItemLabel(m_id, photo, 7),
        dbSetCatalogItemComment(m_id, photo, "Früh"),
        dbSetCatalogItemName(m_id, photo, "Dome.JPG", false),
        dbSetCatItemString(m_id, photo, ItemString::TextExcerpt, "SPQR"),
        dbSetCatItemString(m_id, photo, ItemString::FinderTags, "red\rold"),
        dbSetCatItemString(m_id, photo, ItemString::Isrc, "DE-1"),
        dbChangeCatItemAttributes(m_id, photo, 0, 31'000'000, 150),
        dbChangeCatItemExtraNameData(m_id, photo, ItemField::MoreText, "more"),
        dbChangeCatItemDetailsData(m_id, photo, ItemDetail::AnalysisCache, "bytes"),
        dbReplaceCatItemDetailsString(m_id, photo, ItemDetail::TimeCode, "gone"),
        dbDeleteCatItemDetail(m_id, photo, ItemDetail::TimeCode),
        dbChangeCatItemDetailsUInt32(m_id, photo, ItemDetail::ShutterCount, 4711),
        dbCatItemWriteTMLongDateTime(m_id, id("2019/notes.txt"), ItemDetail::CaptureDate, 1ull << 40),
        dbCatItemSetMoreFlag(m_id, photo, 5, true),
        dbCatItemSetMoreFlag(m_id, photo, 1, false),
        dbChangeCatItemMetadata(m_id, photo, everyValue),
        dbChangeCatItemMetadata(m_id, photo, furtherValues),
        dbChangeCatItemMetadata(m_id, id("2020/Oslo/fjord.jpg"), {.position = ExifPosition{1, 1}}),
        dbChangeCatItemMetadata(m_id, id("2020/Oslo/fjord.jpg"), {.removesPosition = true}),
        dbUpdateCatItemBLOB(m_id, id("2020/Oslo/fjord.jpg"), BlockType::Thumbnail, "A THUMBNAIL OF OSLO"),
        dbCatItemAddItem(m_id, id("2019/Rome/Forum"), {"new.jpg", false, 1000, 5, 6}),
        dbMoveCatItemToNewFolder(m_id, id("2019/Rome"), id("2020/Oslo")),
        dbMoveCatItemToNewFolder(m_id, id("old/a.txt"), id("2019")),
        dbDeleteCatalogItem(m_id, id("old")),
        dbCatItemAddItem(m_id, 0, {"later", true}),
    };
    EXPECT_THAT(results, testing::Each(0));
    restart();

    expectTrueTotals();
    // fjord.jpg has 400. Rome brings the photo, now 150, its two sidecars with 1 and 2, arch.jpg
    // with 200 and the added new.jpg with 1000.
    EXPECT_EQ(size("2020"), 400u + 150 + 1 + 2 + 200 + 1000);
    EXPECT_EQ(size("2019"), 30u);
    EXPECT_EQ(id("old"), 0u);
    const QString dome = "2020/Oslo/Rome/Dome.JPG";
    // The sample disk gives each file its first path as its thumbnail, so the bytes tell which
    // file a thumbnail came from, even after moves and renames. Files added later have none.
    const std::pair<QString, QByteArray> thumbnails[] = {{dome, "2019/Rome/IMG_1.JPG"},
        {"2020/Oslo/Rome/Forum/arch.jpg", "2019/Rome/Forum/arch.jpg"}, {"2019/a.txt", "old/a.txt"},
        {"2020/Oslo/fjord.jpg", "A THUMBNAIL OF OSLO"}, {"2020/Oslo/Rome/Forum/new.jpg", {}}, {"later", {}}};
    for (const auto &[path, bytes] : thumbnails)
        EXPECT_EQ(thumbnail(path), bytes) << qPrintable(path);

    const ItemRef item = VextalItem::itemWithCatItem(m_id, id(dome));
    EXPECT_TRUE(item->hasPhotoThumbnail());
    EXPECT_EQ(item->currentLabelIndex(), 7);
    EXPECT_EQ(item->comment(), "Früh");
    // The rename was made in the catalog only, so the file keeps its name although the path now
    // ends in Dome.JPG.
    EXPECT_EQ(item->fileName(), "IMG_1.JPG");
    EXPECT_EQ(item->contentExcerpt(), "SPQR");
    EXPECT_EQ(text(dome, ItemString::FinderTagsInOneLine), "red old");
    EXPECT_EQ(text(dome, ItemString::Isrc) + text(dome, ItemString::MoreText), "DE-1more");
    EXPECT_EQ(item->modificationDate(), convTMTimeToNSDate(31'000'000));
    // The 0 passed for the creation date above left the old date as it was.
    EXPECT_EQ(item->creationDate(), convTMTimeToNSDate(30'000'000 + photo));
    EXPECT_EQ(item->details().data(ItemDetail::AnalysisCache), "bytes");
    EXPECT_EQ(item->exifTag(ExifTag::LensName), "50 mm");
    EXPECT_FALSE(item->details().has(ItemDetail::TimeCode));
    EXPECT_EQ(item->details().number(ItemDetail::ShutterCount), 4711u);
    // The flags are given as bits: setting 5 sets 4 and 1, and clearing 1 leaves 4.
    EXPECT_EQ(item->details().number(ItemDetail::MoreFlags), 4u);
    EXPECT_TRUE(ItemReader(m_id, id("2019/notes.txt")).hasFlag(ItemFlag::HasDetails));
    EXPECT_EQ(dbGetCatItemDetails(m_id, id("2019/notes.txt")).number(ItemDetail::CaptureDate), 1ull << 40);
    const ExifPosition place = item->geotag().value();
    // The altitude loses its fraction, from -20.9 to -20, and only the azimuth comes from the
    // second change.
    EXPECT_THAT((std::array{place.latitude, place.longitude, place.altitude, place.azimuth}),
        ElementsAre(-41.5, 12.25, -20, 180));
    EXPECT_FALSE(dbGetCatItemAttribute(m_id, id("2020/Oslo/fjord.jpg"), ItemAttribute::HasGps));
    EXPECT_EQ(item->exifTag(ExifText::CameraModel), "Box");
    EXPECT_EQ(item->EXIFCrDate(), taken);
    // The 9 that was set is limited to 5.
    EXPECT_EQ(item->rating(), 5);
    EXPECT_EQ(item->iptcDate(), convTMTimeToNSDate(31'000'020));
    EXPECT_THAT(item->xmpMixedKeywordsForDisplay(), ElementsAre("Italy|Rome"));
    // The state was emptied by the second change, so it is left out along with its comma.
    EXPECT_EQ(item->iptcStringForType(IptcText::Location), "Forum, Roma, Italy");
    EXPECT_THAT(item->xmpPersonsArray(), ElementsAre("Ann"));
    EXPECT_EQ(item->iptcStringForType(IptcText::CustomFields), "Film=Kodak 5");
    EXPECT_EQ(text(dome, ItemString::Caption) + item->detailString(ItemDetail::AltText), "A domeRound");
}

TEST_F(ItemEdits, TotalsAndThumbnailsSurviveAnyOrderOfAddsMovesAndDeletes)
{
    // A fixed seed repeats the same steps in each run, so a failure can be reproduced. The loop
    // ends at the first failure, because later steps would only report its consequences.
    std::mt19937 random(7);
    for (int step = 0; step < 400 && !HasFailure(); ++step) {
        const std::vector<quint32> all = CatalogSnapshot(m_id).descendants(0);
        // Picks 0, the top level, about once in eight times and whenever the catalog is empty. The
        // test for empty comes first because the remainder by a size of 0 would be undefined.
        const auto any = [&] { return all.empty() || random() % 8 == 0 ? 0 : all[random() % all.size()]; };
        const quint32 item = any();
        const bool isFolder = item == 0 || dbGetCatItemAttribute(m_id, item, ItemAttribute::Folder);
        // Ten of the 400 steps reach this, namely 39, 79 and so on up to 399, unless the top level
        // was picked. The second id may equal the first or lie inside it, and the call must still
        // succeed.
        if (step % 40 == 39 && item != 0)
            EXPECT_EQ(dbDeleteCatalogItems(m_id, {item, all[random() % all.size()]}), 0);
        else if (step % 4 == 0)
            EXPECT_EQ(
                dbCatItemAddItem(m_id, item, {"added", random() % 2 == 0, random() % 1000}) == 0, isFolder);
        else if (step % 4 == 1 && !isFolder)
            EXPECT_EQ(dbChangeCatItemAttributes(m_id, item, 0, 0, random() % 1000), 0);
        else if (step % 4 == 2)
            dbMoveCatItemToNewFolder(m_id, item, any()).ignore("many random moves are impossible");
        else {
            // Also reached by steps that should have changed a file but picked a folder. The three
            // pairs are drawn independently, so they may repeat an item, contradict each other or
            // name the top level.
            QHash<quint32, quint32> newIDs;
            dbCatItemFilesWereMoved(m_id, {{item, any()}, {any(), any()}, {any(), any()}}, &newIDs)
                .ignore("the same");
        }
        expectTrueTotals();
        for (quint32 file : AllItemsToList(m_id, 0, FileClass::All)) {
            const QString name = dbGetCatItemString(m_id, file, ItemString::Name);
            const QString picture = dbGetBLOBForCatItem(m_id, file, BlockType::Thumbnail);
            // Names don't change in this test, so the last part of the thumbnail's path must still
            // be the file's name, even if a move has given the file another id.
            EXPECT_EQ(picture.section('/', -1), name == "added" ? QString() : name);
        }
    }
}

TEST_F(ItemEdits, ANewItemNeverShowsTheThumbnailOfADeletedOne)
{
    const quint32 last = id("old/deep/b.txt");
    ASSERT_EQ(dbDeleteCatalogItem(m_id, last), 0);
    EXPECT_TRUE(dbGetBLOBForCatItem(m_id, last, BlockType::Thumbnail).isNull());
    restart();
    quint32 added = 0;
    ASSERT_EQ(dbCatItemAddItem(m_id, 0, {"new.jpg"}, &added), 0);
    // The id of a deleted item isn't given out again, even after a restart. If it were, the new
    // item could find the old one's thumbnail under it.
    EXPECT_GT(added, last);
    EXPECT_TRUE(thumbnail("new.jpg").isNull());
}

TEST_F(ItemEdits, MovesAreAnnouncedAndRefusedIntoTheirOwnSubtreeOrAFile)
{
    Announcements heard;
    const QString token = " cCiT " + QString::number(m_id);
    QObject observer;
    QList<quint32> renumbered;
    Notifications::center().observe(Notify::ItemsRenumbered, &observer,
        [&](const RenumberedItems &items) { renumbered += items.newIDs.keys(); });
    // The folder itself, a folder inside it and a file are all impossible targets. The first two
    // would cut the folder off from the top level.
    for (const char *target : {"2019", "2019/Rome/Forum", "old/a.txt"})
        EXPECT_EQ(dbMoveCatItemToNewFolder(m_id, id("2019"), id(target)), Result::Failed) << target;
    // Rome is already in 2019, so this succeeds without changing or announcing anything.
    EXPECT_EQ(dbMoveCatItemToNewFolder(m_id, id("2019/Rome"), id("2019")), 0);
    EXPECT_THAT(heard.taken(), ElementsAre());

    const quint32 deep = id("old/deep"), file = id("old/deep/b.txt");
    quint32 now = 0;
    EXPECT_EQ(dbMoveCatItemToNewFolder(m_id, deep, id("2019"), &now), 0);
    // 2019 has a smaller id than deep, so deep can keep its own.
    EXPECT_EQ(now, deep);
    EXPECT_THAT(heard.taken(), ElementsAre("5" + token));
    EXPECT_EQ(dbCatItemAddItem(m_id, 0, {"young", true}), 0);
    // young was added last and has a larger id than deep. As a parent needs the smaller id, deep
    // and the file in it are renumbered, and the new id comes back in now.
    EXPECT_EQ(dbMoveCatItemToNewFolder(m_id, deep, id("young"), &now), 0);
    EXPECT_EQ(now, id("young/deep"));
    EXPECT_THAT(heard.taken(), ElementsAre("6" + token, "4" + token, "5" + token));
    // The keys are the ids from before the move. The first move adds none, as it renumbered
    // nothing.
    EXPECT_THAT(renumbered, testing::UnorderedElementsAre(deep, file));
}

TEST_F(ItemEdits, AnOlderCatalogAcceptsAnyLetters)
{
    const CatalogRef catalog = CatalogList::singleton().find(m_id);
    ASSERT_EQ(catalog->edit([](Catalog::Edit &edit) {
        edit.block.mCatalogIs64 = false;
        edit.block.mMoreFlags = 0;
        return 0;
    }),
        0);
    // These letters fit the encoding the catalog has, so it stays as it is. The Ł further down
    // doesn't fit, and storing it must not damage this earlier comment.
    ASSERT_EQ(dbSetCatalogItemComment(m_id, id("old/a.txt"), "Köln"), 0);
    EXPECT_FALSE(catalog->usesUtf8());
    m_disk.isMounted = false;
    ASSERT_EQ(dbSetCatalogItemComment(m_id, id("2019/notes.txt"), "Łódź"), 0);
    ASSERT_EQ(dbSetCatalogComment(m_id, "Kraków"), 0);
    restart();
    EXPECT_EQ(text("2019/notes.txt", ItemString::Comment), "Łódź");
    EXPECT_EQ(text("old/a.txt", ItemString::Comment), "Köln");
    EXPECT_EQ(dbGetCatalogString(m_id, CatalogString::Comment), "Kraków");
}

TEST_F(ItemEdits, ACatalogThatIsBeingUpdatedRefuses)
{
    const CatalogRef catalog = CatalogList::singleton().find(m_id);
    const QByteArray before = description(catalog);
    const quint32 item = id("old/a.txt");
    // Marks the catalog as being updated until the end of the test, so the edits and the
    // comparison after them run under it. The id is looked up before.
    const CatalogInUse updating(catalog, CatalogUse::Update);
    const int results[] = {dbSetCatalogItemLabel(m_id, item, 1), dbSetCatalogItemComment(m_id, item, "no"),
        dbSetCatalogItemName(m_id, item, "no", true), dbCatItemAddItem(m_id, 0, {"no"}),
        dbDeleteCatalogItem(m_id, item), dbMoveCatItemToNewFolder(m_id, item, 0)};
    EXPECT_THAT(results, testing::Each(Result::Busy));
    EXPECT_EQ(description(catalog), before);
    EXPECT_EQ(dbGetLastUsedCatItemID(m_id), noID);
}

TEST_F(ItemEdits, EditsWithoutAChangeNeedNoSaveAndFailuresAreReturned)
{
    const quint32 item = id("old/a.txt");
    EXPECT_EQ(dbSetCatalogItemComment(m_id, item, "Keep"), 0);
    // Saving clears the need to save that the first comment caused. From here on, each call either
    // repeats what is stored or fails, so the catalog must still count as saved at the end.
    EXPECT_EQ(lsSaveOneCatalog(m_id), 0);
    EXPECT_EQ(dbSetCatalogItemComment(m_id, item, "Keep"), 0);
    EXPECT_EQ(dbSetCatalogItemLabel(m_id, item, 0), 0);
    EXPECT_EQ(dbSetCatalogItemLabel(m_id, item, 16), Result::Failed);
    // One unknown id makes the whole call fail, and the item that does exist stays. The last line
    // of the test still finds its comment.
    EXPECT_EQ(dbDeleteCatalogItems(m_id, {item, 999}), Result::Failed);
    // The present thumbnail is the path old/a.txt, only 9 bytes, and 500 bytes aren't accepted in
    // its place.
    EXPECT_NE(dbUpdateCatItemBLOB(m_id, item, BlockType::Thumbnail, QByteArray(500, 'x')), 0);
    EXPECT_NE(dbUpdateCatItemBLOB(m_id, item, BlockType::AudioPreview, "x"), 0);
    EXPECT_EQ(dbChangeCatItemMetadata(m_id, 999, {.rating = 1}), Result::NotFound);
    // A name can't be set as a plain string. It has to go through dbSetCatalogItemName(), which
    // also refuses a name that a neighbour has, as the next line shows.
    EXPECT_EQ(dbSetCatItemString(m_id, item, ItemString::Name, "x"), -5);
    EXPECT_EQ(dbSetCatalogItemName(m_id, id("2019/notes.txt"), "Rome", false), Result::FileExistsAlready);
    EXPECT_FALSE(lsCatalogNeedsSave(m_id));
    EXPECT_EQ(text("old/a.txt", ItemString::Comment), "Keep");
}

TEST_F(ItemEdits, AMetadataEditUpdatesTheSizesOfTheFileAndItsFolders)
{
    const QString path = "2019/Rome/Forum/arch.jpg";
    EXPECT_EQ(dbChangeCatItemExtraNameData(m_id, id(path), ItemField::Checksum, QByteArray(16, 'c')), 0);
    EXPECT_EQ(feSetFileSize(m_disk.path(path), 5000), 0);
    // The rating is only the occasion: the edit also reads the size of the file, finds 5000
    // instead of 200 and drops the checksum, which belonged to the earlier contents.
    ASSERT_EQ(dbChangeCatItemMetadata(m_id, id(path), {.rating = 3}), 0);
    EXPECT_EQ(size(path), 5000u);
    EXPECT_TRUE(dbGetCatItemExtraNameData(m_id, id(path), ItemField::Checksum).isNull());
    ASSERT_EQ(dbUpdateDatesAndSizesForItem(m_id, id("2019")), 0); // a folder keeps its total size
    expectTrueTotals();
    EXPECT_EQ(dbDeleteCatalogItem(m_id, id(path)), 0);
    // The delete must subtract the new size: 313 grew to 5113, and 5113 - 5000 = 113. With the old
    // 200 it would be 4913. The catalog goes from 5563 to 563 in the same way.
    EXPECT_EQ(size("2019"), 113u);
    EXPECT_EQ(CatalogSnapshot(m_id).block().mRealContentSize, 563u);
}

TEST_F(ItemEdits, AddingOrDeletingItemsDropsTheStoredStatistics)
{
    // Asks for the statistics as a user would. The first call may store its result, so a later
    // call would repeat the old number if an edit didn't drop it.
    const auto photos = [&] {
        tmCatalogStatsRecord record;
        EXPECT_EQ(dbCatalogGenerateStatistics(m_id, &record), 0);
        return record.numPhotos;
    };
    EXPECT_EQ(photos(), 3u);
    EXPECT_EQ(dbCatItemAddItem(m_id, 0, {"new.png"}), 0);
    EXPECT_EQ(photos(), 4u);
    EXPECT_EQ(dbDeleteCatalogItem(m_id, id("2019")), 0);
    // 2019 held two of the four photos, IMG_1.JPG and arch.jpg. fjord.jpg and new.png remain.
    EXPECT_EQ(photos(), 2u);
}

TEST_F(ItemEdits, RenamingTheFileTakesItsSidecarsAlong)
{
    ASSERT_EQ(m_disk.at("2019/Rome/IMG_1.JPG")->renameTo("Beach.JPG", true), 0);
    // A sidecar can be named in two ways, with its ending added to the full file name or in place
    // of the photo's ending. Both must follow.
    EXPECT_THAT(m_disk.filesOnDisk(),
        testing::IsSupersetOf({"2019/Rome/Beach.JPG", "2019/Rome/Beach.JPG.phos", "2019/Rome/Beach.xmp"}));
    EXPECT_EQ(m_disk.filesInCatalog(), m_disk.filesOnDisk());
}

TEST_F(ItemEdits, SidecarsFollowEvenIfTheServerBeginsToHang)
{
    const VolumeTable table;
    // The table lists the folder of the sample disk as a mounted network volume, so that its files
    // are treated as those of a server. cleanPath() removes a slash at the end.
    const QByteArray folder = QDir::cleanPath(m_disk.path("")).toUtf8();
    ASSERT_TRUE(table.write("[{\"mountPath\": \"" + folder + "\", \"network\": true}]"));
    platform::neverWait();
    {
        // The server object lasts only for this block, so the hanging ends before the move below
        // begins with a server of its own.
        const ServerThatBeginsToHang server(ServerThatBeginsToHang::After::Renaming);
        EXPECT_EQ(m_disk.at("2019/Rome/IMG_1.JPG")->renameTo("Beach.JPG", true), 0);
    }
    platform::beginEvent();
    {
        const ServerThatBeginsToHang server(ServerThatBeginsToHang::After::Renaming);
        EXPECT_TRUE(m_disk.at("2019/Rome/Beach.JPG")->moveToNewFolder(id("old"), true));
    }
    // Puts the setting back for later tests. Nothing between the two calls can leave the test
    // early, as the checks there are EXPECT and not ASSERT.
    platform::neverWait(false);
    EXPECT_THAT(m_disk.filesOnDisk(),
        testing::IsSupersetOf({"old/Beach.JPG", "old/Beach.JPG.phos", "old/Beach.xmp"}));
}

TEST_F(ItemEdits, ARenameThatTheDiskRefusesChangesNothing)
{
    const AnsweredAlerts alerts;
    const QStringList before = m_disk.filesOnDisk();
    const ItemRef item = m_disk.at("old/a.txt");
    // deep is the name of a folder next to the file, and .. can't be a file name.
    for (const char *name : {"deep", ".."})
        EXPECT_NE(item->renameTo(name, true), 0) << name;
    m_disk.isMounted = false;
    EXPECT_EQ(item->renameTo("b.txt", true), -14);
    EXPECT_EQ(alerts.shown.size(), 0); // the caller reports it
    EXPECT_EQ(item->renameTo(" "), -1);
    EXPECT_EQ(m_disk.filesOnDisk(), before);
    EXPECT_EQ(m_disk.filesInCatalog(), before);
}

TEST_F(ItemEdits, TheNameOnDiskIsKeptUntilTheFileIsRenamedToo)
{
    const ItemRef item = m_disk.at("old/a.txt");
    EXPECT_EQ(item->renameTo("first.txt", false), 0);
    // The second rename must not take first.txt for the name on disk. The file is still a.txt, and
    // it can be found by that name as well as by its newest one.
    EXPECT_EQ(item->renameTo("second.txt", false), 0);
    EXPECT_EQ(item->POSIXPathIfOnline(), m_disk.path("old/a.txt"));
    for (const char *name : {"a.txt", "second.txt"})
        EXPECT_EQ(dbFindItemInFolder(m_id, id("old"), name), item->itemSubID());
    // A slash separates folders in a path, so it becomes a colon on disk. Now that both names
    // agree again, the flag for a differing name has to go.
    ASSERT_EQ(item->renameTo("1/2.txt", true), 0);
    EXPECT_EQ(item->POSIXPathIfOnline(), m_disk.path("old/1:2.txt"));
    EXPECT_EQ(dbFindCatItemByFinderPath(m_id, m_disk.path("old/1:2.txt")), item->itemSubID());
    EXPECT_FALSE(ItemReader(m_id, item->itemSubID()).hasFlag(ItemFlag::RenamedInCatalog));
}

TEST_F(ItemEdits, CommentsAndTextsWorkForEveryKindOfItem)
{
    const ItemRef folder = m_library.addFolder("Shelf"), file = m_disk.at("old/a.txt");
    for (const ItemRef &item : {folder, m_disk.catalog, file}) {
        for (const char *const note : {"note", "Note"}) { // a change of case counts
            EXPECT_EQ(item->setComment(note), 0);
            EXPECT_EQ(item->comment(), note);
        }
    }
    for (const char *const place : {"attic", "Attic"})
        EXPECT_EQ(m_disk.catalog->setString(place, StringType::Location), 0);
    // The location belongs to the catalog. A file only passes on that of its catalog and refuses
    // to have one set.
    EXPECT_EQ(file->stringForType(StringType::Location), "Attic");
    EXPECT_EQ(file->setString("Cellar", StringType::Location), -1);
    EXPECT_EQ(m_disk.catalog->renameTo("Archive"), 0);
    EXPECT_TRUE(feFileExists(m_library.path("Archive.tavrolind7")));
}

TEST_F(ItemEdits, MovingAFileMovesItAndItsSidecarsOnDisk)
{
    // Removes the sidecar from the catalog only. It stays on disk and must still move with its
    // photo.
    EXPECT_EQ(dbDeleteCatalogItem(m_id, id("2019/Rome/IMG_1.JPG.phos")), 0); // it isn't cataloged
    ASSERT_TRUE(m_disk.at("2019/Rome/IMG_1.JPG")->moveToNewFolder(id("old"), true));
    ASSERT_TRUE(m_disk.at("old/deep")->moveToNewFolder(0, true));
    QStringList onDisk = m_disk.filesOnDisk();
    EXPECT_THAT(onDisk,
        testing::IsSupersetOf({"old/IMG_1.JPG", "old/IMG_1.JPG.phos", "old/IMG_1.xmp", "deep/b.txt"}));
    onDisk.removeOne("old/IMG_1.JPG.phos");
    EXPECT_EQ(m_disk.filesInCatalog(), onDisk);
    expectTrueTotals();
}

TEST_F(ItemEdits, AMoveAsksBeforeItReplaces)
{
    // Gives the file the name of one that is already in old, so that the move below meets it.
    EXPECT_EQ(m_disk.at("2019/notes.txt")->renameTo("a.txt", true), 0);
    const QStringList before = m_disk.filesOnDisk();
    AnsweredAlerts alerts;
    EXPECT_FALSE(m_disk.at("2019/a.txt")->moveToNewFolder(id("old"), false));
    // value(0) gives an empty alert if none was shown, so the check fails instead of reading past
    // the end.
    EXPECT_THAT(alerts.shown.value(0).message.toStdString(), HasSubstr("a.txt"));
    EXPECT_EQ(m_disk.filesOnDisk(), before);

    alerts.button = "Replace";
    EXPECT_TRUE(m_disk.at("2019/a.txt")->moveToNewFolder(id("old"), false));
    // The thumbnail shows that the file from 2019 now stands here, and not the one that was
    // replaced.
    EXPECT_EQ(thumbnail("old/a.txt"), "2019/notes.txt");
    EXPECT_EQ(m_disk.filesOnDisk().size(), before.size() - 1);
    EXPECT_EQ(m_disk.filesInCatalog(), m_disk.filesOnDisk());
}

TEST_F(ItemEdits, AMoveNeverReplacesAFolder)
{
    ASSERT_EQ(m_disk.at("2020/Oslo")->renameTo("Rome", true), 0);
    const QStringList before = m_disk.filesOnDisk();
    // The answer would allow replacing, but the question must not even come up: the reason is
    // returned in why instead.
    const AnsweredAlerts alerts("Replace");
    Alert why;
    EXPECT_EQ(moveItemWithFile(m_id, id("2020/Rome"), id("2019"), true, &why), Result::FileExistsAlready);
    EXPECT_EQ(why.information, "An item named 'Rome' already exists.");
    EXPECT_TRUE(alerts.shown.isEmpty());
    EXPECT_EQ(m_disk.filesOnDisk(), before);
    EXPECT_EQ(m_disk.filesInCatalog(), before);
}

TEST_F(ItemEdits, AMoveNamesTheFileItWouldReplaceAndNotTheNameInTheCatalog)
{
    ASSERT_EQ(m_disk.at("2019/notes.txt")->renameTo("a.txt", true), 0);
    // Only the name in the catalog changes. No item in old is called My notes.txt, so the clash
    // shows only if the names on disk are compared, and the question must name a.txt.
    ASSERT_EQ(m_disk.at("2019/a.txt")->renameTo("My notes.txt", false), 0);
    const AnsweredAlerts alerts;
    EXPECT_FALSE(m_disk.at("2019/My notes.txt")->moveToNewFolder(id("old"), false));
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(alerts.shown[0].message.toStdString(), HasSubstr("'a.txt'"));
}

TEST_F(ItemEdits, AReplacedFileTakesItsSidecarsToTheTrash)
{
    const AnsweredAlerts alerts("Replace");
    ASSERT_EQ(m_disk.at("2020/Oslo/fjord.jpg")->renameTo("IMG_1.JPG", true), 0);
    EXPECT_TRUE(m_disk.at("2020/Oslo/IMG_1.JPG")->moveToNewFolder(id("2019/Rome"), true));
    EXPECT_EQ(thumbnail("2019/Rome/IMG_1.JPG"), "2020/Oslo/fjord.jpg");
    // The xmp and phos files of the replaced photo are gone too. Left behind, they would pass for
    // sidecars of the new IMG_1.JPG. One question covers the photo and its sidecars.
    EXPECT_EQ(m_disk.filesOnDisk().filter("Rome"),
        QStringList({"2019/Rome/Forum/arch.jpg", "2019/Rome/IMG_1.JPG"}));
    EXPECT_EQ(m_disk.filesInCatalog(), m_disk.filesOnDisk());
    EXPECT_EQ(alerts.shown.size(), 1);
}

TEST_F(ItemEdits, ReadersOnOtherThreadsNeverSeeHalfAnEdit)
{
    const quint32 first = id("2019"), second = id("2020");
    // Declared after the ids it reads, so it is destroyed before them. Its destructor asks the
    // thread to stop and waits for it, even if an ASSERT leaves the test early.
    std::jthread reader([&](std::stop_token stop) {
        while (!stop.stop_requested()) {
            // Holds one state of the catalog for both reads. Rome has 303 bytes, so reading 2019
            // before a move and 2020 after it would give 313 + 703 = 1016 instead of 713.
            const ManyItemReads reads;
            ASSERT_EQ(dbGetCatItemIntegerData(m_id, first, ItemNumber::Size)
                    + dbGetCatItemIntegerData(m_id, second, ItemNumber::Size),
                713u);
        }
    });
    quint32 moved = id("2019/Rome");
    // Even rounds move Rome to 2020 and odd ones back to 2019. A move may give it a new id, which
    // is written to moved for the next round.
    for (int i = 0; i < 500; ++i)
        ASSERT_EQ(dbMoveCatItemToNewFolder(m_id, moved, i % 2 ? first : second, &moved), 0);
}
