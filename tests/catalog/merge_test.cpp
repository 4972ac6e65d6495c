/*
 * Tests how edits of one catalog that were made in two places come together. A three-way merge
 * compares the state before the edits with ours and theirs: a value that one side changed is taken
 * from that side, and if both changed it, ours wins unless the caller says that theirs is newer.
 * Some tests go through CatalogStorage, where the second save must merge what the first one wrote,
 * while others call the merge functions directly. If an update has numbered the items anew,
 * MovedItems finds what an old item has become. Replaced texts are collected in LostEdits.
 */
#include "catalog/fixtures/samplecatalog.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/contents/readagain.h"
#include "catalog/contents/textencoding.h"
#include "catalog/contents/updatemark.h"
#include "catalog/fileformat/catalogmerge.h"
#include "catalog/fileformat/keptedits.h"
#include "catalog/records/contentchecksum.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "catalog/records/recordmerge.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/savededits.h"
#include "catalog/versions/itemmerge.h"
#include "catalog/versions/moveditems.h"
#include "catalog/versions/zonechange.h"
#include "core/base/bytes.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "support/newprocess.h"
#include "support/otherfilesystem.h"

#include <QTest>
#include <cerrno>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// Two computers edit the same catalog. Both read it before either one saves.
namespace {
// Items are numbered in the order of these paths, and a folder comes before its contents: Work is
// 1, report.txt 2, Old 3, draft.txt 4, photo.jpg 5 and notes.txt 6. The dates in the expected
// descriptions end in these IDs, such as 30000005 for photo.jpg, so they also show that a merged
// record is still that of the same item.
const std::vector<SampleFile> files = {
    {"Work/report.txt", 100},
    {"Work/Old/draft.txt", 50},
    {"photo.jpg", 3000},
    {"notes.txt", 5},
};
using Edit = std::function<int(const CatalogRef &)>;

// An Edit is only built here and runs later on the catalog it is given, so a case can describe it
// before either copy is open. The lambdas copy the pointers and not the characters, so the texts
// must outlive them, as literals do.
Edit commenting(const char *path, const char *text)
{
    return [=](const CatalogRef &catalog) { return setComment(catalog, path, text); };
}
Edit labeling(const char *path, quint32 label)
{
    return [=](const CatalogRef &catalog) { return setLabel(catalog, path, label); };
}
Edit renaming(const char *path, const char *newName)
{
    return [=](const CatalogRef &catalog) { return rename(catalog, path, newName); };
}
Edit adding(const char *folder, const char *newName, quint64 size)
{
    return [=](const CatalogRef &catalog) { return addFile(catalog, folder, newName, size); };
}
Edit removing(const char *path)
{
    return [=](const CatalogRef &catalog) { return remove(catalog, path); };
}
// Changes nothing but the parent in the item's record. Both paths must exist in the catalog when
// the edit runs.
Edit moving(const char *path, const char *folder) // whose ID must be lower
{
    return [=](const CatalogRef &catalog) {
        const quint32 item = itemAt(catalog, path), target = itemAt(catalog, folder);
        return catalog->edit([=](Catalog::Edit &edit) {
            ItemRecord record = *edit.data.record(item);
            record.parent = target;
            quint64 index;
            edit.treeChanged = true;
            // `||` turns an error of either call into 1, so the caller learns that the move
            // failed, but not the error code.
            return memGetItemIndexFromID(edit.data.items, item, &index)
                || memSetItem(edit.data.items, index, &record);
        });
    };
}
// Sets the comment of the catalog itself, which a description shows as 2=, just like the comment
// of an item.
Edit naming(const char *text)
{
    return [=](const CatalogRef &catalog) {
        return catalog->editFields([=](dbmemCatBlock &, CatalogFields &fields) {
            fields.insert(CatalogField::Comment, text);
            return 0;
        });
    };
}
// The label of the catalog is in its block, while its comment is among its fields, so a merge has
// to handle both places.
Edit labelingCatalog(quint16 label)
{
    return [=](const CatalogRef &catalog) {
        return catalog->editFields([=](dbmemCatBlock &block, CatalogFields &) {
            block.mTheLabel = label;
            return 0;
        });
    };
}

// A pair of edits and what the merged catalog must show. `theirs` reaches the file first in
// BothEdits and counts as newer in NewerEdits. The texts are searched for anywhere in the
// description, so they have to be long enough to match nothing else.
struct Case {
    const char *name;
    Edit theirs;
    Edit ours;
    std::vector<const char *> expected; // found in the description
    std::vector<const char *> gone = {};
};

// Ours is the later save in these cases, so it wins where both sides changed the same value.
class BothEdits : public testing::TestWithParam<Case> { };
// Flags are hexadecimal: a comment gives 800000 and label 3 adds 300, so an item with both shows
// 800300. An item that we remove stays if they commented on it, but one that they remove goes even
// if we did. When the folder of our new file is gone, the file moves to the top level; the line
// break before /ours.txt excludes a longer path with the same end. BothAdd ends with 4 + 2 files
// in the 2 old folders.
INSTANTIATE_TEST_SUITE_P(, BothEdits,
    testing::Values(
        Case{"OfDifferentItems", commenting("notes.txt", "theirs"), commenting("photo.jpg", "ours"),
            {"/notes.txt size 5 flags 800000 dates 30000006 0 1=notes.txt 2=theirs", "1=photo.jpg 2=ours"}},
        Case{"OfOneItem", labeling("photo.jpg", 3), commenting("photo.jpg", "ours"),
            {"/photo.jpg size 3000 flags 800300 dates 30000005 0 1=photo.jpg 2=ours"}},
        Case{"OfOneValue", commenting("photo.jpg", "theirs"), commenting("photo.jpg", "ours"), {"2=ours"},
            {"2=theirs"}},
        Case{"TheyRename", renaming("photo.jpg", "sea.jpg"), commenting("photo.jpg", "ours"),
            {"/sea.jpg size 3000 flags 800000 dates 30000005 0 1=sea.jpg 2=ours"}, {"/photo.jpg"}},
        Case{"TheyRenameTheFolder", renaming("Work", "Done"), commenting("Work/Old/draft.txt", "ours"),
            {"/Done/Old/draft.txt size 50 flags 800000 dates 30000004 0 1=draft.txt 2=ours"}, {"/Work"}},
        Case{"BothAdd", adding("Work", "theirs.txt", 7), adding("Work", "ours.txt", 8),
            {"/Work/theirs.txt size 7", "/Work/ours.txt size 8", "files 6 folders 2"}},
        Case{"TheyRemove", removing("notes.txt"), commenting("photo.jpg", "ours"), {"2=ours"}, {"notes"}},
        Case{"WeRemove", commenting("photo.jpg", "theirs"), removing("notes.txt"), {"2=theirs"}, {"notes"}},
        Case{"WeRemoveWhatTheyChanged", commenting("notes.txt", "theirs"), removing("notes.txt"),
            {"1=notes.txt 2=theirs"}},
        Case{"TheyRemoveWhatWeChanged", removing("notes.txt"), commenting("notes.txt", "ours"),
            {"/photo.jpg"}, {"notes"}},
        Case{"TheyRemoveTheFolderOfOurNewItem", removing("Work/Old"), adding("Work/Old", "ours.txt", 8),
            {"\n/ours.txt size 8", "\n/draft.txt"}},
        Case{"OfTheCatalog", naming("theirs"), labelingCatalog(4), {"2=theirs", "label 4"}},
        Case{"OfCatalogAndItem", naming("theirs"), commenting("photo.jpg", "ours"), {"2=theirs", "2=ours"}}),
    [](const auto &info) { return info.param.name; });
}

