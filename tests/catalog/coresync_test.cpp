/*
 * Checks that the list of catalogs follows the database folder while files are renamed, moved,
 * copied, overwritten, deleted or out of reach. The fixture makes four catalogs, opens the
 * database and syncs once; a test then changes files behind the program's back, lets it sync or
 * save, and compares IDs, announcements and comments. Some tests replace the file layer to imitate
 * other file systems or a server that hangs. That layer is shared by the whole program, so the
 * default has to be back before the next test.
 */
#include "catalog/database/catalogidentity.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/database/coresync.h"
#include "catalog/database/foldersync.h"
#include "catalog/database/serialnumbers.h"
#include "catalog/entries/metadataedits.h"
#include "catalog/fixtures/samplecatalog.h"
#include "catalog/fixtures/standins.h"
#include "catalog/fixtures/testdatabase.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogadding.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderdata.h"
#include "catalog/library/folderinformation.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/versions/lostedits.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "platform/files/attributes.h"
#include "platform/files/hangingservers.h"
#include "support/alertanswers.h"
#include "support/otherfilesystem.h"
#include "support/volumetable.h"

#include <QDir>
#include <QFile>
#include <QTest>
#include <condition_variable>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <list>
#include <mutex>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {
// The references in one and two keep these catalogs usable after the list has dropped them, so a
// test can still compare their IDs or save them.
class Sync : public testing::Test {
protected:
    void SetUp() override
    {
        test.make("one.tavrolind7");
        test.make("Disks/two.tavrolind7");
        test.make("Disks/three.tavrolind7");
        test.make("Disks/Old/four.tavrolind7");
        test.open();
        test.sync();
        one = CatalogList::singleton().find(test.id("one.tavrolind7"));
        two = CatalogList::singleton().find(test.id("Disks/two.tavrolind7"));
        before = test.contents();
        // Empties the record of what the first sync announced, so that a test sees just its own
        // announcements.
        announcements.taken();
    }
    void move(const QString &from, const QString &to)
    {
        // A failed ASSERT leaves this helper but not the test that called it. The test is marked
        // as failed and goes on.
        ASSERT_TRUE(QFile::rename(test.path(from), test.path(to)));
    }
    // Reads the file into a catalog of its own, apart from the list, so the result is what is on
    // the disk and not what is in memory. If the file cannot be opened, the error number comes
    // back as text, which then shows up in the failed comparison.
    QByteArray savedComment(const QString &file) const
    {
        CatalogRef saved;
        if (const int error = CatalogStorage::open(test.path(file), 0, &saved))
            return QByteArray::number(error);
        saved->setPlace(0, file);
        return comment(saved, "readme.txt");
    }
    // Gives the tail of an announcement: for a catalog with ID 12, "5" + token(catalog) is "5 cCAT
    // 12".
    QString token(const CatalogRef &catalog) const { return " cCAT " + QString::number(catalog->id()); }

    TestDatabase test;
    Announcements announcements;
    CatalogRef one, two;
    QStringList before;
};
}

TEST_F(Sync, RenamedAndMovedFilesKeepTheirIDsAndUnsavedEdits)
{
    ASSERT_EQ(setComment(two, "readme.txt", "unsaved"), 0);
    move("one.tavrolind7", "uno.tavrolind7");
    move("Disks/two.tavrolind7", "due.tavrolind7");
    test.sync();
    EXPECT_EQ(test.id("uno.tavrolind7"), one->id());
    EXPECT_EQ(test.id("due.tavrolind7"), two->id());
    // Both files have changed their names, but just the one that went to another folder is
    // announced.
    EXPECT_THAT(announcements.taken(), ElementsAre("5" + token(two)));

    // Move it back. Now the old folder is read before the new one.
    move("due.tavrolind7", "Disks/two.tavrolind7");
    test.sync();
    EXPECT_EQ(test.id("Disks/two.tavrolind7"), two->id());
    EXPECT_THAT(announcements.taken(), ElementsAre("5" + token(two)));
    EXPECT_EQ(comment(two, "readme.txt"), "unsaved");
    EXPECT_EQ(CatalogStorage::save(*two), 0);
}

TEST_F(Sync, NothingCountsAsDeletedWhileARenamedFileIsBeingSaved)
{
    ASSERT_EQ(setComment(one, "readme.txt", "unsaved"), 0);
    move("one.tavrolind7", "Disks/uno.tavrolind7");
    {
        // The side file and its journal make the renamed file look as if a save were under way.
        // They last until the end of this block, and the sync after it has to notice the rename.
        SideFile saving;
        ASSERT_EQ(saving.take(test.path("Disks/uno.tavrolind7")), 0);
        ASSERT_EQ(SaveJournal().write(saving.file()), 0);
        test.sync();
        EXPECT_EQ(test.contents(), before);
    }
    test.sync();
    EXPECT_EQ(test.id("Disks/uno.tavrolind7"), one->id());
}

TEST_F(Sync, FollowsAFileIntoAFolderThatHasMovedToo)
{
    test.makeFolder("Later");
    // Makes the folder Later known beforehand, so that the next sync has nothing but the two moves
    // to explain.
    test.sync();
    move("one.tavrolind7", "Disks/Old/one.tavrolind7");
    // The file's new folder moves as well before any sync, so the program never sees the file at
    // the place in between.
    move("Disks/Old", "Later/Old");
    test.sync();
    EXPECT_EQ(test.id("Later/Old/one.tavrolind7"), one->id());
}

TEST_F(Sync, SavesFindAFileThatWasMovedSinceTheLastPass)
{
    ASSERT_EQ(setComment(two, "readme.txt", "every minute"), 0);
    move("Disks", "Media");
    test.database->sync()->runFolderSync(false);
    // No test.sync() has come between the move and this save, so the catalog may still hold its
    // old path in Disks, and the save has to find the file by itself.
    test.database->saveChangedCatalogs();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !two->needsSave(); }, 30'000));

    ASSERT_EQ(setComment(one, "readme.txt", "at the end"), 0);
    move("one.tavrolind7", "Media/uno.tavrolind7");
    EXPECT_TRUE(test.database->mayQuit());
    // There is no waiting here, so mayQuit() must have found the moved file and saved it before it
    // returned.
    EXPECT_FALSE(one->needsSave());
}

