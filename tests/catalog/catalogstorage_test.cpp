/*
 * Writes catalogs into a shared folder, changes them and compares them with what a second,
 * independently opened catalog reads from the same file. That second object plays another
 * computer, and description() turns both into text, so that one comparison covers items, fields
 * and thumbnails. Most tests run once per file format. The inode tells whether a save changed the
 * file in place or wrote a new one. The remaining tests cover damage, unloading and coarse file
 * dates.
 */
#include "catalog/fixtures/samplecatalog.h"

#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/cataloglist.h"
#include "core/files/fileengine.h"
#include "platform/files/filelayer.h"
#include "support/newprocess.h"
#include "support/otherfilesystem.h"

#include <QFile>
#include <gtest/gtest.h>

namespace {
const std::vector<SampleFile> holidays = {
    {"Photos/Beach/one.jpg", 1000},
    {"Photos/Beach/two.jpg", 2000},
    {"Photos/cover.png", 300},
    {"readme.txt", 12},
};

// The parameter is a file name, and its ending picks the format. Every test gets a shared folder
// of its own.
class BothFormats : public testing::TestWithParam<const char *> {
protected:
    SharedFolder m_shared;
};
// The part of the test name after the slash comes from the ending: "Current" for names with a 7,
// otherwise "Older".
INSTANTIATE_TEST_SUITE_P(, BothFormats, testing::Values("a.tavrolind7", "a.tavrolind"),
    [](const auto &info) { return QString(info.param).endsWith('7') ? "Current" : "Older"; });
}

TEST_P(BothFormats, AnotherComputerReadsTheSame)
{
    int result = -1;
    const CatalogRef ours = m_shared.create(GetParam(), sampleItems(holidays), true, &result);
    ASSERT_EQ(result, 0);
    EXPECT_FALSE(ours->needsSave());
    const CatalogRef theirs = m_shared.open(GetParam());
    ASSERT_TRUE(theirs);
    EXPECT_EQ(theirs->block().mNumberOfFiles, 4u);
    EXPECT_EQ(description(theirs), description(ours));
    EXPECT_TRUE(description(theirs).contains("/Photos/Beach/two.jpg size 2000"));
    EXPECT_TRUE(description(theirs).contains("thumbnail JPEG 4"));
}

TEST_P(BothFormats, AnotherProcessWritesTheSame)
{
    // Only the file and the description cross over to this process. Anything that holds just
    // within one process, such as an address or a hash order, would show up as a difference.
    const auto create = [&] {
        const CatalogRef made = m_shared.create(GetParam(), sampleItems(holidays), true);
        return feSaveFile(m_shared.path("description"), description(made));
    };
    ASSERT_EQ(inNewProcess(create), 0);
    QByteArray theirs;
    ASSERT_EQ(feLoadFile(m_shared.path("description"), &theirs), 0);
    EXPECT_EQ(description(m_shared.open(GetParam())), theirs);
}