// Both copies are opened before either is edited, so our save meets a file that has changed since
// we read it. It must merge that file with our edits instead of writing over it.
TEST_P(BothEdits, AreKept)
{
    SharedFolder shared;
    shared.create("a.tavrolind7", sampleItems(files), true);
    const CatalogRef theirs = shared.open("a.tavrolind7");
    const CatalogRef ours = shared.open("a.tavrolind7");
    ASSERT_EQ(GetParam().theirs(theirs), 0);
    ASSERT_EQ(GetParam().ours(ours), 0);
    // The order matters: the second save is the one that has to merge, and its side wins.
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    ASSERT_EQ(CatalogStorage::save(*ours), 0);

    const QByteArray found = description(shared.open("a.tavrolind7"));
    for (const char *text : GetParam().expected)
        EXPECT_TRUE(found.contains(text)) << text << "\n" << found.constData();
    for (const char *text : GetParam().gone)
        EXPECT_FALSE(found.contains(text)) << text << "\n" << found.constData();
    // Our save has to bring their edits into our copy in memory too, not only into the file, and
    // must leave nothing unsaved.
    EXPECT_EQ(description(ours), found);
    EXPECT_FALSE(ours->needsSave());

    // When the other computer reloads the catalog, it gets all edits.
    EXPECT_EQ(CatalogStorage::reload(*theirs), 0);
    EXPECT_EQ(description(theirs), found);
}

// Derives from BothEdits to get a second test suite with the same type of parameter but other
// cases.
class NewerEdits : public BothEdits { };
// Theirs is newer here, and wins where both sides changed the same value: label 3 against 4 gives
// flags 300, and our comment on photo.jpg is logged as lost. The folder of an item is such a value
// too, and their move even beats our removal. The last three cases change different values or
// different items, so both edits stay, no matter which is newer.
INSTANTIATE_TEST_SUITE_P(, NewerEdits,
    testing::Values(Case{"Comment", commenting("photo.jpg", "theirs"), commenting("photo.jpg", "ours"),
                        {"2=theirs", "lost: this text about 'photo.jpg' was replaced: ours"}},
        Case{"Label", labeling("photo.jpg", 3), labeling("photo.jpg", 4), {"/photo.jpg size 3000 flags 300"}},
        Case{"Name", renaming("photo.jpg", "theirs"), renaming("photo.jpg", "ours"), {"/theirs size 3000"}},
        Case{"Folder", moving("photo.jpg", "Work"), moving("photo.jpg", "Work/Old"), {"/Work/photo.jpg"}},
        Case{"FolderOfWhatWeRemove", moving("photo.jpg", "Work"), removing("photo.jpg"), {"/Work/photo.jpg"}},
        Case{"CommentOfTheCatalog", naming("theirs"), naming("ours"),
            {"2=theirs", "lost: this text about it was replaced: ours"}},
        Case{"LabelOfTheCatalog", labelingCatalog(3), labelingCatalog(4), {"label 3"}},
        Case{"OtherValues", labeling("photo.jpg", 3), commenting("photo.jpg", "ours"),
            {"/photo.jpg size 3000 flags 800300 dates 30000005 0 1=photo.jpg 2=ours"}},
        Case{
            "OtherItems", moving("photo.jpg", "Work"), removing("notes.txt"), {"/Work/photo.jpg"}, {"notes"}},
        Case{"ValuesOfWhatWeMove", commenting("photo.jpg", "theirs"), moving("photo.jpg", "Work"),
            {"/Work/photo.jpg size 3000 flags 800000 dates 30000005 0 1=photo.jpg 2=theirs"}}),
    [](const auto &info) { return info.param.name; });

// Calls mergeCatalogs directly, so that the test itself can say whose edit is newer without
// depending on any dates.
TEST_P(NewerEdits, AreNotReplaced)
{
    SharedFolder shared;
    shared.create("a.tavrolind7", sampleItems(files), true);
    const CatalogRef theirs = shared.open("a.tavrolind7"), ours = shared.open("a.tavrolind7");
    ItemData data;
    ASSERT_EQ(ours->load(&data), 0);
    // The common base has to be taken after loading and before our edit. Taken later, it would
    // already contain the edit, and the merge would see no change of ours.
    const CatalogContents before = ours->contents();
    ASSERT_EQ(GetParam().theirs(theirs), 0);
    ASSERT_EQ(GetParam().ours(ours), 0);
    LostEdits lost;
    // The callback gives the same answer for whatever number it gets, so theirs is newer
    // throughout.
    const CatalogContents merged = mergeCatalogs(
        before, ours->contents(), theirs->contents(), &lost, [](quint32) { return Newer::Theirs; });
    // Puts the result into our copy, so that description() can print it. The merge may have moved
    // items to other folders, which is why the tree is marked as changed, as in moving().
    const auto take = [&](Catalog::Edit &edit) {
        edit.block = merged.block;
        edit.fields = merged.fields;
        edit.data = merged.data;
        edit.treeChanged = true;
        return 0;
    };
    ASSERT_EQ(ours->edit(take), 0);
    QByteArray found = description(ours);
    // Lost texts get a prefix and join the description, so a case can expect them like any other
    // text.
    for (const QString &text : lost.log)
        found += "lost: " + text.toUtf8() + '\n';
    for (const char *text : GetParam().expected)
        EXPECT_TRUE(found.contains(text)) << text << "\n" << found.constData();
    for (const char *text : GetParam().gone)
        EXPECT_FALSE(found.contains(text)) << text << "\n" << found.constData();
}