TEST_F(Sync, IgnoresACatalogThatIsJustBeingSavedForTheFirstTime)
{
    test.make("new.tavrolind7");
    CatalogRef saved;
    ASSERT_EQ(CatalogStorage::open(test.path("new.tavrolind7"), 0, &saved), 0);
    // Lists a second catalog object with the block and fields of the new file but without a place,
    // as during a first save. If the sync took the file for yet another catalog, the count would
    // be 6: four from the fixture, this one and the duplicate.
    CatalogList::singleton().add(std::make_shared<Catalog>(saved->block(), saved->fields()));
    test.sync();
    EXPECT_EQ(test.database->numCatalogs(), 5);
}

TEST_F(Sync, RemovesFilesThatCrashedSavesLeftBehind)
{
    const QString leftover = test.path("Disks/.tavrolind-0123.saving");
    const QString unlocked = test.path("Disks/.tavrolind-4567.saving"); // new, so its lock may be elsewhere
    ASSERT_EQ(feSaveFile(leftover, "half a catalog"), 0);
    ASSERT_EQ(feSaveFile(unlocked, "half a catalog"), 0);
    // The early date makes this file old enough to count as left behind. The other one keeps its
    // fresh date.
    ASSERT_EQ(platform::setModificationDate(leftover.toUtf8(), 1), 0);
    SideFile running;
    ASSERT_EQ(running.take(two->path()), 0);
    test.sync();
    EXPECT_FALSE(feFileExists(leftover));
    EXPECT_TRUE(feFileExists(unlocked));
    // The two that remain are the fresh file and the side file that is still held for the running
    // save.
    EXPECT_EQ(QDir(test.path("Disks")).entryList({".tav*.saving"}, QDir::Files | QDir::Hidden).size(), 2);
}

