/*
 * Feeds hand-made items into ListedVolumes, saves them and checks what the resulting catalogs
 * hold. item() builds the entries, the tests put them into folders of a volume, and save() hands
 * the volumes to addListedVolumes and looks up the reported IDs in CatalogList. That list is
 * shared, so the tests that save create a Workbench first, and a second save with the same
 * identity meets the catalog of the first. Several tests rely on this to see what survives a new
 * listing, such as labels, comments and names given in the catalog.
 */
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplecatalog.h"
#include "cataloging/listedhandover.h"
#include "cataloging/workbench/workbench.h"
#include "core/feedback/progress.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {
ListedItem item(const QString &name, quint64 size = 0, TMTime modified = 0)
{
    ListedItem result;
    result.name = name;
    result.size = size;
    result.modified = modified;
    return result;
}

// Expects the handover to go through, so a test of a refusal calls addListedVolumes itself. With
// isWhole false the list counts as incomplete: no catalog comes back, and that isn't a failure.
std::vector<CatalogRef> save(ListedVolumes &volumes, bool isWhole = true)
{
    UnseenProgress progress;
    const ListedOutcome outcome = addListedVolumes(volumes, isWhole, progress);
    EXPECT_TRUE(outcome.failures.empty());
    std::vector<CatalogRef> catalogs;
    for (const quint32 id : outcome.catalogs)
        catalogs.push_back(CatalogList::singleton().find(id));
    return catalogs;
}
}

