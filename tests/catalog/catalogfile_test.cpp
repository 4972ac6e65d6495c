/*
 * Tests the bytes of a catalog file: a header, the items, their names, a zone of blocks and at the
 * end the catalog's own fields. OlderFile writes files in the older layout by hand, with a
 * separate byte order for each section, and the tests open, edit and save them again. Others
 * compare the encoded header byte by byte, or damage, lengthen and cut files to see what is
 * refused. Files are read back through a new catalog after saving, so a value that is right only
 * in memory is noticed.
 */
#include "catalog/fixtures/samplecatalog.h"

#include "catalog/fileformat/catalogfile.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "support/filecontent.h"

#include <gtest/gtest.h>

namespace {
using Order = ByteReader::Order;
constexpr quint32 utf8 = CatalogFlag::Utf8;
constexpr quint32 bigItems = CatalogFlag::BigEndianItems;
constexpr quint32 bigNames = CatalogFlag::BigEndianFields;
constexpr quint32 bigExtras = CatalogFlag::BigEndianExtras;

// A file as earlier versions wrote it, on computers with either byte order.
struct OlderFile {
    const char *name;
    const char *magic;
    // The header, items and names can each have their own order, while `flags` is only what the
    // file claims about them. Some rows let the two disagree.
    Order header;
    Order items;
    Order names;
    quint32 flags;
    quint32 version = 0x4D090000;
    // Puts the size of the zone at offset 84 instead of 80.
    bool zoneSizeAt84 = false;
    // What the test expects after opening: whether the reader found something that should be
    // written anew.
    bool needsSave = false;

    QByteArray write(const ItemData &data) const;
};

// Writes 36 bytes for each item, the record size given in the header.
QByteArray itemBytes(const ItemData &data, Order order)
{
    ByteWriter writer(order);
    for (quint64 i = 0; i < data.count(); ++i) {
        const ItemRecord &item = *data.recordAt(i);
        writer.u32(item.id).u32(item.parent).u64(item.size()).u32(item.flags);
        // Written as bytes, so the codes have the same sequence in either byte order. Folders get
        // them too.
        writer.bytes("TEXTttxt").u32(item.created).u32(item.modified);
    }
    return writer.result();
}

QByteArray OlderFile::write(const ItemData &data) const
{
    const QByteArray itemSection = itemBytes(data, items);
    const QByteArray nameSection = memFlexChain(data.fields, names == Order::BigEndian);
    const QByteArray fields = encodeCatalogFields({{CatalogField::Name, "Disk"}}, flags & bigExtras);
    const QByteArray zone(500, 'z'); // must not be read

    quint32 folders = 0;
    // The header counts files and folders apart. The sample has four items, of which one is a
    // folder, so it stores 3 and 1.
    for (quint64 i = 0; i < data.count(); ++i)
        folders += data.recordAt(i)->isFolder();
    ByteWriter writer(header);
    writer.bytes(magic).u32(quint32(data.count()) - folders).u32(folders).u64(1000).u64(10);
    writer.u32(quint32(data.count())).u32(1).u32(2).u32(3).u32(4).u32(5).u32(6).u32(0xA5A5A5A5);
    // The size of the header, of the fields, of one item record and of the names. The reader finds
    // the sections by these, so they must agree with what is appended below.
    writer.u32(144).u32(quint32(fields.size())).u32(36).u32(quint32(nameSection.size()));
    writer.u32(zoneSizeAt84 ? 0 : 500).u32(zoneSizeAt84 ? 500 : 0).zeros(12);
    // The label is kept in the flags from bit 8 up, so 0x300 is label 3.
    writer.u32(flags | 0x300).u32(version).u32(version).u32(0).u32(0).u32(1).u32(0x11223344).zeros(16);
    return writer.result() + itemSection + nameSection + zone + fields;
}

class Older : public testing::TestWithParam<OlderFile> { };
// The rows differ in the spelling of the first eight bytes, in the byte orders and in the flags.
// ItemsFlaggedWrongly and ItemsOfThatVersionFlaggedRightly have the same flags and version but
// different items, so the reader has to look at the items themselves. The rows that end in true
// have a wrong or missing flag or a misplaced size; they must be read correctly and then ask to be
// saved.
INSTANTIATE_TEST_SUITE_P(, Older,
    testing::Values(OlderFile{"LittleEndian", "TMBLKVAB", Order::BigEndian, Order::LittleEndian,
                        Order::LittleEndian, utf8 | bigExtras},
        OlderFile{"AllBigEndian", "TMBLABKV", Order::BigEndian, Order::BigEndian, Order::BigEndian,
            bigItems | bigNames | bigExtras},
        OlderFile{"LittleEndianHeader", "LBMTBAVK", Order::LittleEndian, Order::LittleEndian,
            Order::LittleEndian, utf8},
        OlderFile{"LittleEndianHeaderByItsSecondWord", "TMBLVKBA", Order::LittleEndian, Order::LittleEndian,
            Order::LittleEndian, utf8},
        OlderFile{"ItemsFlaggedWrongly", "TMBLKVAB", Order::BigEndian, Order::LittleEndian,
            Order::LittleEndian, utf8 | bigItems | bigExtras, 0x4D040601, false, true},
        OlderFile{"ItemsOfThatVersionFlaggedRightly", "TMBLKVAB", Order::BigEndian, Order::BigEndian,
            Order::LittleEndian, utf8 | bigItems | bigExtras, 0x4D040601},
        OlderFile{"NamesFlaggedBigEndianWrongly", "TMBLKVAB", Order::BigEndian, Order::LittleEndian,
            Order::LittleEndian, bigNames | bigExtras, 0x4D090000, false, true},
        OlderFile{"NamesBigEndianWithoutAFlag", "TMBLKVAB", Order::BigEndian, Order::LittleEndian,
            Order::BigEndian, bigExtras, 0x4D090000, false, true},
        OlderFile{"ZoneSizeInTheOtherPlace", "TMBLKVAB", Order::BigEndian, Order::LittleEndian,
            Order::LittleEndian, utf8 | bigExtras, 0x4D050000, true, true}),
    [](const auto &info) { return info.param.name; });
}