TEST_F(Sync, UnsavedEditsAreKeptWhileOthersChangeTheFolders)
{
    ASSERT_EQ(setComment(two, "readme.txt", "unsaved"), 0);
    // This place is outside the database folder, so for one pass the file is nowhere to be found.
    // The catalog and its edit have to outlast that.
    move("Disks/two.tavrolind7", "../on its way");
    test.sync();
    move("../on its way", "two.tavrolind7");
    test.sync();
    EXPECT_EQ(test.id("two.tavrolind7"), two->id());

    ASSERT_TRUE(QFile::remove(test.path("two.tavrolind7")));
    // Syncs again at every try, because a single pass without the file need not be enough to drop
    // a catalog with unsaved edits.
    const auto isGone = [this] {
        test.sync();
        return !CatalogList::singleton().find(two->id());
    };
    EXPECT_TRUE(QTest::qWaitFor(isGone, 60'000));
}

TEST_F(Sync, PeopleHearOfTheirTextsInCatalogsThatOthersHaveDeleted)
{
    QObject window;
    QStringList told;
    Notifications::center().observe(Notify::TextsLost, &window, [&](const QString &texts) { told << texts; });
    ASSERT_EQ(setComment(one, "readme.txt", "about a file"), 0);
    // This title is missing from the expected texts below: just the comment is reported as lost.
    const MetadataChange title = {.texts = {{IptcText::ObjectName, "also in the file"}}};
    ASSERT_EQ(dbChangeCatItemMetadata(one->id(), itemAt(one, "readme.txt"), title), 0);
    ASSERT_EQ(dbSetCatalogComment(two->id(), "about the disk"), 0);
    ASSERT_TRUE(QFile::remove(test.path("one.tavrolind7")));
    ASSERT_TRUE(QDir(test.path("Disks")).removeRecursively());
    QStringList messages;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    });
    // Asks for a save while the files are already gone. That must not lead to an alert, which the
    // empty list of messages checks at the end.
    test.database->saveChangedCatalogs();
    const auto areGone = [this] {
        test.sync();
        return test.database->numCatalogs() == 0;
    };
    EXPECT_TRUE(QTest::qWaitFor(areGone, 60'000));
    EXPECT_TRUE(QTest::qWaitFor([&] { return told.size() >= 2; }, 60'000));
    // The order is left open, since either catalog may be dropped first.
    EXPECT_THAT(told, UnorderedElementsAre("one\nreadme.txt: about a file", "two\nabout the disk"));
    EXPECT_THAT(messages, IsEmpty()) << "a promise to save them later";
}

TEST_F(Sync, TwoFilesMaySwapTheirNames)
{
    const CatalogRef three = CatalogList::singleton().find(test.id("Disks/three.tavrolind7"));
    // The swap takes three renames by way of x, and the sync comes after the last. It therefore
    // finds two known files under each other's names, and the IDs must go with the files.
    move("Disks/two.tavrolind7", "Disks/x");
    move("Disks/three.tavrolind7", "Disks/two.tavrolind7");
    move("Disks/x", "Disks/three.tavrolind7");
    test.sync();
    EXPECT_EQ(test.id("Disks/three.tavrolind7"), two->id());
    EXPECT_EQ(test.id("Disks/two.tavrolind7"), three->id());
    EXPECT_EQ(test.database->numCatalogs(), 4);
}

TEST_F(Sync, CopiesAndReusedInodesAreNewCatalogs)
{
    // The copy has the same contents as the original but is a file of its own, so it needs a new
    // ID while the original keeps the old one.
    ASSERT_TRUE(QFile::copy(test.path("one.tavrolind7"), test.path("copy.tavrolind7")));
    test.sync();
    EXPECT_EQ(test.id("one.tavrolind7"), one->id());
    const quint32 copy = test.id("copy.tavrolind7");
    EXPECT_THAT(announcements.taken(), ElementsAre("6 cCAT " + QString::number(copy)));

    // The new file may get the inode of the old one.
    QFile::remove(test.path("Disks/two.tavrolind7"));
    test.make("Disks/new.tavrolind7");
    test.sync();
    EXPECT_FALSE(CatalogList::singleton().find(two->id()));
    EXPECT_NE(test.id("Disks/new.tavrolind7"), 0u);
    // If the inode alone decided, a new file on the old inode would be taken for the deleted
    // catalog and get its ID.
    EXPECT_NE(test.id("Disks/new.tavrolind7"), two->id());
}

TEST_F(Sync, ACatalogWhoseFileWasOverwrittenWithAnotherDoesNotChangeThatFile)
{
    QByteArray restored, after;
    test.make("../backup.tavrolind7");
    ASSERT_EQ(feLoadFile(test.path("../backup.tavrolind7"), &restored), 0);
    // Puts another catalog's bytes into both files without changing their names or inodes, so just
    // the contents tell that these are no longer the catalogs in memory.
    for (const CatalogRef &catalog : {one, two}) {
        QFile file(catalog->path()); // keeps the inode, like cp
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(restored) > 0);
    }
    EXPECT_EQ(lsRenameCatalog(one->id(), "uno"), Result::FileNotFound);
    EXPECT_EQ(lsMoveCatalog(one->id(), two->block().mCatFolderID, NameClash::Refuse), Result::FileNotFound);
    // Putting the catalog in the trash reports success, unlike the rename and the move, but the
    // file under its path belongs to another catalog now and must stay as it is.
    EXPECT_EQ(trashCatalog(one->id()), 0);
    ASSERT_EQ(feLoadFile(test.path("one.tavrolind7"), &after), 0);
    EXPECT_EQ(after, restored);

    // For a while, both are listed, even in the cache.
    FolderSync::followMoves();
    const quint32 ghost = two->id();
    // Starts again from the cache, which may still list the overwritten catalog. The sync has to
    // remove it and end with one catalog for each of the four files.
    test.quit();
    test.open();
    test.sync();
    EXPECT_FALSE(CatalogList::singleton().find(ghost));
    EXPECT_EQ(test.database->numCatalogs(), 4);
}

TEST_F(Sync, ACatalogReplacedByALinkToItIsSavedInItsNewPlace)
{
    ASSERT_EQ(setComment(one, "readme.txt", "unsaved"), 0);
    move("one.tavrolind7", "../outside.tavrolind7");
    // A relative link target is resolved from the folder of the link, so this leads to the file
    // that was just moved out of the database folder.
    ASSERT_TRUE(QFile::link("../outside.tavrolind7", test.path("one.tavrolind7")));
    EXPECT_TRUE(test.database->saveForQuitting());
    // A save that put a new file in place of this path would turn the link into a plain file and
    // leave the real one outdated.
    EXPECT_TRUE(QFileInfo(test.path("one.tavrolind7")).isSymLink());
    EXPECT_EQ(test.database->numCatalogs(), 4);
}

TEST_F(Sync, NamesThatDifferInCaseAreDifferentCatalogs)
{
    // This test needs a disk on which case counts. Elsewhere, this name would lead to the file
    // that is already there.
    test.make("ONE.tavrolind7");
    test.sync();
    EXPECT_EQ(test.id("one.tavrolind7"), one->id());
    EXPECT_NE(test.id("ONE.tavrolind7"), one->id());
    EXPECT_EQ(test.database->numCatalogs(), 5);
}

TEST_F(Sync, ChangingTheCaseOfANameMakesNoSecondCatalogOnACaseInsensitiveShare)
{
    OtherFileSystem share;
    // Set before the renames, so that the sync that notices them already treats "one" and "One" as
    // the same name.
    share.caseCounts = false;
    ASSERT_EQ(setComment(one, "readme.txt", "unsaved"), 0);
    move("one.tavrolind7", "One.tavrolind7");
    move("Disks", "disks");
    test.sync();
    EXPECT_EQ(test.id("One.tavrolind7"), one->id());
    EXPECT_EQ(test.id("disks/two.tavrolind7"), two->id());
    // The number of entries is compared, not their text, because the names have changed their
    // case.
    EXPECT_EQ(test.contents().size(), before.size());
    EXPECT_EQ(CatalogStorage::save(*one), 0);
}

TEST_F(Sync, AVolumeWithNewInodeNumbersIsStillThere)
{
    OtherFileSystem stick;
    // No file has the inode number it had at the first sync. Catalogs that were known by that
    // number alone would all look deleted and new.
    stick.renumbered = 1'000'000;
    NewCatalog catalog;
    catalog.data = sampleItems({{"a", 1}});
    EXPECT_EQ(lsAddNewCatalog(std::move(catalog)), 0);
    test.sync();
    EXPECT_EQ(test.id("Disks/two.tavrolind7"), two->id());
    EXPECT_EQ(test.contents().size(), before.size() + 1);
}

TEST_F(Sync, AnotherComputersWrongClockLosesNoEdits)
{
    // Moves a file in the middle of a pass. When the folder Old is looked at, the file leaves it
    // for the top folder, which may have been read by then, so the pass can miss the file in both
    // places.
    struct : OtherFileSystem {
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            if (path == last) // the last file that is looked at
                QFile::rename(from, to);
            return OtherFileSystem::look(folder, path, flags, wanted, found);
        }
        QByteArray last;
        QString from, to;
    } share;
    // An hour behind: times on the share look older than they are, so they cannot show that a
    // folder has just changed.
    share.secondsAhead = -3600;
    ASSERT_EQ(setComment(two, "readme.txt", "unsaved"), 0);
    move("Disks/two.tavrolind7", "Disks/Old/two.tavrolind7");
    share.from = test.path("Disks/Old/two.tavrolind7");
    share.to = test.path("two.tavrolind7");
    share.last = test.path("Disks/Old").toUtf8();
    test.sync();
    // The first pass may have missed the file while it moved. The second must find it and give it
    // its old ID, not a new one.
    test.sync();
    EXPECT_EQ(test.id("two.tavrolind7"), two->id());
}

TEST_F(Sync, FoldersAreFollowedWithTheirContents)
{
    const quint32 disks = dbFindCatFolderByName("Disks");
    const quint32 old = dbFindCatFolderByName("Old");
    move("Disks", "Media");
    test.sync();
    EXPECT_EQ(dbFindCatFolderByName("Media"), disks);
    EXPECT_EQ(test.id("Media/two.tavrolind7"), two->id());
    // One announcement for the folder is enough. The catalogs inside have new paths but are not
    // announced one by one.
    EXPECT_THAT(announcements.taken(), ElementsAre("3 cCaF " + QString::number(disks)));

    test.makeFolder("New");
    move("Media/Old", "New/Old");
    test.sync();
    EXPECT_EQ(lsGetCatFolderPath(old), test.path("New/Old"));
    EXPECT_NE(test.id("New/Old/four.tavrolind7"), 0u);

    // Drops what the last move announced, so that the count at the end covers the deletion alone.
    announcements.taken();
    QDir(test.path("New")).removeRecursively();
    test.sync();
    EXPECT_EQ(dbFindCatFolderByName("New"), noID);
    EXPECT_EQ(test.database->numCatalogs(), 3);
    // Three things have vanished: the folders New and Old and the catalog in Old.
    EXPECT_EQ(announcements.taken().size(), 3);
}

TEST_F(Sync, FoldersThatChangePlacesNeverHoldEachOther)
{
    const quint32 disks = dbFindCatFolderByName("Disks"), old = dbFindCatFolderByName("Old");
    // Old leaves Disks first and then takes Disks in, so parent and child change places between
    // two syncs.
    move("Disks/Old", "Old");
    move("Disks", "Old/Disks");
    // Whatever is noticed first
    ASSERT_TRUE(
        CatalogFolders::singleton().edit(disks, [&](dbCatFolderRecord &folder) { folder.parent = old; }));
    // Disks has just been put into Old while the record of Old may still name Disks as its parent.
    // Counting must come to an end in spite of such a ring.
    EXPECT_EQ(dbCountFoldersInFolder(old), 1u);
    // The three are the catalog in Old itself and the two in Disks, which now counts as a folder
    // inside Old.
    EXPECT_EQ(dbCountCatsInFolder(old), 3u);
    test.sync();
    EXPECT_EQ(lsGetCatFolderPath(old), test.path("Old"));
    EXPECT_EQ(lsGetCatFolderPath(disks), test.path("Old/Disks"));
    EXPECT_EQ(test.id("Old/Disks/two.tavrolind7"), two->id());
}

TEST_F(Sync, ALinkedFolderIsFollowedWithItsContents)
{
    test.make("../outside/five.tavrolind7");
    ASSERT_TRUE(QFile::link(test.path("../outside"), test.path("Linked")));
    test.sync();
    // A catalog that is reached through a link is listed under its real path, not under Linked.
    const CatalogRef five = CatalogList::singleton().find(test.id("../outside/five.tavrolind7"));
    ASSERT_TRUE(five);
    ASSERT_EQ(setComment(five, "readme.txt", "unsaved"), 0);
    move("../outside", "../elsewhere");
    // The link is replaced as well, since the old one would lead nowhere after the move.
    ASSERT_TRUE(QFile::remove(test.path("Linked")));
    ASSERT_TRUE(QFile::link(test.path("../elsewhere"), test.path("Linked")));
    test.sync();
    EXPECT_EQ(test.id("../elsewhere/five.tavrolind7"), five->id());
    EXPECT_EQ(CatalogStorage::save(*five), 0);
}

TEST_F(Sync, ACatalogDisappearsWithItsLinkButItsLastEditsAreSaved)
{
    test.make("../outside.tavrolind7");
    ASSERT_TRUE(QFile::link(test.path("../outside.tavrolind7"), test.path("linked.tavrolind7")));
    test.sync();
    const CatalogRef linked = CatalogList::singleton().find(test.id("../outside.tavrolind7"));
    ASSERT_TRUE(linked);
    ASSERT_EQ(setComment(linked, "readme.txt", "last words"), 0);
    // Takes away the link but not the file, so the unsaved comment can still be written to where
    // the link led.
    ASSERT_TRUE(QFile::remove(test.path("linked.tavrolind7")));
    test.sync();
    EXPECT_EQ(test.contents(), before);
    CatalogRef found;
    // Opens the file afresh, because the object in memory would show the comment even if it had
    // not been saved.
    ASSERT_EQ(CatalogStorage::open(linked->path(), 0, &found), 0);
    found->setPlace(0, "any", linked->path());
    EXPECT_EQ(comment(found, "readme.txt"), "last words");
}

TEST_F(Sync, PeopleHearThatALinkedCatalogCannotBeSavedWhileItsDiskIsAway)
{
    test.make("../disk/outside.tavrolind7");
    ASSERT_TRUE(QFile::link(test.path("../disk/outside.tavrolind7"), test.path("linked.tavrolind7")));
    test.sync();
    const CatalogRef linked = CatalogList::singleton().find(test.id("../disk/outside.tavrolind7"));
    ASSERT_TRUE(linked);
    ASSERT_EQ(setComment(linked, "readme.txt", "unsaved"), 0);
    // The link stays but leads nowhere now, as if the disk had been taken out.
    move("../disk", "../away");
    QStringList messages;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    });
    test.database->saveChangedCatalogs();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !messages.isEmpty(); }, 10'000));
    // The alert must not cost the edit: the catalog still has to be marked as unsaved.
    EXPECT_TRUE(linked->needsSave());
}

