/*
 * Tests the blocks, such as thumbnails, that a catalog file stores beside its items under an item
 * ID and a type. New blocks are collected in a writer, which becomes part of the catalog when
 * CatalogStorage::replace() is called. Saving a longer comment moves the blocks within the file,
 * so the tests use it to check that no reader relies on old positions. They read through the
 * catalog that made the change and through others opened on the same file.
 */
#include "catalog/fixtures/samplecatalog.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/bytes.h"

#include <QDir>
#include <gtest/gtest.h>

namespace {
const std::vector<SampleFile> filesWithBlocks = {{"one", 1}, {"two", 2}, {"three", 3}};
const QString name = "a.tavrolind7";

// Returns a failure as text, so one comparison covers both content and error: a missing block
// gives "error -1", an empty one "".
QByteArray read(const CatalogRef &catalog, quint32 item, quint32 type = BlockType::Thumbnail)
{
    QByteArray bytes;
    const int error = CatalogStorage::dbBlockIndexReadBlock(catalog, item, type, &bytes);
    return error ? "error " + QByteArray::number(error) : bytes;
}
}

TEST(Blocks, AreFoundInWhateverOrderTheyWereAdded)
{
    SharedFolder shared;
    const CatalogRef catalog = shared.create(name, sampleItems(filesWithBlocks), false);
    NewCatalog fresh = {catalog->block(), catalog->fields(), sampleItems(filesWithBlocks), nullptr};
    fresh.blocks = BLOBWriterRef::dbBlockStoreOpen(shared.folder(), false);
    ASSERT_TRUE(fresh.blocks);
    // Items come as 3, 3, 1, 2 with mixed types, so a lookup that relies on the order of adding
    // would fail.
    fresh.blocks->dbBlockStoreAddBlock(3, BlockType::AudioPreview, "sound of three");
    fresh.blocks->dbBlockStoreAddBlock(3, BlockType::Thumbnail, "three");
    fresh.blocks->dbBlockStoreAddBlock(1, BlockType::Thumbnail, "one");
    // An empty block still has an entry and must not be confused with a missing one.
    fresh.blocks->dbBlockStoreAddBlock(2, BlockType::AudioPreview, "");
    QByteArray bytes;
    EXPECT_EQ(fresh.blocks->dbBlockStoreReadBlock(3, BlockType::Thumbnail, &bytes), 0);
    EXPECT_EQ(bytes, "three");
    EXPECT_EQ(fresh.blocks->dbBlockStoreReadBlock(2, BlockType::Thumbnail, &bytes), -1);
    // A fixed part, 12 bytes for each of the four entries, then the contents: 14 for "sound of
    // three", 5 for "three", 3 for "one" and 0 for the empty one, 16506 in all.
    EXPECT_EQ(fresh.blocks->dbBlockStoreGetZoneSize(), 16436u + 4 * 12 + 14 + 5 + 3);
    ASSERT_EQ(CatalogStorage::replace(catalog, fresh), 0);

    const auto expectAll = [](const CatalogRef &reader) {
        EXPECT_EQ(read(reader, 1), "one");
        EXPECT_EQ(read(reader, 3), "three");
        EXPECT_EQ(read(reader, 3, BlockType::AudioPreview), "sound of three");
        EXPECT_EQ(read(reader, 2, BlockType::AudioPreview), "");
        EXPECT_EQ(read(reader, 2), "error -1");
    };
    expectAll(catalog);
    expectAll(shared.open(name));
    ASSERT_EQ(setComment(catalog, "one", QByteArray(30'000, 'x')), 0); // moves all blocks
    ASSERT_EQ(CatalogStorage::save(*catalog), 0);
    expectAll(catalog);
    expectAll(shared.open(name));
}

TEST(Blocks, OfADeletedItemNeverBelongToANewOne)
{
    SharedFolder shared;
    const CatalogRef catalog = shared.create(name, sampleItems(filesWithBlocks), true);
    ASSERT_EQ(remove(catalog, "three"), 0);
    ASSERT_EQ(addFile(catalog, "", "four", 4), 0);
    // The deleted item had the highest ID, 3. Using it again would give "four" the thumbnail of
    // "three".
    EXPECT_EQ(itemAt(catalog, "four"), 4u);
    EXPECT_EQ(read(catalog, 4), "error -1");
}

TEST(Blocks, WithAnImpossibleIDAreIgnored)
{
    SharedFolder shared;
    const QString path = shared.create(name, sampleItems({{"one", 1}}), true)->path();
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    QByteArray bytes = file.readAll();
    // An index entry starts with the item ID and the type, so these eight bytes lead to the entry
    // of item 1.
    const qsizetype index = bytes.indexOf(ByteWriter().u32(1).u32(BlockType::Thumbnail).result());
    ASSERT_GT(index, 0);
    file.seek(index);
    file.write("\xFF\xFF\xFF\xFF");
    file.close();
    const CatalogRef damaged = shared.open(name);
    ItemData data;
    ASSERT_EQ(damaged->load(&data), 0);
    // If the ID 0xFFFFFFFF counted as used, the next one would wrap around to 0.
    EXPECT_EQ(data.nextItemID(), 2u);
    EXPECT_EQ(read(damaged, 1), "error -1");
}

TEST(Blocks, AreCopiedFromACatalogThatIsReplacedMeanwhile)
{
    SharedFolder shared;
    const CatalogRef catalog = shared.create(name, sampleItems(filesWithBlocks), true);
    ItemData old;
    ASSERT_EQ(catalog->load(&old), 0);
    auto blocks = BLOBWriterRef::dbBlockStoreOpen(shared.folder(), true);
    const auto takeOver = [&](quint32 newItem, quint32 oldItem) {
        const auto entry = old.blocks.dbBlockIndexFindEntry(oldItem, BlockType::Thumbnail);
        return blocks->takeOver(newItem, entry, old.blocks, shared.path(name));
    };
    // This first copy is made before the file is replaced, and the same writer must be able to go
    // on with the old index afterwards.
    ASSERT_EQ(takeOver(1, 3), 0);
    blocks->dbBlockStoreAddBlock(2, BlockType::Thumbnail, "new");

    ASSERT_EQ(setComment(catalog, "one", QByteArray(30'000, 'x')), 0);
    ASSERT_EQ(CatalogStorage::save(*catalog), 0);
    ASSERT_EQ(takeOver(3, 2), 0);
    // A writer that starts only now finds another file at that path. The old entries don't fit it,
    // so it must refuse instead of copying wrong bytes.
    auto late = BLOBWriterRef::dbBlockStoreOpen(shared.folder(), true);
    EXPECT_EQ(late->takeOver(1, old.blocks.entryAt(0), old.blocks, shared.path(name)), -1);

    NewCatalog fresh = {catalog->block(), catalog->fields(), sampleItems(filesWithBlocks), std::move(blocks)};
    ASSERT_EQ(CatalogStorage::replace(catalog, fresh), 0);
    // Item 1 took the block of old item 3, and item 3 that of old item 2.
    EXPECT_EQ(read(catalog, 1), sampleThumbnail(3));
    EXPECT_EQ(read(catalog, 2), "new");
    EXPECT_EQ(read(catalog, 3), sampleThumbnail(2));
    // Neither writer may leave a working file behind, not even a hidden one, although `late` still
    // exists.
    EXPECT_EQ(QDir(shared.folder()).entryList(QDir::Files | QDir::Hidden), QStringList(name));
}

TEST(Blocks, AreReadAgainAfterAnotherComputerHasMovedThem)
{
    SharedFolder shared;
    shared.create(name, sampleItems(filesWithBlocks), true);
    const CatalogRef ours = shared.open(name);
    // This first read makes `ours` know the old positions before `theirs` changes the file.
    EXPECT_EQ(read(ours, 2), sampleThumbnail(2));
    const CatalogRef theirs = shared.open(name);
    ASSERT_EQ(setComment(theirs, "one", QByteArray(30'000, 'x')), 0);
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    EXPECT_EQ(read(ours, 2), sampleThumbnail(2));
    // The items are read again as well, not just the blocks.
    EXPECT_EQ(comment(ours, "one").size(), 30'000);
}
