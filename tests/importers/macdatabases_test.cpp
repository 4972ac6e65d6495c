/*
 * Checks what each reader makes of a small database with known contents. The bytes are built by
 * the functions of the header, written to a ForeignFile and read back into catalogs, whose trees,
 * texts and flags are then compared. Besides plain cases, the tests cover entries to be left out,
 * links that form circles, damaged records and different generations of a format. Some builders
 * place records at computed offsets, so changing a name there moves all that follows it.
 */
#include "importers/macdatabases.h"

#include "cataloging/timezone.h"
#include "importers/binary/binary.h"
#include "importers/foreignfile.h"
#include "platform/files/attributes.h"

// The dates of macYear and one day later.
constexpr TMTime created = 21'038'400;
// These times count minutes, while those of the databases count seconds. 21,038,400 minutes are
// 14,610 days, the time from the start of 1960 to that of 2000.
constexpr TMTime modified = created + 24 * 60;

// The file is called "My disks", which becomes the name of the catalog in formats that do not
// store one.
static std::vector<ForeignCatalog> read(
    const QByteArray &bytes, ReadForeignFile function, ImportOutcome::Kind expected = ImportOutcome::Imported)
{
    ForeignFile file("My disks", bytes);
    EXPECT_EQ(file.read(function).kind, expected);
    // A member is not moved by a plain return, so without std::move the catalogs would be copied.
    return std::move(file.catalogs);
}

TEST(DiskTracker, EveryDiskOfVersion1IsACatalog)
{
    // Contents follow their folder directly, and the counts tell where it ends. The three items of
    // the first folder are a/b, Archive and the file left out, which still uses up one of them.
    // Leaving out a folder also skips what is inside. Names are in Mac Roman, where 0x9F is ü.
    const QByteArray first = folderOf1("M\x9Fll", 3) + fileOf1("a/b", 100) + folderOf1("Archive", 1, 2)
        + fileOf1("packed", 20) + fileOf1("left out", 5, 1) + folderOf1("left out too", 1, 0, 1)
        + fileOf1("inside", 7) + fileOf1("last", 3);
    const auto disks =
        read(diskTracker1({{"Floppy 7", "Untitled", "from school", 3, first, 7},
                 {"", "Zip \xA5", "", 1, fileOf1("x", 1)}, {"third", "", "", 1, fileOf1("y", 1)}}),
            readDatabaseFile<readDiskTracker1>);
    ASSERT_EQ(disks.size(), 3u);
    const ForeignCatalog &disk = disks[0];
    // The file left out is missing from the tree but not from the size: 100 + 20 + 5 = 125.
    EXPECT_EQ(disk.tree(),
        QStringList({"Müll/ 125", "Müll/a/b 100", "Müll/Archive/ 20", "Müll/Archive/packed 20", "last 3"}));
    EXPECT_EQ(disk.text(CatalogField::Name), "Floppy 7");
    EXPECT_EQ(disk.text(CatalogField::VolumeName), "Untitled");
    EXPECT_EQ(disk.text(CatalogField::Comment), "from school");
    // The number of the disk becomes its serial number as text.
    EXPECT_EQ(disk.text(CatalogField::OwnSerialNumber), "7");
    EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 1'400'000u);
    EXPECT_EQ(disk.catalog.block.mFreeSpaceOnVolume, 5000u);
    EXPECT_EQ(disk.catalog.block.mVolumeCreated, macYear);
    EXPECT_EQ(disk.catalog.block.mVolumeModified, macYear + 60);
    const ItemRecord packed = disk.record("Müll/Archive/packed");
    EXPECT_EQ(packed.flags, ItemFlag::Archive);
    EXPECT_EQ(packed.type, fileCode("TEXT"));
    EXPECT_EQ(packed.creator, fileCode("ttxt"));
    EXPECT_EQ(packed.created, created);
    EXPECT_EQ(packed.modified, modified);
    EXPECT_EQ(disk.record("Müll/Archive/").creator, fileCode("SIT!"));
    // Without a name of its own, the disk is called after its volume. Without a comment it gets a
    // standard one.
    EXPECT_EQ(disks[1].text(CatalogField::Name), "Zip •");
    EXPECT_EQ(disks[1].text(CatalogField::Comment), "Import from DiskTracker");
}