TEST_F(Sync, AnUpdateSurvivesTheDeletionOfItsCatalogsFolder)
{
    // Marks the catalog as being updated until the end of the test. It has to keep its ID even
    // after its folder has been dropped.
    const CatalogInUse update(two, CatalogUse::Update);
    ASSERT_TRUE(QDir(test.path("Disks")).removeRecursively());
    test.make("two.tavrolind7"); // a different catalog
    const auto isGone = [this] {
        test.sync();
        return dbFindCatFolderByName("Disks") == noID;
    };
    ASSERT_TRUE(QTest::qWaitFor(isGone, 60'000));
    // Keeps the block and fields of the old catalog and replaces just its items, as the result of
    // an update.
    NewCatalog fresh = {two->block(), two->fields(), sampleItems({{"new", 1}}), {}};
    ASSERT_EQ(lsDoAnUpdate(std::move(fresh), two->id()), 0);
    // With Disks gone, the update lands in the top folder. The name "two" is taken there by the
    // other catalog, so the file becomes "two 1" and the ID stays the same.
    EXPECT_EQ(test.id("two 1.tavrolind7"), two->id());
}

TEST_F(Sync, NothingIsForgottenWhileTheFolderIsNotMounted)
{
    ASSERT_EQ(setComment(one, "readme.txt", "unsaved"), 0);
    // Two states are tried: first the folder is missing, then there is an empty one in its place.
    // Neither may be read as the deletion of all catalogs.
    ASSERT_TRUE(QFile::rename(test.path(), test.path() + " away"));
    test.sync();
    EXPECT_EQ(test.contents(), before);
    QDir().mkdir(test.path()); // like the mount point of an unmounted share
    test.sync();
    EXPECT_EQ(test.contents(), before);
    // Saving and deleting must fail here and leave the empty folder empty. Files written into a
    // mount point are hidden as soon as the share is mounted over it.
    EXPECT_NE(CatalogStorage::save(*one), 0);
    EXPECT_FALSE(killCatalog(two->id(), true));
    EXPECT_TRUE(QDir(test.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));

    // The empty folder has to go first, so that the real one can get its name back.
    QDir().rmdir(test.path());
    ASSERT_TRUE(QFile::rename(test.path() + " away", test.path()));
    // This is a true deletion, made while the folder is there again, so now exactly this catalog
    // is dropped.
    QFile::remove(test.path("Disks/two.tavrolind7"));
    test.sync();
    EXPECT_EQ(CatalogStorage::save(*one), 0);
    EXPECT_EQ(test.database->numCatalogs(), 3);
    EXPECT_THAT(announcements.taken(), ElementsAre("4" + token(two)));
}

TEST_F(Sync, TheCacheIsIgnoredIfTheFolderWasDeletedAndMadeAgain)
{
    test.quit();
    // The new folder has the same path as the old one, so the path alone cannot tell whether the
    // cache still fits.
    ASSERT_TRUE(QDir(test.path()).removeRecursively() && QDir().mkdir(test.path()));
    test.open();
    EXPECT_THAT(test.contents(), IsEmpty());
    NewCatalog catalog;
    catalog.data = sampleItems({{"a", 1}});
    EXPECT_EQ(lsAddNewCatalog(std::move(catalog)), 0);
}

TEST_F(Sync, StartsFromTheCacheWhileTheFolderIsNotMounted)
{
    test.quit();
    ASSERT_TRUE(QFile::rename(test.path(), test.path() + " away"));
    test.open();
    test.sync();
    // With the folder away, the list can come from nothing but the cache of the last run.
    EXPECT_EQ(test.contents(), before);
    ASSERT_TRUE(QFile::rename(test.path() + " away", test.path()));
    test.make("five.tavrolind7");
    test.sync();
    EXPECT_EQ(test.contents().size(), before.size() + 1);
}

TEST_F(Sync, ACatalogThatWasMovedBeforeTheStartIsFoundWithoutWaitingForItsFolder)
{
    test.quit();
    move("Disks/Old/four.tavrolind7", "Disks/four.tavrolind7");
    test.open();
    // There is no test.sync() here: the program has to find the file by itself within 900 ms of
    // opening the database.
    EXPECT_TRUE(QTest::qWaitFor([&] { return test.id("Disks/four.tavrolind7") != 0; }, 900));
}

TEST_F(Sync, ReadsChangesFromOtherComputers)
{
    // A second object for the same file plays the other computer. Saving it changes the file
    // without telling the catalog in the list.
    const CatalogRef other = [&] {
        CatalogRef catalog;
        CatalogStorage::open(test.path("Disks/two.tavrolind7"), 0, &catalog);
        catalog->setPlace(0, "two.tavrolind7", test.path("Disks/two.tavrolind7"));
        return catalog;
    }();
    ASSERT_EQ(setComment(other, "readme.txt", "theirs"), 0);
    ASSERT_EQ(CatalogStorage::save(*other), 0);
    // Of these values, 7 is read back below as the label of the folder and "note" as its comment.
    ASSERT_EQ(
        feSaveFile(test.path("Disks/Pellimor Folder Info"), FolderInformation{7, 1, "note", 0}.encode()), 0);
    test.sync();
    EXPECT_EQ(comment(two, "readme.txt"), "theirs");
    const quint32 disks = dbFindCatFolderByName("Disks");
    EXPECT_EQ(dbGetCatFolderLabel(disks), 7);
    EXPECT_EQ(dbGetCatalogFolderString(disks, FolderString::Comment), "note");
    EXPECT_THAT(announcements.taken(),
        testing::UnorderedElementsAre("10" + token(two), "9 cCaF " + QString::number(disks)));
}

TEST_F(Sync, NoEditReachesAFileThatGotTheIDOfAnother)
{
    const quint32 chosen = itemAt(one, "readme.txt");
    CatalogRef theirs;
    ASSERT_EQ(CatalogStorage::open(one->path(), 0, &theirs), 0);
    theirs->setPlace(0, "one", one->path());
    // The new contents have another item besides readme.txt, which thereby gets another ID. The ID
    // chosen before the update may now belong to a different file.
    const NewCatalog update = {
        theirs->block(), theirs->fields(), sampleItems({{"a", 1}, {"readme.txt", 1}}), {}};
    ASSERT_EQ(CatalogStorage::replace(theirs, update), 0);
    lsCleanUpMemory(0);
    // Changes nothing itself; its result just tells whether the catalog lets an edit in at the
    // moment.
    const auto label = [&] { return one->edit([&](Catalog::Edit &) { return 0; }); };
    ASSERT_NE(itemAt(one, "readme.txt"), chosen); // reads the file again
    // In the event in which the file was read again, an edit may still rest on item IDs from
    // before, so it is refused.
    EXPECT_EQ(label(), Result::UpdateOvertaken);
    // Ends the current event. Whoever chooses an item from now on sees the new IDs, so edits are
    // let in again.
    RunLoop::runFor(0);
    EXPECT_EQ(label(), 0);
}

namespace {
// While this server hangs, other threads wait for its answers. The main thread gets answers at once, but its
// calls are counted.
class HangingServer {
public:
    explicit HangingServer(const QString &folder)
        : m_layer(newLayer(folder.toUtf8()))
    {
        platform::setFileLayer(&m_layer);
    }
    ~HangingServer()
    {
        // Waking the waiting threads comes first; otherwise they would stay in the old layer after
        // the default is back.
        goOn();
        platform::setFileLayer(nullptr);
    }
    HangingServer(const HangingServer &) = delete;

    void hang() { m_layer.setHanging(true); }
    void goOn() { m_layer.setHanging(false); }
    int caught() const { return m_layer.caught; }

private:
    struct Layer : platform::FileLayer {
        explicit Layer(const QByteArray &folder)
            : folder(folder)
        {
        }
        void setHanging(bool hangs)
        {
            // The flag changes under the same mutex that the waiting threads check it with, so
            // none can miss the change just before it falls asleep.
            const std::lock_guard lock(mutex);
            isHanging = hangs;
            answers.notify_all();
        }
        int look(int parent, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            std::unique_lock lock(mutex);
            const bool isOnServer = QByteArrayView(path).startsWith(folder);
            // The main thread runs the test and is the one that calls goOn(). If it waited here,
            // nobody could wake it.
            if (RunLoop::isMainThread())
                caught += isHanging && isOnServer;
            else if (isOnServer)
                answers.wait(lock, [this] { return !isHanging; });
            // The real call is made without the lock, so that a slow answer does not hold up the
            // other threads.
            lock.unlock();
            return FileLayer::look(parent, path, flags, wanted, found);
        }

        const QByteArray folder;
        std::mutex mutex;
        std::condition_variable answers;
        bool isHanging = false;
        // Counted on the main thread alone, which is also where the tests read it, so caught()
        // takes no lock.
        int caught = 0;
    };

    // Never deleted, because abandoned threads may still be in it.
    static Layer &newLayer(const QByteArray &folder)
    {
        // The list itself is never destroyed either, and a list leaves its elements in place when
        // others are added, so earlier references stay valid.
        static auto *const layers = new std::list<Layer>;
        return layers->emplace_back(folder);
    }

    Layer &m_layer;
};

// Has to be called before the code that waits, since that code keeps the main thread busy. The
// timer then cancels the progress after 0.3 seconds, as a person would with the Cancel button.
void stopWaitingSoon(VXCoreDatabase &database)
{
    RunLoop::after(
        0.3, &database, [] { VXModalProgress::sharedProgress().cancelTheProgress(); },
        RunLoop::During::Always);
}
}

TEST_F(Sync, AHangingServerDoesNotFreezeTheProgram)
{
    ASSERT_EQ(setComment(one, "readme.txt", "unsaved"), 0);
    test.make("five.tavrolind7");
    VXCoreSync *sync = test.database->sync();
    sync->runFolderSync(true);
    HangingServer server(test.path());
    server.hang();
    sync->lookForNews();
    RunLoop::runFor(0.1);
    // The new file is not known yet, because the threads that look for it are waiting for the
    // server.
    EXPECT_EQ(test.id("five.tavrolind7"), 0u);

    QStringList asked;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        asked << alert.information;
        return AlertAnswer::SecondButton; // leave the catalog unsaved
    });
    stopWaitingSoon(*test.database);
    EXPECT_TRUE(test.database->mayQuit());
    // One question is expected, since just one catalog has unsaved edits.
    EXPECT_THAT(asked, ElementsAre("one"));
    EXPECT_TRUE(test.database->saveForQuitting());
    // Zero means that the main thread has not asked the server for anything while it hung. One
    // such call could freeze the program on a real server.
    EXPECT_EQ(server.caught(), 0);

    server.goOn();
    // The waiting threads get their answers now, and the news they were looking for must still
    // arrive.
    EXPECT_TRUE(QTest::qWaitFor([this] { return test.id("five.tavrolind7") != 0; }));
}