// The side that saves last wins, whether it writes or clears: their empty comment gives way to our
// edited one, and their edited comment to our empty one.
TEST(Merge, ShowsACommentThatOneComputerEditsAndTheOtherClears)
{
    const QByteArray edited = "flags 800000 dates 30000005 0 1=photo.jpg 2=edited";
    // The thumbnail directly follows the name here, which leaves no place for a 2= between them,
    // and the flags are 0 again. So the comment is really gone and not just empty.
    const QByteArray cleared = "flags 0 dates 30000005 0 1=photo.jpg thumbnail";
    const struct {
        const char *theirs, *ours;
        QByteArray expected;
    } cases[] = {{"", "edited", edited}, {"edited", "", cleared}};
    for (const auto &[their, our, expected] : cases) {
        SharedFolder shared;
        // The old comment has to be in the file before both copies are opened. Without it, setting
        // an empty comment would change nothing, and there would be only one edit to merge.
        const CatalogRef first = shared.create("a.tavrolind7", sampleItems(files), true);
        ASSERT_EQ(setComment(first, "photo.jpg", "old"), 0);
        ASSERT_EQ(CatalogStorage::save(*first), 0);
        const CatalogRef theirs = shared.open("a.tavrolind7"), ours = shared.open("a.tavrolind7");
        ASSERT_EQ(setComment(theirs, "photo.jpg", their), 0);
        ASSERT_EQ(setComment(ours, "photo.jpg", our), 0);
        ASSERT_EQ(CatalogStorage::save(*theirs), 0);
        ASSERT_EQ(CatalogStorage::save(*ours), 0);
        const QByteArray found = description(shared.open("a.tavrolind7"));
        EXPECT_TRUE(found.contains(expected)) << found.constData();
    }
}

// Our new file and the new file of an update get the same ID. Whoever remembers items of our copy
// by their IDs must be able to notice that one of them now means something else.
TEST(Merge, TellsIfAnUpdateHasGivenTheIDOfANewItemToAnother)
{
    SharedFolder shared;
    shared.create("a.tavrolind7", sampleItems({{"Work/"}}), true);
    const CatalogRef theirs = shared.open("a.tavrolind7"), ours = shared.open("a.tavrolind7");
    ASSERT_EQ(adding("Work", "ours.txt", 8)(ours), 0);
    const UpdateMark before = UpdateMark::ofIDs(ours->contents());
    // The update keeps Work as ID 1 and gives ID 2 to theirs.txt, which is also the next ID after
    // Work in our copy, where ours.txt took it.
    NewCatalog update = {
        theirs->block(), theirs->fields(), sampleItems({{"Work/"}, {"theirs.txt"}}), nullptr};
    update.firstNewID = 2;
    ASSERT_EQ(CatalogStorage::replace(theirs, update), 0);
    ASSERT_EQ(CatalogStorage::reload(*ours), 0);
    // For theirs, the old IDs mean what they meant before, so the mark is the same. In our copy,
    // ID 2 was ours.txt and had to be given up for theirs.txt, so the mark must differ.
    EXPECT_TRUE(UpdateMark::ofIDs(theirs->contents()) == before);
    EXPECT_FALSE(UpdateMark::ofIDs(ours->contents()) == before);
}

// Edits that were written to a file and read again must merge exactly like those that stayed in
// memory. This is tried with a catalog of either file extension.
TEST(Merge, GivesTheSameResultAfterEditsWereKeptInAFile)
{
    for (const char *name : {"a.tavrolind7", "older.tavrolind"}) {
        SharedFolder shared;
        shared.create(name, sampleItems(files), true);
        const CatalogRef theirs = shared.open(name), ours = shared.open(name);
        ItemData data;
        ASSERT_EQ(ours->load(&data), 0);
        KeptEdits kept;
        kept.file = name;
        // The contents are taken before and after our edits. The merge finds what we did from the
        // difference between the two, so KeptEdits needs no list of single edits.
        kept.before = ours->contents();
        for (const Edit &edit : {commenting("photo.jpg", "ours"), renaming("notes.txt", "new.txt"),
                 adding("Work", "ours.txt", 8), removing("Work/Old/draft.txt"), labelingCatalog(4)})
            ASSERT_EQ(edit(ours), 0);
        kept.now = ours->contents();
        for (const Edit &edit : {commenting("photo.jpg", "theirs"), naming("theirs")})
            ASSERT_EQ(edit(theirs), 0);

        const QByteArray file = kept.encode();
        const std::optional<KeptEdits> read = KeptEdits::decode(file);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->file, name);
        // A file that lacks its last byte, or has one bit flipped in the middle, must be refused
        // as a whole. With a damaged base, the merge could take untouched items for edited ones.
        EXPECT_FALSE(KeptEdits::decode(file.chopped(1)));
        QByteArray damaged = file;
        damaged[file.size() / 2] ^= 1;
        EXPECT_FALSE(KeptEdits::decode(damaged));
        CatalogContents now = theirs->contents();
        // The second round gives their contents a new update mark, as if an update had replaced
        // the catalog meanwhile. The merge then can't assume that the IDs have kept their meaning,
        // and the kept edits have to lead to the same result there too.
        for (const bool isUpdated : {false, true}) {
            if (isUpdated)
                UpdateMark::renew(now.fields);
            LostEdits lost, alsoLost;
            const CatalogContents merged = mergeCatalogs(kept.before, kept.now, now, &lost);
            const CatalogContents later = mergeCatalogs(read->before, read->now, now, &alsoLost);
            // We alone have set a label, so 4 proves that our edits were applied. The comparisons
            // below would also succeed if both merges had ignored them.
            EXPECT_EQ(later.block.mTheLabel, 4);
            EXPECT_EQ(later.block.mNumberOfFiles, merged.block.mNumberOfFiles);
            EXPECT_EQ(later.fields, merged.fields);
            // Comparing bytes also finds a different order of items or fields, which a comparison
            // of single values would miss.
            EXPECT_TRUE(later.data.items.blocks.hasBytesOf(merged.data.items.blocks));
            EXPECT_TRUE(later.data.fields.blocks.hasBytesOf(merged.data.fields.blocks));
            EXPECT_EQ(alsoLost.log, lost.log);
            EXPECT_EQ(lost.log.size(), 1); // their comment
        }
    }
}