TEST_P(Older, IsReadAndSavedAgain)
{
    const ItemData data = sampleItems({{"Folder/one.txt", 300'000}, {"Folder/two.txt", 7}, {"three", 9}});
    SharedFolder shared;
    writeFile(shared.path("a.tavrolind"), GetParam().write(data));
    const CatalogRef catalog = shared.open("a.tavrolind");
    ASSERT_TRUE(catalog);
    EXPECT_EQ(catalog->block().mNumberOfFiles, 3u);
    EXPECT_EQ(catalog->block().mTheLabel, 3);
    EXPECT_EQ(catalog->block().mReservedWord, 0x11223344u);
    // The reference for all that follows: whatever order the file was in, the content must read
    // the same.
    const QByteArray before = description(catalog);
    EXPECT_TRUE(before.contains("/Folder/one.txt size 300000 flags 0 dates 30000002 0 1=one.txt"));
    EXPECT_EQ(itemAt(catalog, "Folder/two.txt"), 3u);
    ItemData read;
    catalog->load(&read);
    EXPECT_EQ(memcmp(&read.record(3)->type, "TEXTttxt", 8), 0);
    if (GetParam().items == Order::BigEndian) {
        // The file has "TEXT" in this place, so the 2 can only come from counting one.txt and
        // two.txt.
        EXPECT_EQ(read.record(1)->type, 2u); // children of the folder
    }
    EXPECT_EQ(catalog->needsSave(), GetParam().needsSave);

    // First without loading the items: only the catalog's own values change.
    const CatalogRef other = shared.open("a.tavrolind");
    // The comma sets the label and then returns 0, which editFields() passes on as success.
    EXPECT_EQ(
        other->editFields([](dbmemCatBlock &block, CatalogFields &) { return block.mTheLabel = 5, 0; }), 0);
    ASSERT_EQ(CatalogStorage::save(*other), 0);
    // Only the label may differ, although the items were never converted in memory.
    EXPECT_EQ(description(shared.open("a.tavrolind")), QByteArray(before).replace("label 3", "label 5"));
    // Saving has to carry the zone over even though the reader makes nothing of its content.
    EXPECT_TRUE(contentOf(shared.path("a.tavrolind")).contains(QByteArray(400, 'z')));

    // This edit needs the items, so unlike the first save it goes through the loaded items and
    // names.
    ASSERT_EQ(setComment(other, "Folder/one.txt", "longer"), 0);
    ASSERT_EQ(CatalogStorage::save(*other), 0);
    EXPECT_EQ(description(shared.open("a.tavrolind")), description(other));
    EXPECT_EQ(comment(shared.open("a.tavrolind"), "Folder/one.txt"), "longer");
    EXPECT_TRUE(contentOf(shared.path("a.tavrolind")).contains(QByteArray(400, 'z')));
}

TEST(CatalogHeader, HasTheLayoutThatOtherVersionsRead)
{
    CatalogHeader header;
    header.block.mNumberOfFiles = 0x0102030405; // impossible, but easy to find in the bytes
    header.block.mNumberOfFolders = 2;
    header.block.mTheLabel = 7;
    header.block.mReservedWord = 0xCAFE;
    // Takes the detour over the other time format because the header stores the value converted
    // back, 77 or 0x4d.
    header.block.mCatalogUpdated = convTamblorTime2MacTime(77);
    header.mSizeOfCatExtras = 0xAABB;
    header.mSizeOfBLOBZone = 0x1122334455;
    const QByteArray bytes = header.encode();
    ASSERT_EQ(bytes.size(), 200);
    EXPECT_EQ(bytes.first(8), "2ROLBMAT");
    // Numbers have their lowest byte first, and this count takes eight bytes.
    EXPECT_EQ(bytes.sliced(16, 8).toHex(), "0504030201000000");
    // The fixed bytes are followed by the size of the header itself, 0xc8 or 200.
    EXPECT_EQ(bytes.sliced(80, 8).toHex(), "a5a5a5a5c8000000");
    // The size of the catalog's fields, 0xAABB, and that of an item record, 0x24 or 36.
    EXPECT_EQ(bytes.sliced(88, 8).toHex(), "bbaa000024000000");
    EXPECT_EQ(bytes.sliced(104, 8).toHex(), "5544332211000000");
    EXPECT_EQ(bytes.sliced(128, 4).toHex(), "00170000"); // label 7, UTF-8
    EXPECT_EQ(bytes.sliced(148, 8).toHex(), "feca00004d000000");

    // Without this flag the same values are written as a header of 144 bytes with the highest byte
    // first. Its counts have only 32 bits, so the number of files has to become smaller as well.
    header.block.mCatalogIs64 = false;
    header.block.mNumberOfFiles = 0x01020304;
    const QByteArray older = header.encode();
    ASSERT_EQ(older.size(), 144);
    EXPECT_EQ(older.first(16).toHex(),
        "544d424c4b564142"
        "0102030400000002");
    // Again the fixed bytes, then 0x90 or 144 for the header, the size of the fields and 36 for an
    // item record.
    EXPECT_EQ(older.sliced(60, 16).toHex(), "a5a5a5a5000000900000aabb00000024");
    EXPECT_EQ(older.sliced(124, 4).toHex(), "0000cafe");
    EXPECT_FALSE(header.fits()); // the zone is larger than 4 GiB
}

TEST(CatalogHeader, RefusesImpossibleValues)
{
    CatalogHeader header;
    header.block.mNumberOfFiles = 10;
    const QByteArray good = header.encode();
    // The unchanged bytes must be accepted, or the refusals below would prove nothing.
    ASSERT_TRUE(CatalogHeader::decode(good));
    // Each entry changes a single byte of a valid header. A 01 at offset 21 adds 2^40 to the 10
    // files, c7 at 84 makes the header size 199 instead of 200, 25 at 92 makes an item record 37
    // bytes instead of 36, and ff at 111 is the highest byte of the zone size.
    const struct {
        int offset;
        const char *hex;
    } wrong[] = {
        {0, "00"}, {80, "00"}, {21, "01"}, {29, "ff"}, {84, "c7"}, {92, "25"}, {103, "ff"}, {111, "ff"}};
    for (const auto &change : wrong) {
        QByteArray bytes = good;
        bytes.replace(change.offset, 1, QByteArray::fromHex(change.hex));
        EXPECT_FALSE(CatalogHeader::decode(bytes)) << change.offset;
    }
    // One byte less than a full header.
    EXPECT_FALSE(CatalogHeader::decode(good.first(199)));
}

TEST(CatalogFile, AFileThatIsMuchTooLongIsTruncated)
{
    SharedFolder shared;
    const CatalogRef catalog = shared.create("a.tavrolind7", sampleItems({{"one", 1}}), true);
    const quint64 size = catalog->file().size;
    // Up to 20 MiB of surplus at the end, 20 x 1,048,576 bytes, is accepted without a change.
    ASSERT_EQ(feSetFileSize(shared.path("a.tavrolind7"), size + 20'971'520), 0);
    EXPECT_FALSE(shared.open("a.tavrolind7")->needsSave());
    // One byte more is too much. Opening only asks for a save; it is saving that cuts the file to
    // its proper size.
    ASSERT_EQ(feSetFileSize(shared.path("a.tavrolind7"), size + 20'971'521), 0);
    const CatalogRef found = shared.open("a.tavrolind7");
    EXPECT_TRUE(found->needsSave());
    EXPECT_EQ(CatalogStorage::save(*found), 0);
    EXPECT_EQ(description(found), description(catalog));
    EXPECT_EQ(feGetFileSize(shared.path("a.tavrolind7")), size);
}

// The catalog's own fields are at the end of the file, even if a size before them is wrong.
TEST(CatalogFile, FieldsAreFoundAtTheEndOfTheFile)
{
    SharedFolder shared;
    shared.create("a.tavrolind7", sampleItems({{"one", 1}}), false);
    QByteArray bytes = contentOf(shared.path("a.tavrolind7"));
    // The header has 200 bytes and the only item record 36. The header still gives the old sizes,
    // so adding them up would lead into the x bytes instead of to the fields.
    bytes.insert(200 + 36 + 15, QByteArray(30'000'000, 'x')); // after the items
    writeFile(shared.path("a.tavrolind7"), bytes);
    const CatalogRef catalog = shared.open("a.tavrolind7");
    ASSERT_TRUE(catalog);
    EXPECT_EQ(catalog->name(), "Disk");
    // Opening alone must not change the file.
    EXPECT_EQ(contentOf(shared.path("a.tavrolind7")).size(), bytes.size());
    ASSERT_EQ(setComment(catalog, "one", "edited"), 0);
    ASSERT_EQ(CatalogStorage::save(*catalog), 0);
    EXPECT_EQ(comment(shared.open("a.tavrolind7"), "one"), "edited");
    // The surplus lies before the fields here, not after the last section, so saving must not cut
    // it away.
    EXPECT_GE(contentOf(shared.path("a.tavrolind7")).size(), bytes.size());
}

TEST(CatalogFile, AnUnfinishedCopyIsRefused)
{
    SharedFolder shared;
    for (const QString name : {"a.tavrolind7", "a.tavrolind"}) {
        shared.create(name, sampleItems({{"one", 1}, {"two", 2}}), true);
        const QByteArray whole = contentOf(shared.path(name));
        // Most of the landing area is alike, so a few sizes are enough there.
        for (qsizetype size = 0; size < whole.size(); size += size < 500 || size > 16'000 ? 1 : 997) {
            // Lengths go up by 1 to 500, then by 997 until 16,452 is past the limit, and by 1
            // again to the end, so the start and the last sections are tried at every byte.
            writeFile(shared.path("copy"), whole.first(size));
            ASSERT_FALSE(shared.open("copy")) << size;
        }
        // This copy has the right length, so comparing sizes can't reveal it; the missing content
        // has to.
        writeFile(shared.path("copy"), whole.first(whole.size() / 2).leftJustified(whole.size(), '\0'));
        EXPECT_FALSE(shared.open("copy")); // some programs reserve the full size first
    }
}

TEST(CatalogFile, GigabytesOfOwnFieldsAreNotRead)
{
    SharedFolder shared;
    CatalogHeader header;
    header.mSizeOfCatExtras = 3'000'000'000;
    EXPECT_FALSE(header.fits());
    // A field starts with 12 bytes, the second number being the length of its content. With
    // 3,000,000,000 - 12 it fills the whole section, so the sizes contradict each other nowhere.
    const QByteArray oneHugeField = ByteWriter().u32(1).u32(header.mSizeOfCatExtras - 12).u32(1).result();
    writeFile(shared.path("sparse"), header.encode() + oneHugeField);
    // Extends the file without writing the content, so the test needs no 3 GB of data.
    ASSERT_EQ(feSetFileSize(shared.path("sparse"), header.fileSize()), 0);
    int result = 0;
    shared.open("sparse", &result);
    // The size alone must lead to this error, before memory is reserved for the field.
    EXPECT_EQ(result, Result::DamagedChain);
}

TEST(CatalogFile, WithoutANameIsNamedLikeItsFile)
{
    // The ä has to come out right whether or not the catalog says that its texts are UTF-8.
    for (const quint32 flags : {0u, utf8}) {
        SharedFolder shared;
        dbmemCatBlock block;
        block.mCatalogIs64 = false;
        block.mMoreFlags = flags;
        const QString path = shared.path("Käse.tavrolind");
        const CatalogFields fields = {
            {CatalogField::FullPath, path.toUtf8()}, {CatalogField::Comment, "old"}};
        // The fields hold a path and a comment but no name, so the reader has to find a
        // substitute.
        const auto nameless = std::make_shared<Catalog>(block, fields);
        ASSERT_EQ(CatalogStorage::saveNew(nameless, sampleItems({{"a", 1}}), nullptr), 0);
        // The substitute is the whole file name, with its extension.
        EXPECT_EQ(shared.open("Käse.tavrolind")->name(), "Käse.tavrolind");
    }
}