TEST_F(Sync, ALinkedServerThatHangsDoesNotDelayQuitting)
{
    const QString outside = test.path("../outside");
    test.make("../outside/five.tavrolind7");
    ASSERT_TRUE(QFile::link(outside, test.path("Linked")));
    test.sync();
    const CatalogRef five = CatalogList::singleton().find(test.id("../outside/five.tavrolind7"));
    ASSERT_TRUE(five);
    ASSERT_EQ(setComment(five, "readme.txt", "kept"), 0);
    const VolumeTable table;
    // Lists the linked folder as a network volume, so that the program can tell it apart from the
    // local database folder.
    ASSERT_TRUE(table.write("[{\"mountPath\": \"" + outside.toUtf8() + "\", \"network\": true}]"));
    HangingServer server(outside);
    server.hang();
    const Installed<AlertAnswers> people([](const Alert &) { return AlertAnswer::SecondButton; });
    platform::neverWait();
    EXPECT_TRUE(test.database->mayQuit());
    RunLoop::runFor(0); // what follows is another event
    EXPECT_TRUE(test.database->saveForQuitting());
    // This setting outlives the test, so it has to be taken back for those that follow.
    platform::neverWait(false);
    EXPECT_EQ(server.caught(), 0);
    // Nothing could be written to the hanging server, so the edit must still count as unsaved.
    EXPECT_TRUE(five->needsSave());
}