TEST(DiskTracker, Version2HasCommentsAndLongNames)
{
    // Type 1 is a comment, 2 a version and 4 a long name that replaces the short one. The first
    // byte of the long name is not part of it.
    const QByteArray comment = moreData({{1, "my letters"}, {2, "2.1"}, {4, "?A very long name"}});
    // The top level has three entries: Old, a.sit and the one left out. Writing 5 at offset 2
    // turns the folder a.sit into an archive file, which has its contents below it.
    const QByteArray entries = entryOf2("Old", 70'000, 0x8000, {}, 2)
        + entryOf2("short", 5'000'000'000, 0, comment) + entryOf2("alias", 1, 0x1000)
        + MacBytes(entryOf2("a.sit", 9, 0x8000, {}, 1)).u16(2, 5) + entryOf2("packed", 90)
        + entryOf2("left out", 1, 1);
    const QByteArray disk = diskOf2("Untitled", "My CD", 3, entries, moreData({{2, "on the shelf"}}));
    // A disk with this number is passed over, so three disks give two catalogs.
    const QByteArray last = MacBytes(diskOf2("", "", 0, {})).u32(0, 0xFFFFFFFF);
    const auto disks = read(diskTracker2({disk, diskOf2("Other", "", 1, entryOf2("x", 1)), last}),
        readDatabaseFile<readDiskTracker2>);
    ASSERT_EQ(disks.size(), 2u);
    const ForeignCatalog &first = disks[0];
    // Folders keep the size in their own record here. Old has 70,000, though the files in it add
    // up to 5,000,000,001.
    EXPECT_EQ(first.tree(),
        QStringList(
            {"Old/ 70000", "Old/A very long name 5000000000", "Old/alias 1", "a.sit/ 9", "a.sit/packed 90"}));
    EXPECT_EQ(first.text(CatalogField::Name), "My CD");
    EXPECT_EQ(first.text(CatalogField::VolumeName), "Untitled");
    // The text of the disk goes to an extra field and leaves the comment empty. The standard
    // comment appears for the other disk, which has no texts.
    EXPECT_EQ(first.text(CatalogField::Comment), "");
    EXPECT_EQ(first.text(CatalogField::Extra1), "on the shelf");
    EXPECT_EQ(first.text(CatalogField::OwnSerialNumber), "12");
    EXPECT_EQ(first.catalog.block.mSizeOfVolume, 6'000'000'000u);
    EXPECT_EQ(first.catalog.block.mFreeSpaceOnVolume, 7000u);
    EXPECT_EQ(first.catalog.block.mVolumeType, 10u);
    const QString letters = "Old/A very long name";
    EXPECT_EQ(first.field(letters, ItemField::Comment), "my letters");
    EXPECT_EQ(first.field(letters, ItemField::Version), "2.1");
    EXPECT_EQ(first.record(letters).flags, ItemFlag::HasComment | ItemFlag::HasVersion);
    EXPECT_EQ(first.record(letters).modified, modified);
    EXPECT_EQ(first.record("Old/alias").flags, ItemFlag::Alias);
    EXPECT_EQ(first.record("a.sit/").flags, ItemFlag::Folder | ItemFlag::ArchiveFile);
    EXPECT_EQ(first.record("a.sit/packed").flags, ItemFlag::Archive);
    EXPECT_EQ(disks[1].text(CatalogField::Name), "Other");
    EXPECT_EQ(disks[1].text(CatalogField::Comment), "Import from DiskTracker");
}

TEST(DiskTracker, DisksThatReferToEachOtherAreReadOnce)
{
    const QByteArray one = diskOf2("one", "", 1, entryOf2("a", 1)),
                     two = diskOf2("two", "", 1, entryOf2("b", 1));
    // The second disk was the last and had 0 as its next offset. Now it points to 624, where the
    // first one starts, so a reader that just followed the links would never end. Both disks are
    // kept, but the circle counts as trouble.
    const MacBytes file = MacBytes(diskTracker2({one, two})).u32(624 + one.size() + 94, 624);
    EXPECT_EQ(read(file, readDatabaseFile<readDiskTracker2>, ImportOutcome::Trouble).size(), 2u);
}

TEST(DiskTracker, AnEmptyDiskIsACatalogToo)
{
    // The count and the entries keep their defaults, which are zero and empty.
    const auto first = read(diskTracker1({{"Blank", "", ""}}), readDatabaseFile<readDiskTracker1>);
    ASSERT_EQ(first.size(), 1u);
    EXPECT_EQ(first[0].text(CatalogField::Name), "Blank");
    EXPECT_EQ(
        read(diskTracker2({diskOf2("Blank", "", 0, {})}), readDatabaseFile<readDiskTracker2>).size(), 1u);
}

static QByteArray catFinder()
{
    // The offset of a run depends on the runs before it.
    const auto top = [](quint32 one, quint32 two) {
        // Of the two sizes in the file, 5000 from tag 14 wins over 1 from tag 8. The texts in tags
        // 12 and 13 must be stepped over by their length. The flags contain a zero byte, so their
        // length is given explicitly.
        return catFinderRecord(1, "One", 1, catFinderTag(6, one) + catFinderTag(8, 2))
            + catFinderRecord(1, "Two", 19, catFinderTag(6, two) + catFinderTag(8, 1))
            + catFinderRecord(1, "file", 0,
                catFinderTag(8, 1) + catFinderTag(14, 5000) + catFinderTag(15, QByteArray(8, '\0'))
                    + catFinderTag(3, "TEXT") + catFinderTag(2, "ttxt") + catFinderTag(7, macYear)
                    + catFinderTag(9, QByteArray("\xC0\0", 2)) + catFinderTag(12, "unknown")
                    + catFinderTag(13, "of another length"));
    };
    const auto one = [](quint32 inner) {
        // Empty has an offset but no count. The offset is that of the top level, so following it
        // would put the whole disk into this folder.
        return catFinderRecord(2, "Inner", 1, catFinderTag(6, inner) + catFinderTag(8, 1))
            + catFinderRecord(2, "Empty", 1, catFinderTag(6, 46));
    };
    const QByteArray inner = catFinderRecord(3, "deep", 0, catFinderTag(8, 30));
    const QByteArray two = catFinderRecord(4, "packed", 18, catFinderTag(8, 7));
    // The records are first built with zeros to learn their lengths. The top level has 27 + 27 +
    // 88 = 142 bytes, which puts the contents of One at 46 + 142 = 188, those of Inner at 188 + 52
    // = 240 and those of Two at 240 + 22 = 262.
    const quint32 placeOfOne = quint32(46 + top(0, 0).size());
    const quint32 placeOfInner = placeOfOne + quint32(one(0).size());
    const quint32 placeOfTwo = placeOfInner + quint32(inner.size());
    return catFinderHeader("Untitled") + top(placeOfOne, placeOfTwo) + one(placeOfInner) + inner + two;
}

TEST(CatFinder, TheContentsOfAFolderFollowItsSiblings)
{
    // Zeros after the last record must neither add items nor count as trouble.
    for (const qsizetype padding : {0, 1000}) {
        const auto disks = read(catFinder() + QByteArray(padding, '\0'), readDatabaseFile<readCatFinder>);
        ASSERT_EQ(disks.size(), 1u);
        const ForeignCatalog &disk = disks[0];
        // Items come in the order of the file, so the whole top level precedes the contents of its
        // first folder.
        EXPECT_EQ(disk.tree(),
            QStringList({"One/ 30", "Two/ 7", "file 5000", "One/Inner/ 30", "One/Empty/ 0",
                "One/Inner/deep 30", "Two/packed 7"}));
        EXPECT_EQ(disk.text(CatalogField::Name), "My disks");
        EXPECT_EQ(disk.text(CatalogField::VolumeName), "Untitled");
        EXPECT_EQ(disk.text(CatalogField::Comment), "Import from CatFinder");
        EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 1'400'000u);
        const ItemRecord file = disk.record("file");
        EXPECT_EQ(file.flags, ItemFlag::Invisible | ItemFlag::Alias);
        EXPECT_EQ(file.type, fileCode("TEXT"));
        EXPECT_EQ(file.creator, fileCode("ttxt"));
        EXPECT_EQ(file.created, created);
        EXPECT_EQ(disk.record("Two/packed").flags, ItemFlag::Archive);
        EXPECT_EQ(disk.record("Two/").creator, fileCode("SIT!"));
    }
}

TEST(CatFinder, ADamagedRunDoesNotAffectTheOthers)
{
    QByteArray file = catFinder();
    // This is the byte with the length of the name. The record has just 22 bytes.
    file[file.indexOf("deep") - 1] = char(200); // longer than its record
    const auto disks = read(file, readDatabaseFile<readCatFinder>, ImportOutcome::Trouble);
    ASSERT_EQ(disks.size(), 1u);
    EXPECT_EQ(disks[0].record("Two/packed").size(), 7u);
    // One of the seven items is lost, the one with the damaged name.
    EXPECT_EQ(disks[0].catalog.data.count(), 6u);
}

TEST(DiskRecall, DisksAreFoundByTheirStructure)
{
    // Folders are found by number: a and b.sit have 5 as their parent, and b has 6. The hidden
    // folder is left out together with c inside it, and so is .d with its leading dot. No folder
    // has the number 99, so e moves to the top level. The blocks between the items are not among
    // the 8 given for the disk.
    const QByteArray items = recalledFolder("Folder", 5, 0) + recalledFile("a", 5, 2 << 5, 30)
        + inLongForm(recalledFolder("b.sit", 6, 5, 1u << 2)) + recalledBlock("fs", "12345")
        + recalledBlock("if", "packed by me") + inLongForm(recalledFile("b", 6, 1u << 4, 40))
        + recalledBlock("if", QByteArray(300, 'x')) + recalledFolder("hidden", 7, 0, 1u << 3)
        + recalledFile("c", 7) + recalledFile(".d", 0) + recalledFile("e", 99);
    const auto disks = read(diskRecall({recalledDisk("Untitled", "Floppy", 8, items),
                                recalledDisk("Other", "Zip", 1, recalledFile("x", 0), false)}),
        readDatabaseFile<readDiskRecall>);
    ASSERT_EQ(disks.size(), 2u);
    const ForeignCatalog &disk = disks[0];
    EXPECT_EQ(disk.tree(),
        QStringList({"Folder/ 70", "Folder/a 30", "Folder/b.sit/ 40", "Folder/b.sit/b 40", "e 10"}));
    EXPECT_EQ(disk.text(CatalogField::Name), "Floppy");
    EXPECT_EQ(disk.text(CatalogField::VolumeName), "Untitled");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from Disk Recall");
    // The size of the volume is the sum of used and free bytes, 90,000 + 4000. The second disk
    // does not know its free bytes, so there it is just the 90,000.
    EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 94'000u);
    EXPECT_EQ(disk.catalog.block.mFreeSpaceOnVolume, 4000u);
    EXPECT_EQ(disk.catalog.block.mVolumeCreated, macYear);
    const ItemRecord file = disk.record("Folder/a");
    EXPECT_EQ(file.flags, 6u << ItemFlag::LabelShift);
    EXPECT_EQ(file.type, fileCode("TEXT"));
    EXPECT_EQ(file.created, created);
    EXPECT_EQ(file.modified, modified);
    EXPECT_EQ(disk.record("Folder/b.sit/").flags,
        ItemFlag::Folder | ItemFlag::ArchiveFile | ItemFlag::HasComment | 1);
    // The comment comes from the "if" block after the folder, while the "fs" block before it is
    // ignored.
    EXPECT_EQ(disk.field("Folder/b.sit/", ItemField::Comment), "packed by me");
    // No comment flag here, so the block of 300 bytes after this file was not taken as one.
    EXPECT_EQ(disk.record("Folder/b.sit/b").flags, ItemFlag::Alias);
    EXPECT_EQ(disks[1].catalog.block.mFreeSpaceOnVolume, 0u);
    EXPECT_EQ(disks[1].catalog.block.mSizeOfVolume, 90'000u);
}

TEST(DiskRecall, StoppingSkipsTheUnfinishedDisk)
{
    const QByteArray disk = recalledDisk("Untitled", "Floppy", 1, recalledFile("x", 0));
    ForeignFile file("My disks", diskRecall({disk, disk, disk}));
    // Stopping is not an error: the outcome is still Imported, with the one disk that was
    // finished.
    StoppedProgress progress(1);
    EXPECT_EQ(file.read(readDatabaseFile<readDiskRecall>, progress).kind, ImportOutcome::Imported);
    EXPECT_EQ(file.catalogs.size(), 1u);
}

TEST(Catalogue, TheGenerationIsTheOneThatReadsTheWholeFile)
{
    const QByteArray first = catalogueHeader("Untitled") + catalogueFolder("Folder", 2, 0x400)
        + catalogueFile("a", 3) + catalogueFolder("Inner", 1) + catalogueFile("b", 4)
        + catalogueFile("c", 5, 0x800);
    // The same items as before, but each file is followed by a text with its length, which is 0
    // where there is none. Read as the other generation, these bytes would shift all records after
    // them.
    const QByteArray second = catalogueHeader("Untitled") + catalogueFolder("Folder", 2, 0x400)
        + catalogueFile("a", 3) + QByteArray("\4text") + catalogueFolder("Inner", 1) + catalogueFile("b", 4)
        + QByteArray(1, '\0') + catalogueFile("c", 5, 0x800) + QByteArray(1, '\0');
    for (const QByteArray &bytes : {first, second}) {
        const auto disks = read(bytes, readDatabaseFile<readCatalogue>);
        ASSERT_EQ(disks.size(), 1u);
        const ForeignCatalog &disk = disks[0];
        // Sizes are stored in kilobytes: 3 becomes 3072, and the folder has 3 + 4 = 7, or 7168
        // bytes.
        EXPECT_EQ(disk.tree(),
            QStringList(
                {"Folder/ 7168", "Folder/a 3072", "Folder/Inner/ 4096", "Folder/Inner/b 4096", "c 5120"}));
        EXPECT_EQ(disk.text(CatalogField::Name), "My disks");
        EXPECT_EQ(disk.text(CatalogField::VolumeName), "Untitled");
        EXPECT_EQ(disk.text(CatalogField::Comment), "Import from Catalogue");
        EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 6'144'000'000u);
        const bool isSecond = bytes == second;
        EXPECT_EQ(disk.field("Folder/a", ItemField::SecondVersion), isSecond ? "text" : "");
        // The generations use different bits for invisible items. The folder has 0x400 set and
        // counts as invisible in the first, while c has 0x800 and does so in the second.
        EXPECT_EQ(bool(disk.record("Folder/").flags & ItemFlag::Invisible), !isSecond);
        EXPECT_EQ(bool(disk.record("c").flags & ItemFlag::Invisible), isSecond);
        EXPECT_EQ(disk.record("c").type, fileCode("TEXT"));
        EXPECT_EQ(disk.record("c").modified, modified);
    }
}

TEST(Catalogue, TheFilesTypeCodesDecideTheGenerationOfADamagedOne)
{
    // The zeros after the folder do not form a sound file in either generation, so the contents
    // alone cannot decide.
    const QByteArray bytes =
        catalogueHeader("Untitled") + catalogueFolder("Folder", 1, 0x800) + QByteArray(500, '\0');
    ForeignFile file("My disks", bytes);
    EXPECT_EQ(file.read(readDatabaseFile<readCatalogue>).kind, ImportOutcome::OtherFormat);
    // Finder information has 32 bytes and begins with the type and creator codes, so 24 zeros fill
    // it up.
    const QByteArray codes = "catdcat3" + QByteArray(24, '\0');
    // The attribute belongs to the file on disk, so the next read finds it while the contents stay
    // the same. Some file systems refuse such attributes, and then there is nothing to test.
    if (platform::writeAttribute(QFile::encodeName(file.path()), "user.com.apple.FinderInfo", codes) != 0)
        GTEST_SKIP() << "files have no attributes here";
    EXPECT_EQ(file.read(readDatabaseFile<readCatalogue>).kind, ImportOutcome::Trouble);
    ASSERT_EQ(file.catalogs.size(), 1u);
    // The flag 0x800 means invisible in the second generation, which shows that the codes selected
    // that one.
    EXPECT_TRUE(file.catalogs[0].record("Folder/").flags & ItemFlag::Invisible);
}

TEST(Catalogue, AContinuationIsNotAnItemOfItsFolder)
{
    // The folder has a count of 2 but three folders follow. The one marked with 5 is not counted,
    // so b and c are the two. If it were counted, c would end up at the top beside d.
    const QByteArray bytes = catalogueHeader("Untitled") + catalogueFolder("Folder", 2)
        + catalogueFolder("a", 0, 0, 5) + catalogueFolder("b", 0) + catalogueFolder("c", 0)
        + catalogueFile("d", 1) + QByteArray(1, '\0');
    const auto disks = read(bytes, readDatabaseFile<readCatalogue>);
    ASSERT_EQ(disks.size(), 1u);
    EXPECT_EQ(
        disks[0].tree(), QStringList({"Folder/ 0", "Folder/a/ 0", "Folder/b/ 0", "Folder/c/ 0", "d 1024"}));
}

static QByteArray diskWizard()
{
    // Entries stand in another order than in their lists. The top level goes from place 0 over 2
    // to 3, and the contents of Folder from 1 to 4. The entry of an unknown kind at 2 is no item,
    // but its link must still be followed to reach b.
    return wizardHeader("Untitled", wizardPlace(0)) + wizardEntry(2, "Folder", wizardPlace(2), wizardPlace(1))
        + wizardEntry(1, "a", wizardPlace(4), 0, 30) + wizardEntry(9, "of no kind", wizardPlace(3))
        + wizardEntry(1, "b", 0, 0, 5) + wizardEntry(3, "a.sit", 0, wizardPlace(5))
        + wizardEntry(4, "packed", 0, 0, 7);
}

TEST(DiskWizard, EntriesAreLinkedLists)
{
    const auto disks = read(diskWizard(), readDatabaseFile<readDiskWizard>);
    ASSERT_EQ(disks.size(), 1u);
    const ForeignCatalog &disk = disks[0];
    // Folder has 30 + 7 = 37 bytes, since the contents of an archive count as well.
    EXPECT_EQ(disk.tree(),
        QStringList({"Folder/ 37", "b 5", "Folder/a 30", "Folder/a.sit/ 7", "Folder/a.sit/packed 7"}));
    EXPECT_EQ(disk.text(CatalogField::Name), "My disks");
    EXPECT_EQ(disk.text(CatalogField::VolumeName), "Untitled");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from Disk Wizard or FindIt");
    EXPECT_EQ(confFilesystemToString(disk.catalog.block.mFSType), "Mac OS Standard");
    EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 3000u * 4096);
    EXPECT_EQ(disk.catalog.block.mFreeSpaceOnVolume, 1000u * 4096);
    const ItemRecord packed = disk.record("Folder/a.sit/packed");
    EXPECT_EQ(packed.flags, ItemFlag::Archive);
    EXPECT_EQ(packed.type, fileCode("TEXT"));
    EXPECT_EQ(packed.created, created);
    EXPECT_EQ(packed.modified, modified);
}

TEST(DiskWizard, AFolderThatContainsItselfIsEmpty)
{
    // The contents of the folder start at its own offset. The reader has to notice this, report
    // trouble and keep the folder without contents.
    const QByteArray bytes =
        wizardHeader("Untitled", wizardPlace(0)) + wizardEntry(2, "Folder", 0, wizardPlace(0));
    const auto disks = read(bytes, readDatabaseFile<readDiskWizard>, ImportOutcome::Trouble);
    ASSERT_EQ(disks.size(), 1u);
    EXPECT_EQ(disks[0].tree(), QStringList("Folder/ 0"));
}

static QByteArray neometric()
{
    NeometricTrees trees(2);
    // The outermost folder stands for the disk itself, so its name does not appear in the tree.
    // The missing item is one of the two in Folder.
    trees.beginFolder("top", 3);
    trees.beginFolder("Folder", 2);
    trees.missingItem();
    trees.file("M\xC3\xBCll", 30);
    trees.endFolder();
    trees.file("Letters.app", 102, "NSFileTypeDirectory");
    trees.file("a", 102);
    trees.endFolder();
    trees.beginFolder("top", 1);
    trees.file("b", 1);
    trees.endFolder();
    // The second path leads to a folder below a volume, so its catalog covers a folder and not a
    // whole disk.
    return trees.result({"Disk", "2004"}, {"/Volumes/Disk", "/Volumes/Disk/Photos/2004"}, {"mine", ""});
}

TEST(Neometric, EveryTreeIsACatalog)
{
    // The stored date is midnight UTC at the start of 2001. In another time zone, the expected
    // local time would differ.
    const TimeZone utc("UTC");
    const auto trees = read(neometric(), readDatabaseFile<readNeometricCatalog>);
    ASSERT_EQ(trees.size(), 2u);
    const ForeignCatalog &disk = trees[0];
    // The package Letters.app is no folder in the tree and has no size, so its 102 bytes are also
    // missing from the volume: 30 + 102 for a make 132.
    EXPECT_EQ(disk.tree(), QStringList({"Folder/ 30", "Letters.app 0", "a 102", "Folder/Müll 30"}));
    EXPECT_EQ(disk.text(CatalogField::Name), "Disk");
    EXPECT_EQ(disk.text(CatalogField::Comment), "mine");
    EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 132u);
    EXPECT_FALSE(disk.catalog.block.mMoreFlags & CatalogFlag::FolderCatalog);
    const ItemRecord file = disk.record("a");
    EXPECT_EQ(file.type, fileCode("TEXT"));
    EXPECT_EQ(file.creator, fileCode("ttxt"));
    EXPECT_EQ(file.modified, makeTamblorFullDateTime(2001, 1, 1, 0, 0, 0));
    EXPECT_EQ(disk.record("Folder/").modified, file.modified);
    EXPECT_EQ(trees[1].text(CatalogField::Name), "2004");
    EXPECT_EQ(trees[1].text(CatalogField::VolumeName), "Disk");
    // The part of the path below the volume, with colons as separators in the way of the classic
    // Mac.
    EXPECT_EQ(trees[1].text(CatalogField::FolderPath), "Photos:2004");
    EXPECT_TRUE(trees[1].catalog.block.mMoreFlags & CatalogFlag::FolderCatalog);
}

TEST(Neometric, ATreeWithSeveralReferencesIsReadOnce)
{
    NeometricTrees trees(4);
    const int folder = trees.beginFolder("top", 2);
    // Becomes -1,294,967,296 when forced into 32 bits. The reader has to turn this back into
    // 3,000,000,000.
    trees.file("large", qint32(3'000'000'000)); // some programs truncate sizes to 32 bits
    trees.file("a", 1);
    trees.endFolder();
    // The second and third trees are references to the first one and give no catalogs of their
    // own.
    trees.again(folder);
    trees.again(folder);
    trees.beginFolder("top", 0);
    trees.endFolder();
    const auto disks = read(trees.result({"a", "b", "c", "Blank"}, {"", "", "", ""}, {"", "", "", ""}),
        readDatabaseFile<readNeometricCatalog>);
    ASSERT_EQ(disks.size(), 2u);
    EXPECT_EQ(disks[0].tree(), QStringList({"large 3000000000", "a 1"}));
    // The trees passed over still use up their names, so the last one gets the fourth name and not
    // the second. It is empty but makes a catalog all the same.
    EXPECT_EQ(disks[1].text(CatalogField::Name), "Blank");
}