TEST_P(BothFormats, StaysUnchangedIfOnlyClosingReportsAFullDisk)
{
    // Stands in for a share that reports a full quota only at closing. It is installed as long as
    // the object exists.
    struct Share : platform::FileLayer {
        Share() { platform::setFileLayer(this); }
        ~Share() override { platform::setFileLayer(nullptr); }
        // The file is really closed first, so no descriptor leaks. Then the call fails with
        // EDQUOT, which the save has to report as a full disk.
        int close(int file) override { return FileLayer::close(file), errno = EDQUOT, -1; }
    };
    const CatalogRef ours = m_shared.create(GetParam(), sampleItems(holidays), true);
    const QByteArray before = description(ours);
    for (int length : {10, 200'000}) { // changes the file in place, then writes a new one
        ASSERT_EQ(setComment(ours, "readme.txt", QByteArray(length, 'x')), 0);
        const Share share;
        EXPECT_EQ(CatalogStorage::save(*ours), Result::DiskFull);
        // The description from before both edits is expected in each round: neither way of saving
        // may leave the new comment in the file.
        EXPECT_EQ(description(m_shared.open(GetParam())), before);
    }
}

TEST_P(BothFormats, EditsAreSavedWithoutMovingBlocks)
{
    const CatalogRef ours = m_shared.create(GetParam(), sampleItems(holidays), true);
    // An unchanged inode after the save proves that the file was changed in place.
    const quint64 inode = ours->file().inode;
    ASSERT_EQ(setComment(ours, "Photos/Beach/one.jpg", "Sun and sea"), 0);
    ASSERT_EQ(setLabel(ours, "readme.txt", 5), 0);
    ASSERT_EQ(remove(ours, "Photos/cover.png"), 0);
    ASSERT_EQ(addFile(ours, "Photos", "new.txt", 7), 0);
    EXPECT_TRUE(ours->needsSave());
    ASSERT_EQ(CatalogStorage::save(*ours), 0);
    EXPECT_FALSE(ours->needsSave());
    EXPECT_EQ(ours->file().inode, inode);
    const CatalogRef theirs = m_shared.open(GetParam());
    EXPECT_EQ(description(theirs), description(ours));
    EXPECT_EQ(comment(theirs, "Photos/Beach/one.jpg"), "Sun and sea");
    // 0 means that there is no item at this path.
    EXPECT_EQ(itemAt(theirs, "Photos/cover.png"), 0u);
}

TEST_P(BothFormats, EditsTooLargeForTheLandingAreaMoveTheBlocks)
{
    const CatalogRef ours = m_shared.create(GetParam(), sampleItems(holidays), true);
    const quint64 inode = ours->file().inode;
    ASSERT_EQ(setComment(ours, "readme.txt", QByteArray(200'000, 'x')), 0);
    // Writing without reading for the group is a combination that a new file wouldn't get by
    // itself, so it must have been copied from the old one.
    ASSERT_TRUE(
        QFile::setPermissions(ours->path(), QFile::ReadOwner | QFile::WriteOwner | QFile::WriteGroup));
    // Read back instead of reusing the flags above, because QFile may also report the rights of
    // the current user.
    const QFile::Permissions rights = QFile::permissions(ours->path());
    ASSERT_EQ(CatalogStorage::save(*ours), 0);
    EXPECT_EQ(QFile::permissions(ours->path()), rights);
    EXPECT_NE(ours->file().inode, inode);
    EXPECT_EQ(description(m_shared.open(GetParam())), description(ours));

    // The landing area has grown with the catalog, to an eighth of the data before it.
    const quint64 grown = ours->file().inode;
    // The comment grows by 20,000 bytes. An eighth of the 200,000 and more bytes from before is at
    // least 25,000, so the edit fits and the inode stays.
    ASSERT_EQ(setComment(ours, "readme.txt", QByteArray(220'000, 'y')), 0);
    ASSERT_EQ(CatalogStorage::save(*ours), 0);
    EXPECT_EQ(ours->file().inode, grown);
    EXPECT_EQ(description(m_shared.open(GetParam())), description(ours));
}

TEST_P(BothFormats, KeepsDataThatThisVersionDoesNotKnow)
{
    const CatalogRef ours = m_shared.create(GetParam(), sampleItems(holidays), false);
    const quint32 item = itemAt(ours, "readme.txt");
    // Fills reserved numbers, a field and an item entry with values that have no meaning here.
    // They must survive being read, edited and written by a second catalog.
    EXPECT_EQ(ours->edit([&](Catalog::Edit &edit) {
        edit.block.mFeatureFlags1 = 0xDEAD0001;
        edit.block.mFeatureFlags2 = 7;
        edit.block.mReservedWord = 0x01020304;
        edit.fields.insert(9999, "of a later version");
        return memChangeFlexData(edit.data.fields, item, 0x20001, 4, "new!");
    }),
        0);
    ASSERT_EQ(CatalogStorage::save(*ours), 0);

    const CatalogRef theirs = m_shared.open(GetParam());
    ASSERT_EQ(setComment(theirs, "readme.txt", "edited"), 0);
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    const CatalogRef again = m_shared.open(GetParam());
    EXPECT_EQ(again->block().mFeatureFlags1, 0xDEAD0001);
    EXPECT_EQ(again->block().mFeatureFlags2, 7u);
    EXPECT_EQ(again->block().mReservedWord, 0x01020304u);
    EXPECT_EQ(again->field(9999), "of a later version");
    // The type is shown in decimal: 0x20001 is 131072 + 1. The "!" appears as %21.
    EXPECT_TRUE(description(again).contains("131073=new%21"));
}

TEST_P(BothFormats, ASecondCatalogWithTheSameNameGetsItsOwnFile)
{
    const CatalogRef first = m_shared.create(GetParam(), sampleItems(holidays), false);
    const QString name = GetParam();
    platform::FileId folder;
    ASSERT_EQ(platform::fileId(m_shared.folder().toUtf8(), &folder), 0);
    // A new catalog finds its place through the current database, so the shared folder has to be
    // set as one.
    CatalogFolders::singleton().setDatabase(m_shared.folder(), folder);
    dbmemCatBlock block;
    block.mCatalogIs64 = name.endsWith('7');
    // Asks for the file name that the first catalog already uses.
    const auto second = std::make_shared<Catalog>(
        block, CatalogFields{{CatalogField::Name, "Disk"}, {CatalogField::FileName, name.toUtf8()}});
    ASSERT_EQ(CatalogStorage::saveNew(second, sampleItems({{"other", 1}}), nullptr), 0);
    EXPECT_EQ(second->path(), m_shared.path(QString(name).replace("a.", "a 1.")));
    EXPECT_EQ(description(m_shared.open(name)), description(first));
    // The singleton outlives the test and must not keep pointing to its folder.
    CatalogFolders::singleton().setDatabase({}, {});
}

TEST_P(BothFormats, AnUpdateReplacesItemsAndBlocksOrNothing)
{
    const CatalogRef catalog = m_shared.create(GetParam(), sampleItems(holidays), true);
    const QByteArray before = description(catalog);
    // Takes over the block and the fields and exchanges just the items. The block store follows
    // separately.
    NewCatalog fresh = {catalog->block(), catalog->fields(), sampleItems({{"only.jpg", 5}}), nullptr};
    fresh.blocks = BLOBWriterRef::dbBlockStoreOpen(m_shared.folder(), true);
    fresh.blocks->dbBlockStoreAddBlock(1, BlockType::Thumbnail, "new");

    {
        // While the file is held through another catalog, the update fails as a whole. The same
        // new catalog is used again afterwards, so the failure must not use it up.
        const CatalogFileHold otherComputer(m_shared.open(GetParam()));
        EXPECT_EQ(CatalogStorage::replace(catalog, fresh), EBUSY);
    }
    EXPECT_EQ(description(catalog), before);
    EXPECT_EQ(CatalogStorage::replace(catalog, fresh), 0);
    EXPECT_TRUE(description(catalog).contains("/only.jpg size 5"));
    EXPECT_TRUE(description(catalog).contains("thumbnail new"));
    EXPECT_EQ(description(m_shared.open(GetParam())), description(catalog));
}

TEST_P(BothFormats, AChangedThumbnailKeepsItsLength)
{
    const CatalogRef catalog = m_shared.create(GetParam(), sampleItems(holidays), true);
    const quint32 item = itemAt(catalog, "readme.txt");
    // The stored thumbnail has 200 bytes, and 201 don't fit in its place.
    EXPECT_EQ(CatalogStorage::dbBlockIndexReplaceBlockData(
                  catalog, item, BlockType::Thumbnail, QByteArray(201, 'x')),
        -1);
    ASSERT_EQ(
        CatalogStorage::dbBlockIndexReplaceBlockData(catalog, item, BlockType::Thumbnail, "smaller"), 0);
    QByteArray thumbnail;
    for (const CatalogRef &reader : {catalog, m_shared.open(GetParam())}) {
        ASSERT_EQ(CatalogStorage::dbBlockIndexReadBlock(reader, item, BlockType::Thumbnail, &thumbnail), 0);
        // The seven bytes of "smaller" are followed by 193 zeros, as the block keeps its length.
        EXPECT_EQ(thumbnail, QByteArray("smaller").leftJustified(200, '\0'));
    }
}

TEST(CatalogStorage, ADamagedCatalogIsReportedAndNeverWrittenTo)
{
    SharedFolder shared;
    const QString path = shared.path("a.tavrolind7");
    const CatalogRef catalog = shared.create("a.tavrolind7", sampleItems(holidays), true);
    ASSERT_EQ(setComment(catalog, "readme.txt", "unsaved"), 0);
    QByteArray bytes;
    ASSERT_EQ(feLoadFile(path, &bytes), 0);
    bytes.replace(200, 4, "\xff\xff\xff\xff"); // the ID of the first item
    ASSERT_EQ(feSaveFile(path, bytes), 0);

    // The save checks the file before writing to it. The edit stays in memory, still marked as
    // unsaved.
    EXPECT_EQ(CatalogStorage::save(*catalog), -9);
    EXPECT_TRUE(catalog->needsSave());
    EXPECT_EQ(comment(catalog, "readme.txt"), "unsaved");
    ItemData data;
    const CatalogRef other = shared.open("a.tavrolind7");
    const auto giveLabel = [](dbmemCatBlock &block, CatalogFields &) { return ++block.mTheLabel, 0; };
    ASSERT_EQ(other->editFields(giveLabel), 0); // the damage hasn't been noticed yet
    // Loading the items reveals the damage. From then on the catalog refuses edits that it
    // accepted a moment ago.
    EXPECT_EQ(other->load(&data), Result::DamagedChain);
    EXPECT_EQ(other->editFields(giveLabel), Result::WritePermission);
    EXPECT_EQ(CatalogStorage::save(*other), -9);
    QByteArray after;
    ASSERT_EQ(feLoadFile(path, &after), 0);
    EXPECT_EQ(after, bytes);
}

TEST(CatalogStorage, UnloadsOnlyWhatIsSavedAndUnused)
{
    SharedFolder shared;
    const CatalogRef catalog = shared.create("a.tavrolind7", sampleItems(holidays), false);
    {
        const CatalogInUse use(catalog, CatalogUse::Find);
        // 0 means that nothing was released, as the catalog is in use.
        EXPECT_EQ(CatalogStorage::unload(*catalog), 0u);
    }
    ASSERT_EQ(setComment(catalog, "readme.txt", "kept"), 0);
    // The unsaved comment is written first, then the items are released: more than 4 * 36 = 144
    // for the four files.
    EXPECT_GT(CatalogStorage::unload(*catalog), 4 * 36u);
    EXPECT_FALSE(catalog->isLoaded());
    // Reading the comment loads the items again from the file.
    EXPECT_EQ(comment(catalog, "readme.txt"), "kept");

    ASSERT_EQ(setComment(catalog, "readme.txt", "cannot be saved"), 0);
    // The held file can't be saved, and unloading would lose the edit, so the catalog stays
    // loaded.
    const CatalogFileHold otherComputer(shared.open("a.tavrolind7"));
    EXPECT_EQ(CatalogStorage::unload(*catalog), 0u);
    EXPECT_EQ(comment(catalog, "readme.txt"), "cannot be saved");
}

TEST(CatalogStorage, SeesEveryChangeEvenIfFileDatesHaveOnlySeconds)
{
    OtherFileSystem stick;
    // File dates now advance in steps of two seconds, and several of the quick saves below can
    // share a date. The reload must notice each one without relying on it.
    stick.secondsPerTick = 2;
    SharedFolder shared;
    const CatalogRef mine = shared.create("disk.tavrolind7", sampleItems({{"a", 1}}), false);
    const CatalogRef theirs = shared.open("disk.tavrolind7");
    for (quint32 label = 1; label < 5; ++label) {
        ASSERT_EQ(setLabel(mine, "a", label), 0);
        ASSERT_EQ(CatalogStorage::save(*mine), 0);
        ASSERT_EQ(CatalogStorage::reload(*theirs), 0);
        ASSERT_EQ(description(theirs), description(mine));
    }
}