TEST_F(Sync, ACatalogIsNotGoneIfItsServerBeginsToHang)
{
    // Answers normally until some path other than the catalog has been looked at. The next time
    // the catalog is opened, the server begins to hang, and from then on open and look both fail
    // with ETIMEDOUT. The failure thus comes in the middle of the check and not at its start.
    struct Server : platform::FileLayer {
        int open(const char *path, int flags, mode_t mode) override
        {
            hangs = hangs || (sawSideFile && isCatalog(path));
            return hangs ? fail() : FileLayer::open(path, flags, mode);
        }
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            // An empty path asks about a file that is already open, so it does not count as
            // another file.
            sawSideFile = sawSideFile || (*path && !isCatalog(path));
            return hangs ? fail() : FileLayer::look(folder, path, flags, wanted, found);
        }
        static bool isCatalog(QByteArrayView path) { return path.endsWith("/one.tavrolind7"); }
        static int fail()
        {
            errno = ETIMEDOUT;
            return -1;
        }
        bool sawSideFile = false, hangs = false;
    } server;
    QFile file(one->path());
    ASSERT_TRUE(file.open(QFile::ReadWrite)); // somebody else has saved it
    // A date one day ahead makes the file differ from what the catalog remembers, so the check
    // cannot settle the matter by the date and has to open the file.
    ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime));
    file.close();
    platform::setFileLayer(&server);
    // A timeout says nothing about whether the file exists, so it must not be taken for a
    // deletion.
    EXPECT_FALSE(isCatalogFileGone(*one));
    // The server is a local object, so the default layer has to be back before the test returns.
    platform::setFileLayer(nullptr);
    // Makes sure that the check got as far as the hanging call; otherwise the answer above would
    // prove nothing.
    EXPECT_TRUE(server.hangs);
}