// A comment has to follow its file into a catalog that an update has replaced. If the file is
// gone, the comment must be reported to people instead of landing on another item.
TEST(Merge, FindsItemsOfAnUpdatedCatalogByTheirPaths)
{
    SharedFolder shared;
    shared.create("a.tavrolind7", sampleItems(files), true);
    const CatalogRef theirs = shared.open("a.tavrolind7");
    const CatalogRef ours = shared.open("a.tavrolind7");
    ASSERT_EQ(setComment(ours, "Work/Old/draft.txt", "ours"), 0);
    ASSERT_EQ(setComment(ours, "notes.txt", "has no place left"), 0);

    // Now every ID belongs to a different item.
    NewCatalog fresh = {theirs->block(), theirs->fields(), ItemData(), nullptr};
    fresh.block.mCatalogUpdated = KVGetDateTime();
    // Counted with the folders, zebra is the sixth item, as notes.txt was before. A merge that
    // went by IDs alone would give it the comment of notes.txt.
    fresh.data = sampleItems({{"a new one", 1}, {"Work/Old/draft.txt", 50}, {"photo.jpg", 1}, {"zebra", 6}});
    ASSERT_EQ(CatalogStorage::replace(theirs, fresh), 0);
    QObject window;
    int updates = 0;
    QString told;
    // Both observers are registered before the save, because a notification that is sent earlier
    // than that would be missed.
    Notifications::center().observe(Notify::CatalogUpdated, &window, [&] { ++updates; });
    Notifications::center().observe(Notify::TextsLost, &window, [&](const QString &texts) { told = texts; });
    ASSERT_EQ(CatalogStorage::save(*ours), 0);
    // The return of save() doesn't tell whether the notifications have arrived. qWaitFor handles
    // events meanwhile and ends as soon as both are here, or after 60 seconds.
    EXPECT_TRUE(QTest::qWaitFor([&] { return updates > 0 && !told.isEmpty(); }, 60'000));
    EXPECT_EQ(told, "Disk\nnotes.txt: has no place left");
    const CatalogRef found = shared.open("a.tavrolind7");
    EXPECT_EQ(comment(found, "Work/Old/draft.txt"), "ours");
    EXPECT_FALSE(description(found).contains("no place"));
    EXPECT_EQ(itemAt(found, "notes.txt"), 0u);
}

// The update that finds the file doesn't recognize it, so the new item has nothing that people wrote.
TEST(Merge, FindsAFileThatWasEditedAndThenRenamed)
{
    const auto catalogOf = [](const QString &name, int size, const QByteArray &comment) {
        ItemData data = sampleItems({{"other.jpg", 7}, {name, quint64(size)}});
        ItemRecord record = *data.record(2);
        // Size and date are the same number, so a file with another size also has another date.
        record.modified = TMTime(size);
        const auto set = [&](quint32 field, const QByteArray &text) {
            EXPECT_EQ(memChangeFlexData(data.fields, 2, field, quint64(text.size()), text.constData()), 0);
        };
        if (!comment.isEmpty()) {
            // `<<` binds more tightly than `|`, so only the 3 is shifted, which gives label 3.
            // These flags and the texts below are what people added, and all of it has to reach
            // the renamed file.
            record.flags |= 3 << ItemFlag::LabelShift | ItemFlag::HasComment | ItemFlag::RenamedInCatalog;
            set(ItemField::Comment, comment);
            set(ItemField::Name, "Sea");
            set(ItemField::NameOnDisk, name.toUtf8());
        }
        EXPECT_EQ(memSetItem(data.items, 1, &record), 0);
        return data;
    };
    const ItemData before = catalogOf("1.jpg", 100, "old"), now = catalogOf("2.jpg", 110, "");
    // With "old", our comment is the same as before, so we have no edit to merge. It must be kept
    // nevertheless, since the item in `now` comes without any comment.
    for (const char *comment : {"old", "ours"}) {
        const ItemData mine = catalogOf("1.jpg", 110, comment);
        LostEdits lost;
        const ItemData merged =
            ItemMerge(before, mine, now, std::make_shared<MovedItems>(before, now), &lost).run();
        // The file is item 2 in each of the catalogs. Its name on the disk comes from the update,
        // while the chosen name, the comment and the flags come from us.
        EXPECT_EQ(fieldOfItem(merged, 2, ItemField::Comment), comment);
        EXPECT_EQ(itemName(merged, 2), "Sea");
        EXPECT_EQ(itemNameOnDisk(merged, 2), "2.jpg");
        EXPECT_EQ(merged.record(2)->flags, mine.record(2)->flags);
        EXPECT_TRUE(lost.log.isEmpty());
    }
}

// Catalogs that are older than folder numbers get them with their next update.
TEST(Merge, RemovesAFolderAlthoughAnUpdateHasNumberedIt)
{
    const ItemData before = sampleItems({{"Old/draft.txt", 50}, {"notes.txt", 5}});
    ItemData mine = before, now = before;
    // The higher index goes first. Deleting index 0 first would move the file from index 1 to 0,
    // and the second call would miss it.
    for (const quint64 index : {1, 0})
        ASSERT_EQ(memDeleteOneItem(mine.items, index), 0);
    ItemRecord folder = *before.recordAt(0);
    folder.creator = 7;
    ASSERT_EQ(memSetItem(now.items, 0, &folder), 0);
    LostEdits lost;
    const ItemData merged =
        ItemMerge(before, mine, now, std::make_shared<MovedItems>(before, now), &lost).run();
    ASSERT_EQ(merged.count(), 1u);
    EXPECT_EQ(itemName(merged, merged.recordAt(0)->id), "notes.txt");
}

// In MacRoman, ä is the single byte 8A, while UTF-8 needs two bytes for it, so the names don't
// match byte by byte. The file also changes from ID 1 to 2, so the merge has to compare the names
// as texts to bring our comment to it.
TEST(Merge, FindsItemsWhoseOldNamesAreMacRoman)
{
    const auto give = [](ItemData data, quint32 field, const QByteArray &text) {
        EXPECT_EQ(memChangeFlexData(data.fields, 1, field, quint64(text.size()), text.constData()), 0);
        return data;
    };
    const ItemData before = give(sampleItems({{"Kase.txt"}}), ItemField::Name, "K\x8Ase.txt");
    const ItemData mine = give(before, ItemField::Comment, "ours");
    LostEdits lost;
    const ItemData now = sampleItems({{"a"}, {"Käse.txt"}});
    const ItemData merged =
        ItemMerge(before, mine, now, std::make_shared<MovedItems>(before, now), &lost).run();
    EXPECT_EQ(fieldOfItem(merged, 2, ItemField::Comment), "ours");
    EXPECT_TRUE(lost.log.isEmpty());
}

// Programs for music correct the tags of a song, name it after them and move it to the folder of its album.
TEST(MovedItems, FindsSongsWithNewTagsNamesAndFolders)
{
    struct Song {
        const char *title;
        quint16 seconds;
        TMTime created;
        quint32 sound = 0; // its checksum, which older catalogs don't have
    };
    const auto catalogOf = [](const QString &path, quint64 size, const Song &song) {
        ItemData data = sampleItems({{path, size}});
        // sampleItems also makes an item for the folder in a path and numbers it first, so the
        // song is the last one: ID 1 for inbox.flac and 2 for Björk/02.flac.
        const auto id = quint32(data.count());
        ItemRecord record = *data.record(id);
        record.created = song.created;
        record.modified = TMTime(size);
        mp3CompressedTags tags;
        tags.title = song.title;
        ItemDetails details;
        EXPECT_EQ(details.setNumber(contentChecksum, song.sound), 0);
        const QByteArray id3 = tags.encode(), media = tmMediaInfo{MediaType::Flac, song.seconds}.encode();
        EXPECT_EQ(memSetItem(data.items, id - 1, &record), 0);
        for (const auto &[field, value] : {std::pair(ItemField::Id3, id3), {ItemField::MediaInfo, media},
                 {ItemField::Details, details.encode()}})
            EXPECT_EQ(memChangeFlexData(data.fields, id, field, quint64(value.size()), value.constData()), 0);
        return data;
    };
    // If both checksums are known, they decide: 7 and 7 match although the titles differ, and 7
    // and 8 don't although date and length agree. If one is missing, the length must be the same,
    // and the creation date or the title too. So Hunter is another song with the date 40 instead
    // of 30, and also with 255 seconds instead of 187.
    const struct {
        Song before, now;
        bool isSame;
    } cases[] = {
        {{"joga", 187, 30}, {"Jóga", 187, 30}, true},
        {{"Jóga", 187, 0}, {"Jóga", 187, 0}, true}, // on a share without creation dates
        {{"Jóga", 187, 30}, {"Hunter", 187, 40}, false},
        {{"Jóga", 187, 30}, {"Hunter", 255, 30}, false},
        {{"Track 2", 187, 0, 7}, {"Jóga", 187, 0, 7}, true},
        {{"Track 2", 187, 30}, {"Jóga", 187, 30, 7}, true},
        {{"Jóga", 187, 30, 7}, {"Hunter", 187, 30, 8}, false},
    };
    for (const auto &[before, now, isSame] : cases) {
        const ItemData old = catalogOf("inbox.flac", 1000, before);
        MovedItems moved(old, catalogOf("Björk/02.flac", 1010, now));
        // find() takes an old ID and returns the new one, or 0 if the item is not found.
        EXPECT_EQ(moved.find(1), isSame ? 2u : 0u) << before.title << " " << now.title << now.seconds;
    }
}

// An update keeps the items of missing files that it can't find among the new ones. If people had chosen one
// of them for an album, another one never gets its place.
TEST(MovedItems, NeverGiveAwayThePlaceOfAFileThatAnUpdateMisses)
{
    const auto catalogOf = [](const std::vector<SampleFile> &files) {
        ItemData data = sampleItems(files);
        for (quint64 index = 0; index < data.count(); ++index) {
            ItemRecord record = *data.recordAt(index);
            record.modified = 7;
            EXPECT_EQ(memSetItem(data.items, index, &record), 0);
        }
        return data;
    };
    const ItemData before = catalogOf({{"a.img", 100}, {"b.img", 100}});
    ItemData now = catalogOf({{"a.img", 100}, {"b.img", 100}, {"c.img", 100}});
    // Deleting by index doesn't change any IDs: b.img is still 2 and c.img 3. The 3 that
    // MovedItems gets below is the ID of c.img, the only item that `before` doesn't have.
    ASSERT_EQ(memDeleteOneItem(now.items, 0), 0);
    ASSERT_EQ(rememberMissingFiles(now, {2}), 0);
    MovedItems moved(before, now, 3);
    EXPECT_EQ(moved.find(1), 0u);
    EXPECT_EQ(moved.find(2), 2u);
}

// The flags of an archive whose contents are cataloged: it is a folder and an archive file at
// once. In the test below, flags of 0 show the same archive as a plain file.
static constexpr quint32 openArchive = ItemFlag::Folder | ItemFlag::ArchiveFile | ItemFlag::Archive;

// The catalog shows an archive as a file until people choose to have its contents cataloged.
TEST(MovedItems, FindsArchivesLikeFilesWhetherOrNotTheirContentsAreCataloged)
{
    const auto catalogOf = [](const char *name, quint64 size, TMTime modified, quint32 flags) {
        ItemData data = sampleItems({{name, size}});
        ItemRecord record = *data.record(1);
        record.flags = flags;
        record.modified = modified;
        EXPECT_EQ(memSetItem(data.items, 0, &record), 0);
        return data;
    };
    constexpr std::pair<quint32, quint32> shown[] = {
        {0, openArchive}, {openArchive, 0}, {openArchive, openArchive}};
    for (const auto &[flagsBefore, flagsNow] : shown) {
        const ItemData before = catalogOf("a.tar.gz", 100, 7, flagsBefore);
        for (const ItemData &now : {catalogOf("a.tar.gz", 100, 7, flagsNow),
                 catalogOf("a.tar.gz", 300, 8, flagsNow), catalogOf("b.tar.gz", 100, 7, flagsNow)}) {
            MovedItems moved(before, now);
            EXPECT_EQ(moved.find(1), 1u);
            EXPECT_EQ(moved.formerly(1), 1u);
        }
        // A plain folder that has taken the name of the archive is something else, even with the
        // same size and date.
        MovedItems replaced(before, catalogOf("a.tar.gz", 100, 7, ItemFlag::Folder));
        EXPECT_EQ(replaced.find(1), 0u);
        EXPECT_EQ(replaced.formerly(1), 0u);
    }
}

// Judged by size and date, the copy in old/ is the former archive, and a.zip is a changed one.
// What was in a.zip must still be found there, as item 2, and not as item 5 in the copy.
TEST(MovedItems, FindsWhatIsInAnArchiveThatWasCopiedBeforeItChanged)
{
    const auto withArchives = [](ItemData data,
                                  const std::vector<std::tuple<quint32, quint64, TMTime>> &archives) {
        for (const auto &[id, size, modified] : archives) {
            ItemRecord record = *data.record(id);
            record.flags = openArchive;
            record.setSize(size);
            record.modified = modified;
            EXPECT_EQ(memSetItem(data.items, id - 1, &record), 0);
        }
        return data;
    };
    const ItemData before = withArchives(sampleItems({{"a.zip/in"}}), {{1, 100, 7}});
    // The IDs are 1 for a.zip, 2 for its contents, 3 for old, 4 for the copy and 5 for the
    // contents of the copy. So this sets the new size and date for a.zip and the former ones for
    // the copy.
    const ItemData now =
        withArchives(sampleItems({{"a.zip/in"}, {"old/a.zip/in"}}), {{1, 300, 8}, {4, 100, 7}});
    EXPECT_EQ(MovedItems(before, now).find(2), 2u);
}

// The raw photo is no backup of its JPEG, although both have the same name before the point.
TEST(MovedItems, FindsARawPhotoThatWasRenamedWithItsEditedJpeg)
{
    const auto catalogOf = [](const QByteArray &name, quint64 sizeOfJpeg) {
        ItemData data = sampleItems({{name + ".CR2", 100}, {name + ".JPG", sizeOfJpeg}});
        ItemDetails details;
        // The constant has to be 64 bits wide, because an int can't be shifted by 40.
        EXPECT_EQ(details.setNumber(ItemDetail::CaptureDate, 1ull << 40), 0);
        const QByteArray captured = details.encode();
        for (quint32 id = 1; id <= data.count(); ++id) {
            ItemRecord record = *data.record(id);
            // Derived from the size, the dates of the raw photo stay the same, while those of the
            // JPEG change with its contents.
            record.created = record.modified = TMTime(record.size());
            EXPECT_EQ(memSetItem(data.items, id - 1, &record), 0);
            EXPECT_EQ(memChangeFlexData(data.fields, id, ItemField::Details, quint64(captured.size()),
                          captured.constData()),
                0);
        }
        return data;
    };
    MovedItems moved(catalogOf("IMG_1", 10), catalogOf("Florence", 11));
    EXPECT_EQ(moved.find(1), 1u);
    EXPECT_EQ(moved.find(2), 2u);
}

// Dates count minutes, so an hour is 60. `current` stands for what the disk shows after the trip:
// files are an hour later, except item 4, whose date was stored in the new zone already and must
// not be shifted again.
TEST(TimeZone, ChangesOnlyDatesThatWereStoredBeforeTheTrip)
{
    constexpr TMTime hour = 60;
    constexpr quint32 isNew = 4; // "Update Folder" has added it on the trip
    const ItemData before = sampleItems(files);
    const auto current = [](const ItemRecord &item) {
        ItemRecord now = item;
        now.created += item.id == isNew ? 0 : hour;
        return std::optional(now);
    };
    // The date of the last update is handed in and corrected in place. It begins with the same
    // value as the date of item 4, but has to move by an hour, although that item stays as it is.
    TMTime updated = before.record(isNew)->created;
    const std::optional<ItemData> found = inCurrentZone(before, current, &updated);
    ASSERT_TRUE(found);
    for (quint64 index = 0; index < before.count(); ++index) {
        const ItemRecord &item = *before.recordAt(index);
        EXPECT_EQ(found->recordAt(index)->created, current(item)->created) << item.id;
    }
    EXPECT_EQ(updated, before.record(isNew)->created + hour);
}

// As in catalogs that were damaged by an old version.
TEST(Merge, IgnoresFilesWithoutAFolder)
{
    constexpr quint32 folder = 1, file = 2, missing = 99;
    const ItemData before = sampleItems({{"Scans/1.txt"}});
    ItemData now = before;
    ItemRecord lost = *now.record(file);
    lost.parent = missing;
    ASSERT_EQ(memSetItem(now.items, 1, &lost), 0);
    EXPECT_EQ(MovedItems(before, now).find(folder), folder);
}

// A text counts as replaced only if both sides changed it, and not to the same text. Ours wins, so
// theirs is the one that is logged.
TEST(Merge, SaysWhichTextIsReplaced)
{
    const auto commented = [](const QByteArray &comment) {
        ItemData data = sampleItems({{"a.txt"}});
        EXPECT_EQ(memChangeFlexData(
                      data.fields, 1, ItemField::Comment, quint64(comment.size()), comment.constData()),
            0);
        return data;
    };
    const struct {
        QByteArray before, mine, theirs;
        QStringList lost;
    } cases[] = {
        {"old", "ours", "theirs", {"this text about 'a.txt' was replaced: theirs"}},
        {"old", "ours", "old", {}},
        {"old", "same", "same", {}},
    };
    for (const auto &[before, mine, theirs, expected] : cases) {
        LostEdits lost;
        // All three catalogs number their items alike, so there is no need for MovedItems.
        ItemMerge(commented(before), commented(mine), commented(theirs), nullptr, &lost).run();
        EXPECT_EQ(lost.log, expected) << mine.constData() << theirs.constData();
    }
}

// The first letter that MacRoman lacks converts all texts of an older catalog.
TEST(Merge, KeepsTextsWrittenMeanwhileInTheOldEncoding)
{
    const auto inUtf8 = [](const CatalogRef &catalog) {
        return catalog->edit([](Catalog::Edit &edit) {
            convertTextsToUtf8(edit.block, edit.fields, edit.data);
            return 0;
        });
    };
    for (const bool theyConvert : {true, false}) {
        SharedFolder shared;
        const CatalogRef older = shared.create("a.tavrolind", sampleItems({{"kase"}, {"notes.txt"}}), false);
        // Without these flags, the catalog counts as one in the old encoding. The assignment also
        // yields the 0 that stands for success.
        ASSERT_EQ(
            older->editFields([](dbmemCatBlock &block, CatalogFields &) { return block.mMoreFlags = 0; }), 0);
        ASSERT_EQ(rename(older, "kase", "K\x8Ase"), 0);
        ASSERT_EQ(CatalogStorage::save(*older), 0);
        const CatalogRef theirs = shared.open("a.tavrolind");
        const CatalogRef ours = shared.open("a.tavrolind");
        ASSERT_EQ(inUtf8(theyConvert ? theirs : ours), 0);
        ASSERT_EQ(setComment(theyConvert ? ours : theirs, "notes.txt", "K\x9Aln"), 0);
        ASSERT_EQ(CatalogStorage::save(*theirs), 0);
        ASSERT_EQ(CatalogStorage::save(*ours), 0);
        const CatalogRef found = shared.open("a.tavrolind");
        EXPECT_TRUE(found->usesUtf8());
        EXPECT_EQ(comment(found, "notes.txt"), "Köln");
        EXPECT_NE(itemAt(found, "Käse"), 0u);
    }
}

// The update keeps the block with its date, and the files differ only in their names. ID 2 was d
// and is b afterwards, so the merge has to see from the items themselves that the numbers have
// changed, and bring the comment to ID 4.
TEST(Merge, NoticesAnUpdateWithTheSameDate)
{
    // Files that differ only in their names.
    const auto alike = [](const std::vector<SampleFile> &files) {
        ItemData data = sampleItems(files);
        for (quint64 i = 0; i < data.count(); ++i) {
            ItemRecord record = *data.recordAt(i);
            record.created = record.modified = 1;
            EXPECT_EQ(memSetItem(data.items, i, &record), 0);
        }
        return data;
    };
    SharedFolder shared;
    shared.create("a.tavrolind7", alike({{"c"}, {"d"}, {"e"}, {"f"}}), false);
    const CatalogRef theirs = shared.open("a.tavrolind7");
    const CatalogRef ours = shared.open("a.tavrolind7");
    ASSERT_EQ(setComment(ours, "d", "ours"), 0);
    const ItemData grown = alike({{"a"}, {"b"}, {"c"}, {"d"}, {"e"}, {"f"}});
    ASSERT_EQ(CatalogStorage::replace(theirs, {theirs->block(), theirs->fields(), grown, nullptr}), 0);
    ASSERT_EQ(CatalogStorage::save(*ours), 0);
    const CatalogRef found = shared.open("a.tavrolind7");
    EXPECT_EQ(comment(found, "d"), "ours");
    // Exactly one hit means that the comment was not left on the item with the old ID as well.
    EXPECT_EQ(description(found).count("ours"), 1);
}

// These fields hold several values each. If a whole field were taken from one side, the changes of
// the other side to its other values would be lost, so the merge has to look inside, and treat
// lists entry by entry.
TEST(Merge, KeepsEveryValueInsideARecord)
{
    const auto photo = [](const QString &keywords, int rating, const QString &caption) {
        iptcFullData data;
        data.texts[IptcText::Keywords] = keywords;
        data.texts[IptcText::Caption] = caption;
        data.rating = rating;
        return data.encode();
    };
    ItemDetails before, ours, theirs;
    ours.setText(ItemDetail::AltText, "ours");
    theirs.setNumber(ItemDetail::ShutterCount, 5);
    exifDataRecord camera;
    camera.exifVersion = 1;
    camera.exifISOSpeedRating = 100;
    exifDataRecord ourCamera = camera, theirCamera = camera;
    ourCamera.exifDateTime = 12345;
    theirCamera.exifStrings[ExifText::Artist] = "theirs";

    // The arguments are the state before, ours and theirs. Among the keywords, we replaced sun
    // with ours and they added theirs, so sun goes and their new entry comes before ours. They
    // also removed the tag red, which we merely kept, so it goes as well.
    const ItemValues merged = mergeItemValues(
        {{ItemField::Iptc, photo("sea\nsun", 0, "Beach")}, {ItemField::Details, before.encode()},
            {ItemField::Exif, camera.encode()}, {ItemField::FinderTags, "red"}},
        {{ItemField::Iptc, photo("sea\nours", 0, "Our beach")}, {ItemField::Details, ours.encode()},
            {ItemField::Exif, ourCamera.encode()}, {ItemField::FinderTags, "red\nours"}},
        {{ItemField::Iptc, photo("sea\nsun\ntheirs", 4, "Beach")}, {ItemField::Details, theirs.encode()},
            {ItemField::Exif, theirCamera.encode()}, {ItemField::FinderTags, "theirs"}});
    const auto iptc = iptcFullData::decode(merged.value(ItemField::Iptc));
    ASSERT_TRUE(iptc);
    EXPECT_EQ(iptc->texts[IptcText::Keywords], "sea\ntheirs\nours");
    EXPECT_EQ(iptc->texts[IptcText::Caption], "Our beach");
    EXPECT_EQ(iptc->rating, 4);
    const auto exif = exifDataRecord::decode(merged.value(ItemField::Exif));
    ASSERT_TRUE(exif);
    EXPECT_EQ(exif->exifDateTime, 12345u);
    EXPECT_EQ(exif->exifStrings[ExifText::Artist], "theirs");
    // Neither side has changed this value, so it has to come through the merge as it was.
    EXPECT_EQ(exif->exifISOSpeedRating, 100);
    const ItemDetails details = ItemDetails::decode(merged.value(ItemField::Details));
    EXPECT_EQ(details.text(ItemDetail::AltText), "ours");
    EXPECT_EQ(details.number(ItemDetail::ShutterCount), 5u);
    EXPECT_EQ(merged.value(ItemField::FinderTags), "theirs\nours");
}

// The detail claims 0xFFFF bytes of text, but 5 follow. Reading has to end there instead of going
// beyond the data, and what comes out equals details without any entries.
TEST(Merge, EndsAtADetailThatIsLongerThanItsField)
{
    const QByteArray damaged = ByteWriter().u32(ItemDetail::AltText << 16 | 0xFFFF).bytes("short").result();
    EXPECT_EQ(mergeItemDetails(damaged, damaged, damaged), ItemDetails().encode());
}

// The photo has no records before, so the merge has nothing to compare either side with. Both
// sides make a record of their own, and the values of both have to end up in one.
TEST(Merge, KeepsTheFirstValuesThatTwoPeopleWriteForAPhoto)
{
    iptcFullData title, headline;
    title.texts[IptcText::ObjectName] = "dawn";
    headline.texts[IptcText::Headline] = "sunrise";
    exifDataRecord camera = {.exifVersion = 1}, artist = {.exifVersion = 1};
    camera.exifStrings[ExifText::CameraModel] = "X1";
    artist.exifStrings[ExifText::Artist] = "Ann";
    const auto items = [](const iptcFullData &iptc, const exifDataRecord &exif) {
        ItemData data = sampleItems({{"a.jpg", 1}});
        EXPECT_TRUE(iptcCompressAndSaveData(iptc, 1, data.fields));
        EXPECT_TRUE(exifCompressAndSaveData(exif, 1, data.fields));
        return data;
    };
    LostEdits lost;
    const ItemData merged =
        ItemMerge(sampleItems({{"a.jpg", 1}}), items(title, camera), items(headline, artist), nullptr, &lost)
            .run();
    // Our records become the expected ones by adding the single value that the other side wrote
    // into each.
    title.texts[IptcText::Headline] = "sunrise";
    camera.exifStrings[ExifText::Artist] = "Ann";
    EXPECT_EQ(fieldOfItem(merged, 1, ItemField::Iptc), title.encode());
    EXPECT_EQ(fieldOfItem(merged, 1, ItemField::Exif), camera.encode());
}

TEST(Merge, FindsAFileThatOnePersonRenamesOnTheDiskAndAnotherInTheCatalog)
{
    const auto items = [](const QString &onDisk, const QByteArray &inCatalog) {
        ItemData data = sampleItems({{onDisk, 1}});
        if (!inCatalog.isEmpty()) {
            ItemRecord record = *data.record(1);
            record.flags |= ItemFlag::RenamedInCatalog;
            EXPECT_EQ(memSetItem(data.items, 0, &record), 0);
            const QByteArray name = onDisk.toUtf8();
            memChangeFlexData(data.fields, 1, ItemField::NameOnDisk, quint64(name.size()), name.constData());
            memChangeFlexData(
                data.fields, 1, ItemField::Name, quint64(inCatalog.size()), inCatalog.constData());
        }
        return data;
    };
    const struct {
        ItemData base, mine, theirs;
        QByteArray name, onDisk;
    } cases[] = {
        {items("1.jpg", ""), items("1.jpg", "Sea"), items("2.jpg", ""), "Sea", "2.jpg"},
        {items("1.jpg", "Sun"), items("1.jpg", "Sea"), items("1.jpg", ""), "Sea", "1.jpg"},
        {items("1.jpg", "Sun"), items("1.jpg", ""), items("1.jpg", "Sea"), "1.jpg", "1.jpg"},
    };
    for (const auto &[base, mine, theirs, name, onDisk] : cases) {
        LostEdits lost;
        const ItemData merged = ItemMerge(base, mine, theirs, nullptr, &lost).run();
        EXPECT_EQ(itemName(merged, 1), name);
        EXPECT_EQ(itemNameOnDisk(merged, 1), onDisk);
        // The flag has to agree with the names. If it stayed after our side gave up the chosen
        // name, the item would still pass for a renamed one.
        EXPECT_EQ(bool(merged.record(1)->flags & ItemFlag::RenamedInCatalog), name != onDisk);
    }
}

// Network shares cache sizes and dates for a while.
TEST(Merge, NoticesASaveThatOnlyTheContentsOfTheFileShow)
{
    SharedFolder shared;
    shared.create("a.tavrolind7", sampleItems(files), true);
    OtherFileSystem share;
    share.secondsPerTick = 1'000'000'000;
    const CatalogRef ours = shared.open("a.tavrolind7"), theirs = shared.open("a.tavrolind7");
    // Each round starts from what the last merge left in memory, so a copy that missed a save
    // would show it in the next one. The two sides label different items, and both copies and the
    // file have to agree after every round.
    for (quint32 label = 1; label <= 3; ++label) {
        EXPECT_EQ(setLabel(theirs, "notes.txt", label), 0);
        EXPECT_EQ(CatalogStorage::save(*theirs), 0);
        EXPECT_EQ(setLabel(ours, "photo.jpg", label), 0);
        EXPECT_EQ(CatalogStorage::save(*ours), 0);
        EXPECT_EQ(CatalogStorage::reload(*theirs), 0);
        const CatalogRef found = shared.open("a.tavrolind7");
        EXPECT_EQ(description(found), description(ours));
        EXPECT_EQ(description(found), description(theirs));
    }
}

// Each process adds files and changes its own comment. Both save as fast as they can.
TEST(Merge, TwoProcessesLoseNothing)
{
    constexpr int rounds = 25;
    SharedFolder shared;
    // Creating the catalog in a process of its own means that this one hasn't opened it when it
    // forks, and the children don't inherit a copy of it in memory.
    ASSERT_EQ(
        inNewProcess([&] { return shared.create("a.tavrolind7", sampleItems(files), true) ? 0 : 1; }), 0);
    pid_t children[2];
    for (int i = 0; i < 2; ++i) {
        // The parent goes on to the next child, while a child runs the rest of the body and leaves
        // through _exit(). That way it doesn't run the destructor of `shared`, which the parent
        // and the other child still need, nor any further tests.
        children[i] = ::fork();
        if (children[i] != 0)
            continue;
        const CatalogRef catalog = shared.open("a.tavrolind7");
        const QByteArray name = i ? "first " : "second ";
        bool good = true;
        for (int n = 1; n <= rounds && good; ++n) {
            good = addFile(catalog, "Work", name + QByteArray::number(n), 1) == 0
                && setComment(catalog, i ? "notes.txt" : "photo.jpg", QByteArray::number(n)) == 0;
            // EBUSY is the one result that is tried again, and the first value just gets the loop
            // started. Any other error ends the child with 1, which the parent finds in its
            // status.
            int result = EBUSY;
            while (result == EBUSY)
                result = CatalogStorage::save(*catalog);
            good = good && result == 0;
        }
        ::_exit(good ? 0 : 1);
    }
    for (pid_t child : children) {
        int status = -1;
        ::waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    const CatalogRef found = shared.open("a.tavrolind7");
    // The 4 sample files and 25 from each process make 54. A smaller number would mean that one
    // save has overwritten the files of another.
    EXPECT_EQ(found->block().mNumberOfFiles, 4u + 2 * rounds);
    for (int n = 1; n <= rounds; ++n) {
        EXPECT_NE(itemAt(found, QString("Work/first %1").arg(n)), 0u) << n;
        EXPECT_NE(itemAt(found, QString("Work/second %1").arg(n)), 0u) << n;
    }
    EXPECT_EQ(comment(found, "notes.txt"), QByteArray::number(rounds));
    EXPECT_EQ(comment(found, "photo.jpg"), QByteArray::number(rounds));
}

// An edit can come while a save is on its way. The save must neither put older contents back over
// it nor count it as saved, or the last save below would have nothing to write.
TEST(Merge, EditsMadeDuringASaveStayUnsaved)
{
    SharedFolder shared;
    const CatalogRef catalog = shared.create("a.tavrolind7", sampleItems(files), true);
    ASSERT_EQ(setComment(catalog, "notes.txt", "first"), 0);
    // Atomic, because one thread sets it while the other reads it.
    std::atomic<bool> saved = false;
    std::thread saver([&] {
        for (int i = 0; i < 50; ++i)
            EXPECT_EQ(CatalogStorage::save(*catalog), 0);
        saved = true;
    });
    int edits = 0;
    // Each edit has its own number, so the comment at the end tells whether the very last one has
    // survived.
    while (!saved)
        ASSERT_EQ(setComment(catalog, "notes.txt", QByteArray::number(++edits)), 0);
    saver.join();
    EXPECT_EQ(comment(catalog, "notes.txt"), QByteArray::number(edits));
    ASSERT_EQ(CatalogStorage::save(*catalog), 0);
    EXPECT_EQ(comment(shared.open("a.tavrolind7"), "notes.txt"), QByteArray::number(edits));
}

// `later` still contains both of our edits, so nothing is reported, although photo.jpg was edited
// once more. `before` contains neither of them, as if somebody had put the old file back, so both
// items are reported.
TEST(SavedEdits, AreReportedMissingIfAnotherComputerRestoresTheOldFile)
{
    const SharedFolder folder;
    const CatalogRef catalog = folder.create("one", sampleItems(files), false);
    const CatalogContents before = catalog->contents();
    ASSERT_EQ(setComment(catalog, "Work/report.txt", "mine"), 0);
    ASSERT_EQ(setLabel(catalog, "photo.jpg", 2), 0);
    const CatalogContents saved = catalog->contents();
    ASSERT_EQ(setComment(catalog, "photo.jpg", "theirs, on top of mine"), 0);
    const CatalogContents later = catalog->contents();

    SavedEdits edits;
    edits.add(before, saved);
    EXPECT_EQ(edits.takeReplaced(later), QStringList());
    // A report uses up the edits, as the last check shows, so they are added again and the second
    // check starts with the same state as the first.
    edits.add(before, saved);
    QStringList replaced = edits.takeReplaced(before);
    // Sorted, so that the test doesn't depend on the order in which the items are reported.
    replaced.sort();
    EXPECT_EQ(replaced, QStringList({"photo.jpg", "report.txt"}));
    EXPECT_EQ(edits.takeReplaced(before), QStringList()) << "reported once";
}