TEST(ListedCatalog, HasTheRightFoldersSizesCountsAndFlags)
{
    Workbench bench;
    ListedVolumes volumes(0);
    EXPECT_TRUE(volumes.isEmpty());
    volumes.volume("Empty");
    ListedCatalog &disk = volumes.volume("Müll");
    // Empty parts between slashes are skipped, so this makes folder a as 1 and b in it as 2, which
    // is why the first file gets 3.
    const quint32 folder = disk.folderOfPath(u"/a//b/", '/');
    EXPECT_EQ(disk.addFile(item("one.txt", 5'000'000'000), folder), 3u);
    // Folder a is found again and not made twice, so the file gets 4. The colon in its name comes
    // out as a slash in pathsOf below.
    EXPECT_EQ(disk.addFile(item("two:2", 7), disk.folderOfPath(u"a", '/')), 4u);
    EXPECT_EQ(disk.addFile(item("lost", 1), 99), 5u); // items with an unknown parent go to the top
    // An item without a name isn't added, and 0 says so.
    EXPECT_EQ(disk.addFile(item({}, 1)), 0u);
    EXPECT_EQ(disk.addFolder(item(".."), folder), folder);
    ListedItem filledIn = item("a", 0, 77);
    filledIn.comment = "A folder";
    // Adding a folder that a path has already made gives its old number and fills in the date and
    // comment, which are checked below.
    EXPECT_EQ(disk.addFolder(filledIn), 1u);
    ListedItem sized = item("sized", 500);
    sized.hasOwnSize = true;
    // The inner call runs first, so the folder exists before its file. Its own size of 500 must
    // stay although the file in it has just 20.
    disk.addFile(item("in it", 20), disk.addFolder(sized));
    ListedItem full = item("photo.jpg", 30);
    full.flags = ItemFlag::Invisible | ItemFlag::Folder; // the flag for folders must be ignored
    full.comment = "Sea";
    full.found.label = 3;
    full.found.thumbnail = "a picture";
    full.found.mediaInfo = tmMediaInfo{MediaType::Jpeg, 1, 640, 480, 0};
    full.found.values.insert(ItemField::Version, "2.0");
    disk.addFile(full);
    EXPECT_EQ(&volumes.volume("Müll"), &disk);

    const std::vector<CatalogRef> saved = save(volumes);
    ASSERT_EQ(saved.size(), 1u); // the other volume had no items
    const CatalogRef catalog = saved[0];
    EXPECT_EQ(catalog->name(), "Müll");
    EXPECT_EQ(pathsOf(catalog),
        QStringList({"a/", "a/b/", "a/b/one.txt", "a/two/2", "lost", "sized/", "sized/in it", "photo.jpg"}));
    const ItemRecord a = recordAt(catalog, "a/");
    // 5'000'000'000 from a/b/one.txt plus 7 from a/two/2: a folder's size includes the files in
    // deeper folders.
    EXPECT_EQ(a.size(), 5'000'000'007u);
    EXPECT_EQ(a.type, 2u);
    EXPECT_EQ(a.modified, 77u);
    EXPECT_EQ(a.flags, ItemFlag::Folder | ItemFlag::HasComment);
    EXPECT_EQ(recordAt(catalog, "sized/").size(), 500u);
    EXPECT_EQ(recordAt(catalog, "photo.jpg").flags,
        ItemFlag::Invisible | ItemFlag::HasComment | ItemFlag::HasBlocks | ItemFlag::HasMetadata
            | ItemFlag::HasVersion | 3u << ItemFlag::LabelShift);
    EXPECT_EQ(thumbnailAt(catalog, "photo.jpg"), "a picture");
    const dbmemCatBlock block = catalog->block();
    EXPECT_EQ(block.mNumberOfFolders, 3u);
    EXPECT_EQ(block.mNumberOfFiles, 5u);
    // 5'000'000'000 + 7 + 1 + 30 for the files outside of sized, and 500 for that folder instead
    // of the 20 in it.
    EXPECT_EQ(block.mSizeOfVolume, 5'000'000'538u); // includes sizes that only a folder has
    // Here the files alone count: 5'000'000'000 + 7 + 1 + 20 + 30.
    EXPECT_EQ(block.mRealContentSize, 5'000'000'058u);
}

TEST(ListedCatalog, CutsEndlessNames)
{
    ListedVolumes volumes(0);
    const QString endless(5'000'000, QChar(u'ü'));
    ListedCatalog &disk = volumes.volume(endless);
    disk.addFile(item(endless));
    const NewCatalog catalog = disk.take();
    // The cut is made by characters and not by bytes: 512 times ü are 1024 bytes in UTF-8.
    EXPECT_EQ(itemName(catalog.data, 1), QString(512, QChar(u'ü')).toUtf8());
    EXPECT_LE(catalog.fields.value(CatalogField::Name).size(), 2048);
}

TEST(ListedCatalog, SkipsInvisibleFoldersWithTheirContents)
{
    Workbench bench;
    ListedVolumes volumes(0);
    ListedCatalog &disk = volumes.volume("Disk");
    disk.ignoreInvisible(true);
    disk.addFile(item("seen"), disk.folderOfPath(u"a/b", '/'));
    // The path is invisible from .b on, so neither c nor the file may show up, while a stays.
    disk.addFile(item("hidden"), disk.folderOfPath(u"a/.b/c", '/'));
    // What folder() returns for a skipped folder must lead to skipping again. If it were taken for
    // an unknown parent, d and its file would go to the top, as with 99 in the first test.
    disk.addFile(item("hidden"), disk.addFolder(item("d"), disk.folder(".trash")));
    disk.addFile(item(".hidden"));
    EXPECT_EQ(pathsOf(save(volumes).at(0)), QStringList({"a/", "a/b/", "a/b/seen"}));
}

TEST(ListedCatalog, HasRoomForThousandsOfVolumesWithThumbnails)
{
    constexpr int disks = 300;
    Workbench bench;
    rlimit before, few;
    ASSERT_EQ(::getrlimit(RLIMIT_NOFILE, &before), 0);
    // Fewer open files are allowed than there are disks, so keeping one open per volume would
    // fail. The hard limit stays, since lowering it too would keep an ordinary process from
    // raising the soft limit again.
    few = {256, before.rlim_max};
    ASSERT_EQ(::setrlimit(RLIMIT_NOFILE, &few), 0);
    ListedVolumes volumes(0);
    // The first 300 photos make the disks, the others return to them: Disk 0 gets the photos 0 and
    // 300.
    for (int i = 0; i < 2 * disks; ++i) { // adds two files to each disk
        ListedItem photo = item(QString::number(i));
        photo.found.thumbnail = "picture " + QByteArray::number(i);
        volumes.volume(QString("Disk %1").arg(i % disks)).addFile(photo);
    }
    const std::vector<CatalogRef> saved = save(volumes);
    ::setrlimit(RLIMIT_NOFILE, &before);
    // The limit applies to the whole process, so it is put back before this check, which leaves
    // the test if it fails.
    ASSERT_EQ(saved.size(), size_t(disks));
    for (const int disk : {0, 1, disks - 1}) {
        // The catalogs come in the order in which the volumes were first asked for. The thumbnail
        // checked is that of the second photo, for disk 299 number 599.
        EXPECT_EQ(saved[size_t(disk)]->name(), QString("Disk %1").arg(disk));
        EXPECT_EQ(thumbnailAt(saved[size_t(disk)], QString::number(disk + disks)),
            "picture " + QByteArray::number(disk + disks));
    }
}

TEST(ListedCatalog, ReplacesTheCatalogOfItsMediumAndKeepsLabelsAndComments)
{
    Workbench bench;
    // With hasNew, aaa comes first and moves the numbers: Films goes from 1 to 2 and one.mov from
    // 2 to 3. Labels matched by number would then end up at the wrong items.
    const auto list = [](ListedVolumes &volumes, bool hasNew) {
        ListedCatalog &tape = volumes.volume("Tape");
        tape.setIdentity("0815-4711");
        if (hasNew)
            tape.addFile(item("aaa", 1));
        const quint32 folder = tape.folder("Films");
        tape.addFile(item("one.mov", hasNew ? 11 : 10, 5), folder);
        tape.addFile(item("two.mov", 20, 5), folder);
    };
    ListedVolumes first(0), half(0), second(0);
    list(first, false);
    const CatalogRef catalog = save(first).at(0);
    const quint32 id = catalog->id();
    annotate(catalog, "Films/one.mov", 4);
    ASSERT_EQ(dbSetCatalogItemName(id, itemAt(catalog, "Films/two.mov"), "Second film", false), 0);

    list(half, true);
    // An incomplete list must not replace the catalog, as items could be missing just because the
    // list broke off.
    EXPECT_TRUE(save(half, false).empty());
    EXPECT_EQ(pathsOf(catalog).size(), 3);

    list(second, true);
    ASSERT_EQ(save(second).at(0)->id(), id);
    EXPECT_EQ(CatalogList::singleton().all().size(), 1);
    // The film keeps the name it got in the catalog and is still matched with two.mov, which is
    // stored as its name on disk. The new item comes last although it was listed first.
    EXPECT_EQ(pathsOf(catalog), QStringList({"Films/", "Films/one.mov", "Films/Second film", "aaa"}));
    EXPECT_EQ(annotation(catalog, "Films/one.mov"), 4);
    EXPECT_EQ(recordAt(catalog, "Films/one.mov").size(), 11u);
    EXPECT_EQ(fieldAt(catalog, "Films/Second film", ItemField::NameOnDisk), "two.mov");

    // While this object lives, the catalog counts as being updated and can't be replaced.
    const CatalogInUse beingUpdated(catalog, CatalogUse::Update);
    ListedVolumes third(0);
    list(third, false);
    third.all()[0]->setText(CatalogField::Name, "index of today");
    UnseenProgress progress;
    const ListedOutcome refused = addListedVolumes(third, true, progress);
    ASSERT_EQ(refused.failures.size(), 1u);
    EXPECT_EQ(refused.failures[0].name, "Tape");
    // The third list has no aaa, so a replacement would have left three paths.
    EXPECT_EQ(pathsOf(catalog).size(), 4);
}

TEST(ListedCatalog, LabelsAndCommentsFollowRenamedFolders)
{
    const Workbench bench;
    CatalogRef catalog;
    // The second round lists the same files with equal sizes and dates in a folder of another
    // name. Their paths are new, so the match has to come from these values.
    for (const char *name : {"March", "03 March"}) {
        ListedVolumes volumes(0);
        ListedCatalog &tape = volumes.volume("Tape");
        tape.setIdentity("0815-4711");
        const quint32 folder = tape.folder(name);
        tape.addFile(item("cover.jpg", 10, 5), folder);
        tape.addFile(item("page 2.jpg", 20, 5), folder);
        const bool isFirst = !catalog;
        catalog = save(volumes).at(0);
        if (isFirst) {
            annotate(catalog, "March/", 2);
            annotate(catalog, "March/cover.jpg", 4);
        }
    }
    EXPECT_EQ(annotation(catalog, "03 March/"), 2);
    EXPECT_EQ(annotation(catalog, "03 March/cover.jpg"), 4);
    EXPECT_EQ(annotation(catalog, "03 March/page 2.jpg"), 0);
}

TEST(ListedCatalog, OnlyTheListsOwnCommentIsUpdated)
{
    const Workbench bench;
    const auto commentAfter = [](const QString &index) {
        ListedVolumes volumes(0);
        ListedCatalog &tape = volumes.volume("Tape");
        tape.setIdentity("0815-4711");
        tape.setText(CatalogField::Comment, index);
        tape.addFile(item("a", 1));
        return save(volumes).at(0)->field(CatalogField::Comment);
    };
    EXPECT_EQ(commentAfter("Generation Number: 9"), "Generation Number: 9");
    // The catalog still has the comment that the last list wrote, so the new one takes its place.
    EXPECT_EQ(commentAfter("Generation Number: 10"), "Generation Number: 10");
    ASSERT_EQ(dbSetCatalogComment(CatalogList::singleton().all().at(0)->id(), "Top shelf"), 0);
    // This comment didn't come from a list, so a new generation number must not overwrite it.
    EXPECT_EQ(commentAfter("Generation Number: 11"), "Top shelf");
}

TEST(ListedCatalog, DoesNotReplaceACatalogOfAnotherKindOfMedium)
{
    const Workbench bench;
    std::vector<CatalogRef> saved;
    // Both rounds use one name and one identity, and just the type differs. The file is named
    // after the type, which shows below that the server's catalog was left as it was.
    for (const quint32 volumeType : {VolumeType::Server, VolumeType::AudioCD}) {
        ListedVolumes volumes(0);
        ListedCatalog &listed = volumes.volume("Disk");
        listed.setIdentity("0815-4711");
        listed.block().mVolumeType = volumeType;
        listed.addFile(item(QString::number(volumeType), 1));
        saved.push_back(save(volumes).at(0));
    }
    EXPECT_NE(saved[0], saved[1]);
    EXPECT_EQ(pathsOf(saved[0]), QStringList(QString::number(VolumeType::Server)));
    EXPECT_EQ(saved[0]->field(CatalogField::Uuid), "0815-4711");
    EXPECT_NE(saved[1]->field(CatalogField::Uuid), "0815-4711");
}