TEST_F(Sync, EditsMadeWhileTheServerHangsAreSavedAtTheNextStart)
{
    const CatalogRef three = CatalogList::singleton().find(test.id("Disks/three.tavrolind7")),
                     four = CatalogList::singleton().find(test.id("Disks/Old/four.tavrolind7"));
    ASSERT_EQ(setComment(four, "readme.txt", "old"), 0);
    // Puts "old" into the file, so that the end of the test can tell whether the later text has
    // replaced it.
    ASSERT_EQ(CatalogStorage::save(*four), 0);
    for (const CatalogRef &catalog : {one, two, three, four})
        ASSERT_EQ(setComment(catalog, "readme.txt", "typed"), 0);
    const auto keptFiles = [] {
        return QDir(tavLogAppSupportFolderPath() + "/Unsaved Changes").entryList(QDir::Files).size();
    };
    // The folder may hold files from before, so the test compares with this count instead of fixed
    // numbers.
    const qsizetype keptBefore = keptFiles();
    {
        HangingServer server(test.path());
        server.hang();
        const Installed<AlertAnswers> people([](const Alert &) { return AlertAnswer::SecondButton; });
        stopWaitingSoon(*test.database);
        EXPECT_TRUE(test.database->mayQuit());
        // This edit comes after mayQuit() has dealt with the catalogs, so saveForQuitting() has to
        // keep the newer text.
        ASSERT_EQ(setComment(four, "readme.txt", "typed last"), 0);
        EXPECT_TRUE(test.database->saveForQuitting());
        // One file for each of the four edited catalogs.
        EXPECT_EQ(keptFiles(), keptBefore + 4);
    }

    // Meanwhile, others use the database.
    CatalogRef theirs;
    ASSERT_EQ(CatalogStorage::open(test.path("one.tavrolind7"), 0, &theirs), 0);
    theirs->setPlace(0, "one.tavrolind7");
    // The others change a label and add a file but leave the comment alone, so both sides' changes
    // can be merged.
    ASSERT_EQ(setLabel(theirs, "readme.txt", 3), 0);
    ASSERT_EQ(addFile(theirs, "", "theirs.txt", 5), 0);
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    move("Disks/two.tavrolind7", "moved.tavrolind7");
    ASSERT_TRUE(QFile::remove(test.path("Disks/three.tavrolind7")));
    test.make("Disks/three.tavrolind7"); // another disk with the same name

    test.open();
    // What was written about the deleted catalog stays, in case that comes back.
    EXPECT_TRUE(QTest::qWaitFor([&] { return keptFiles() == keptBefore + 1; }, 60'000));
    EXPECT_EQ(savedComment("Disks/Old/four.tavrolind7"), "typed last");
    EXPECT_EQ(savedComment("one.tavrolind7"), "typed");
    EXPECT_EQ(savedComment("moved.tavrolind7"), "typed");
    // The new disk has the name and path of the deleted one, but must not get the comment that was
    // typed for that.
    EXPECT_EQ(savedComment("Disks/three.tavrolind7"), "");
    const CatalogRef merged = CatalogList::singleton().find(test.id("one.tavrolind7"));
    // The file added by the others must still be there after the kept comment has been merged in.
    EXPECT_TRUE(itemAt(merged, "theirs.txt"));
}

TEST_F(Sync, EditsKeptOnThisComputerAreSavedOnceTheServerIsBack)
{
    ASSERT_EQ(setComment(one, "readme.txt", "typed"), 0);
    const QString folder = test.path(), away = folder + " away";
    ASSERT_TRUE(QDir().rename(folder, away));
    {
        const Installed<AlertAnswers> people([](const Alert &) { return AlertAnswer::SecondButton; });
        EXPECT_TRUE(test.database->mayQuit());
        EXPECT_TRUE(test.database->saveForQuitting());
    }
    test.open();
    // Gives the program time to run without the folder, so that a first vain attempt to save the
    // kept edits may pass.
    RunLoop::runFor(1);
    ASSERT_TRUE(QDir().rename(away, folder));
    test.sync();
    // While the file cannot be opened, savedComment() gives an error number, so the wait just goes
    // on.
    EXPECT_TRUE(QTest::qWaitFor([&] { return savedComment("one.tavrolind7") == "typed"; }, 60'000));
}

TEST_F(Sync, ReadsOneFolderPerStepAndDeletesQueuedFiles)
{
    VXCoreSync *sync = test.database->sync();
    const quint32 unsaved = [] {
        NewCatalog catalog;
        catalog.data = sampleItems({{"a", 1}});
        catalog.fields.insert(CatalogField::Name, "new");
        quint32 id;
        // EXPECT and not ASSERT, because ASSERT returns without a value and this lambda has to
        // return the ID.
        EXPECT_EQ(lsAddNewCatalog(std::move(catalog), &id), 0);
        return id;
    }();
    QFile::remove(test.path("new.tavrolind7"));
    {
        // While a search is running, the queued deletion has to wait, since the search may be
        // using the catalog. After this block, the same call carries it out.
        const Installed<RunningSearch> search;
        sync->removeCatalog(unsaved);
        sync->runDeletionTasks();
        EXPECT_TRUE(CatalogList::singleton().find(unsaved));
    }
    sync->runDeletionTasks();
    EXPECT_FALSE(CatalogList::singleton().find(unsaved));

    sync->runFolderSync(true);
    int steps = 0;
    // The limit of 100 makes a pass that does not end fail the count below instead of running
    // forever.
    for (; sync->isRunning() && steps < 100; ++steps)
        sync->runFolderSyncTask();
    EXPECT_EQ(steps, 1 + 4 + 4); // the database folder, Disks and Old, with pauses of 3 between them
}

TEST_F(Sync, FilesWithUnreadableNamesAreLoggedOnce)
{
    // Calls the system directly, because the single byte E9 is not valid UTF-8 and QFile could not
    // pass on such a name.
    ASSERT_EQ(
        ::rename(test.path("one.tavrolind7").toUtf8(), test.path().toUtf8() + "/caf\xE9.tavrolind7"), 0);
    testing::internal::CaptureStderr();
    test.sync();
    // Gives the second sync a change to read in the same folder, so that it comes across the
    // unreadable name once more.
    test.make("five.tavrolind7");
    test.sync();
    const QString log = QString::fromStdString(testing::internal::GetCapturedStderr());
    EXPECT_EQ(log.count(test.path("caf\uFFFD.tavrolind7")), 1) << qPrintable(log);
}

TEST_F(Sync, NoSerialNumberIsUsedTwice)
{
    // Writes a catalog file without adding it to the list, as another computer would, so the
    // program has to find its serial number on the disk.
    const auto makeElsewhere = [&](const QString &name, const QByteArray &uuid, const QByteArray &number) {
        dbmemCatBlock block;
        block.mCatID = CatalogList::singleton().takeNextID();
        const CatalogFields fields{{CatalogField::Name, "Disk"}, {CatalogField::Uuid, uuid},
            {CatalogField::OwnSerialNumber, number}, {CatalogField::FullPath, test.path(name).toUtf8()}};
        const auto catalog = std::make_shared<Catalog>(block, fields);
        ASSERT_EQ(CatalogStorage::saveNew(catalog, sampleItems({{"readme.txt"}}), nullptr), 0);
    };
    const auto number = [&] { return dbGetCatalogString(one->id(), CatalogString::SerialNumber); };
    // Makes 1 the next number to be given out, although the file made next already has it. The
    // catalog must get 2.
    VXPrefsManager::singleton().prefSetNumber(1, "catalogNextSerial");
    makeElsewhere("Disks/first.tavrolind7", "first", "1"); // the program hasn't seen this catalog yet
    ASSERT_EQ(dbSetCatalogString(one->id(), CatalogString::SerialNumber, newSerialNumber()), 0);
    EXPECT_EQ(number(), "2");

    // If another computer uses the same number at the same moment, one of the two catalogs gets a new one.
    makeElsewhere("Disks/second.tavrolind7", "~", "2");
    // The character "~" sorts after letters and digits and "!" before them. The catalog keeps 2
    // against "~" but has to give way to "!", so the one whose UUID sorts first keeps the number.
    keepSerialNumberUnique(one->id());
    EXPECT_EQ(number(), "2");
    makeElsewhere("Disks/third.tavrolind7", "!", "2");
    QString told;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        told = alert.message;
        return AlertAnswer::FirstButton;
    });
    keepSerialNumberUnique(one->id());
    EXPECT_EQ(number(), "3");
    // The new number must be in the file at once, where other computers can see it.
    EXPECT_FALSE(one->needsSave());
    RunLoop::runFor(0.1);
    EXPECT_TRUE(told.contains("serial number 3")) << qPrintable(told);

    // The disks of other people may have the same numbers.
    makeElsewhere("Disks/opened.tavrolind7", "!", "3");
    // Adds this file as a catalog that was made elsewhere. Its UUID would win, but the number 3
    // may stay with both.
    ASSERT_EQ(test.database->addNewCatalogFile(test.path("Disks/opened.tavrolind7")), 0);
    keepSerialNumberUnique(one->id());
    EXPECT_EQ(number(), "3");

    makeElsewhere("Disks/fourth.tavrolind7", "~", "3");
    // Against "~" the catalog would normally keep its number. With true it takes a new one all the
    // same.
    keepSerialNumberUnique(one->id(), true);
    EXPECT_EQ(number(), "4");
}
