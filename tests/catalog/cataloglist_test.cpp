/*
 * Takes catalogs through their life in the database: adding, naming, saving, moving, updating,
 * reconnecting and deleting. The tests call the library by catalog ID and then read the file again
 * as a separate catalog, so that a change held only in memory can't pass for a saved one. Several
 * of them put a simulated file system in between, which fails or lets another computer act at the
 * worst moment. The rule behind most checks is that a failed operation leaves the old file, the
 * name in memory and other people's files as they were.
 */
#include "arrangeddatabase.h"

#include "catalog/database/catalogupdate.h"
#include "catalog/hooks/volumes.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogadding.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/catalognames.h"
#include "catalog/library/folderactions.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "support/faultydisk.h"
#include "support/otherfilesystem.h"
#include "support/volumetable.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
using Catalogs = ArrangedDatabase;

// Fills in just the name and a single item. Tests that need a folder, flags or thumbnails set them
// before handing the catalog over.
NewCatalog fresh(const QString &name)
{
    NewCatalog catalog;
    catalog.fields.insert(CatalogField::Name, name.toUtf8());
    catalog.data = sampleItems({{"new.jpg", 5}});
    return catalog;
}

// Like its counterpart for folders, but with the ID of the catalog, so the object must still exist
// when a deletion is checked.
QString heard(const char *notification, const CatalogRef &catalog)
{
    return QString("%1 cCAT %2").arg(notification).arg(catalog->id());
}
}

TEST_F(Catalogs, GetFileNamesThatAreSafeAndFree)
{
    // Each of these characters takes three bytes in UTF-8. Cut to 80 of them, with " 1" and the
    // eleven bytes of ".tavrolind7", the name has 240 + 2 + 11 = 253 bytes, just below the 255
    // that Linux file systems commonly allow.
    const QString longName(200, u'語');
    const std::pair<QString, QString> cases[] = {
        {"one", "one 1"},
        {"../up: there", "-.-up; there"},
        {"", "untitled"},
        {longName, longName.first(80)},
        {longName, longName.first(80) + " 1"},
    };
    // The catalogs stay in the database from one case to the next. That is why the long name gets
    // a number the second time.
    for (const auto &[name, fileName] : cases) {
        quint32 id = 0;
        ASSERT_EQ(lsAddNewCatalog(fresh(name), &id), 0);
        EXPECT_EQ(lsGetCatalogPath(id), test.path(fileName + ".tavrolind7"));
        EXPECT_TRUE(lsIsValidCatalogFile(lsGetCatalogPath(id)));
    }
}

TEST_F(Catalogs, AreSavedEvenIfTheFileSystemRefusesTheirName)
{
    // Both ways to give a file its final name are covered, since a save could use either of them.
    struct : OtherFileSystem {
        int rename(const char *from, const char *to, unsigned flags) override
        {
            errno = EINVAL;
            // Only a target with a line break is refused, with EINVAL set beforehand. Other names
            // go through to the simulated file system.
            return strchr(to, '\n') ? -1 : OtherFileSystem::rename(from, to, flags);
        }
        int link(const char *from, const char *to) override
        {
            errno = EINVAL;
            return strchr(to, '\n') ? -1 : OtherFileSystem::link(from, to);
        }
    } stick;
    quint32 id = 0;
    ASSERT_EQ(lsAddNewCatalog(fresh("two\nlines"), &id), 0);
    EXPECT_EQ(lsGetCatalogPath(id), test.path("untitled.tavrolind7"));
    // The fallback affects the file name alone. The catalog keeps the name with its line break.
    EXPECT_EQ(fromFile(lsGetCatalogPath(id))->name(), "two\nlines");
}

TEST_F(Catalogs, AreKeptWithTheirThumbnailsUntilAFirstSaveSucceeds)
{
    NewCatalog made = fresh("new");
    made.block.mCatFolderID = old;
    made.blocks = BLOBWriterRef::dbBlockStoreOpen(test.path(), true);
    made.blocks->dbBlockStoreAddBlock(1, BlockType::Thumbnail, "picture");
    quint32 id = 0;
    {
        FaultyDisk disk;
        disk.room = 100;
        // The ID is handed out despite the error: the catalog lives on in memory and can be saved
        // later.
        EXPECT_EQ(lsAddNewCatalog(std::move(made), &id), Result::DiskFull);
    }
    // The failed attempt must not leave a partial file behind.
    EXPECT_THAT(filesIn("Disks/Old"), ElementsAre("two.tavrolind7"));
    test.sync();
    // Now the folder meant for the catalog disappears too. The sync must not drop a catalog that
    // has no file yet, and the later save goes to the top level instead.
    QDir(test.path("Disks")).removeRecursively();
    test.sync();
    ASSERT_EQ(lsSaveOneCatalog(id), 0);
    // The thumbnail was in the temporary block store and has to outlive both the failed save and
    // the two syncs.
    EXPECT_TRUE(description(fromFile(test.path("new.tavrolind7"))).contains("thumbnail picture"));
}

TEST_F(Catalogs, IgnoreAPathStoredInTheirFile)
{
    QByteArray bytes;
    ASSERT_EQ(feLoadFile(one->path(), &bytes), 0);
    CatalogHeader header = *CatalogHeader::decode(bytes);
    const QByteArray victim = two->path().toUtf8();
    // Adds one record per field: three numbers of four bytes and the path, which makes 12 bytes
    // plus its length. The size in the header grows by the same amount, so that the records count
    // as part of the catalog.
    for (quint32 field : {CatalogField::FileName, CatalogField::FullPath}) {
        bytes += ByteWriter().u32(1).u32(quint32(victim.size())).u32(field).bytes(victim).result();
        header.mSizeOfCatExtras += 12 + quint32(victim.size());
    }
    ASSERT_EQ(feSaveFile(one->path(), bytes.replace(0, 200, header.encode())), 0);
    // Believing the stored path would make this catalog write over the file of two. Neither a
    // reload nor a fresh start may do so.
    ASSERT_EQ(lsRealodCatalogIfNeeded(one->id()), 0);
    EXPECT_EQ(one->path(), test.path("one.tavrolind7"));
    test.open();
    EXPECT_TRUE(catalog("one.tavrolind7"));
}

TEST_F(Catalogs, AreRenamedWithoutReplacingAnything)
{
    // The name is taken on disk, so the file gets a number while the catalog itself is called
    // "taken" without one.
    test.make("taken.tavrolind7");
    ASSERT_EQ(dbSetCatalogName(one->id(), "taken"), 0);
    EXPECT_THAT(filesIn(""), ElementsAre("taken 1.tavrolind7", "taken.tavrolind7"));
    EXPECT_EQ(catalog("taken 1.tavrolind7"), one);
    EXPECT_EQ(fromFile(one->path())->name(), "taken");

    // With the file gone the rename can't succeed, and the name in memory must not run ahead of
    // the disk.
    QFile::remove(one->path());
    EXPECT_NE(dbSetCatalogName(one->id(), "lost"), 0);
    EXPECT_EQ(one->name(), "taken");
    EXPECT_EQ(lsRenameCatalog(9999999, "unknown"), Result::NotFound);
}

TEST_F(Catalogs, FollowTheNameClashModeWhenMoved)
{
    const CatalogRef other = catalog("Disks/one.tavrolind7");
    ASSERT_EQ(setComment(one, "readme.txt", "the moved one"), 0);
    // The catalog is already at the top level. Such a move succeeds without a clash with itself
    // and without a notification.
    EXPECT_EQ(lsMoveCatalog(one->id(), 0, NameClash::Refuse), 0);
    EXPECT_EQ(lsMoveCatalog(one->id(), disks, NameClash::Refuse), Result::FileExists);
    EXPECT_THAT(announcements.taken(), IsEmpty());

    ASSERT_EQ(lsMoveCatalog(one->id(), disks, NameClash::NewName), 0);
    EXPECT_EQ(catalog("Disks/one 1.tavrolind7"), one);
    EXPECT_THAT(filesIn(""), IsEmpty());
    EXPECT_THAT(announcements.taken(), ElementsAre(heard("5", one)));

    // The file is still called "one 1" after the move with NewName. It goes back and gets its old
    // name again, so that the next move meets a real clash.
    ASSERT_EQ(lsMoveCatalog(one->id(), 0, NameClash::Refuse), 0);
    ASSERT_EQ(lsRenameCatalog(one->id(), "one"), 0);
    // Taking the notifications empties the list, which leaves just those of the next move to
    // compare.
    announcements.taken();
    ASSERT_EQ(lsMoveCatalog(one->id(), disks, NameClash::Replace), 0);
    // The replaced catalog is announced as gone before the moved one is announced at its place.
    EXPECT_THAT(announcements.taken(), ElementsAre(heard("4", other), heard("5", one)));
    ASSERT_EQ(lsSaveOneCatalog(one->id()), 0);
    EXPECT_THAT(filesIn("Disks"), ElementsAre("one.tavrolind7"));
    EXPECT_EQ(comment(fromFile(test.path("Disks/one.tavrolind7")), "readme.txt"), "the moved one");
}

TEST_F(Catalogs, NeverReplaceAFileThatAnotherComputerHasJustPutThere)
{
    struct : OtherFileSystem {
        int rename(const char *from, const char *to, unsigned flags) override
        {
            // A rename without flags replaces whatever is at the target. The file of the other
            // computer is put there first, so a move that relied on such a rename would destroy it
            // and fail the test.
            if (!flags)
                QFile::copy(theirs, to);
            return OtherFileSystem::rename(from, to, flags);
        }
        int link(const char *from, const char *to) override
        {
            // A hard link fails if its target exists, so here the newcomer is noticed and
            // survives.
            QFile::copy(theirs, to);
            return OtherFileSystem::link(from, to);
        }
        QString theirs;
    } share;
    share.canRefuseToReplace = false;
    share.theirs = one->path();
    EXPECT_EQ(lsMoveCatalog(two->id(), 0, NameClash::Refuse), Result::FileExistsAlready);
    // The target holds the other computer's file, and two is still intact at its old path.
    EXPECT_EQ(fromFile(test.path("two.tavrolind7"))->name(), "one");
    EXPECT_EQ(fromFile(two->path())->name(), "two");
}

TEST_F(Catalogs, AreCopiedOntoAnotherVolumeBeforeTheOldFileGoes)
{
    struct TwoVolumes : FaultyDisk {
        int rename(const char *from, const char *to, unsigned flags) override
        {
            // Two folders count as two volumes: a rename from one to the other fails with EXDEV,
            // as the kernel reports it, and forces a copy. Renames within a folder still work, so
            // a finished copy can get its final name.
            errno = EXDEV;
            return platform::folderOf(from) == platform::folderOf(to) ? FaultyDisk::rename(from, to, flags)
                                                                      : -1;
        }
        ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override
        {
            // The file appears while the copy is being written, after any check made at the start.
            // QFile::copy doesn't overwrite, so repeated calls change nothing.
            if (!theirs.isEmpty()) // another computer was faster
                QFile::copy(theirs, target);
            return FaultyDisk::pwrite(file, data, length, offset);
        }
        QString theirs, target;
    } disk;
    const QByteArray before = description(two);
    // The space runs out in the middle of the copy. No remains may stay at the target, and the
    // catalog must still be found at the source.
    disk.room = 100;
    EXPECT_NE(lsMoveCatalog(two->id(), 0, NameClash::Refuse), 0);
    EXPECT_THAT(filesIn(""), ElementsAre("one.tavrolind7"));
    EXPECT_EQ(catalog("Disks/Old/two.tavrolind7"), two);

    disk.room = 1 << 20;
    disk.theirs = one->path();
    disk.target = test.path("two.tavrolind7");
    EXPECT_EQ(lsMoveCatalog(two->id(), 0, NameClash::Refuse), Result::FileExistsAlready);
    EXPECT_EQ(fromFile(disk.target)->name(), "one");
    EXPECT_THAT(filesIn(""), ElementsAre("one.tavrolind7", "two.tavrolind7"));
    // Clears the way for the third attempt, which has enough room and no competitor.
    ASSERT_TRUE(QFile::remove(disk.target));
    disk.theirs.clear();

    ASSERT_EQ(lsMoveCatalog(two->id(), 0, NameClash::Refuse), 0);
    EXPECT_THAT(filesIn("Disks/Old"), IsEmpty());
    // Opening the database anew proves that the copy on disk is complete, not just the catalog in
    // memory.
    test.open();
    EXPECT_EQ(description(catalog("two.tavrolind7")), before);
}

TEST_F(Catalogs, GoToTheTrashWithTheirLastEdits)
{
    ASSERT_EQ(setComment(one, "readme.txt", "last words"), 0);
    {
        // A running update holds the catalog, and the deletion is refused until the end of this
        // block.
        const CatalogInUse update(one, CatalogUse::Update);
        EXPECT_FALSE(killCatalog(one->id(), true));
    }
    ASSERT_TRUE(killCatalog(one->id(), true));
    // Exactly one notification: the refused attempt before must not have announced anything.
    EXPECT_THAT(announcements.taken(), ElementsAre(heard("4", one)));
    EXPECT_THAT(filesIn(""), IsEmpty());
    EXPECT_EQ(comment(fromFile(trash() + "/files/one.tavrolind7"), "readme.txt"), "last words");
    EXPECT_FALSE(killCatalog(one->id(), true));

    EXPECT_EQ(two->editFields([](dbmemCatBlock &block, CatalogFields &) {
        // Assigns the status and then returns 0, which reports the edit as successful.
        return block.mCatalogStatus = CatalogStatus::Locked, 0;
    }),
        0);
    EXPECT_FALSE(killCatalog(two->id(), true));
    // With false the call accepts even a locked catalog, but the file stays where it is.
    EXPECT_TRUE(killCatalog(two->id(), false));
    EXPECT_THAT(filesIn("Disks/Old"), ElementsAre("two.tavrolind7"));
}

TEST_F(Catalogs, BehindALinkAreRenamedThereButMovingAndDeletingAffectOnlyTheLink)
{
    test.make("../outside/far.tavrolind7");
    ASSERT_TRUE(QFile::link("../outside/far.tavrolind7", test.path("link")));
    test.sync();
    // The catalog is known by the path of the real file, not by that of the link.
    const CatalogRef far = catalog("../outside/far.tavrolind7");
    ASSERT_TRUE(far);
    // The real file gets the new name, so the link has to be pointed at it.
    ASSERT_EQ(dbSetCatalogName(far->id(), "near"), 0);
    ASSERT_EQ(lsMoveCatalog(far->id(), old, NameClash::Refuse), 0);
    // The link now lies two folders deeper and must still lead to the same file outside.
    EXPECT_EQ(QFile::symLinkTarget(test.path("Disks/Old/link")), test.path("../outside/near.tavrolind7"));
    ASSERT_TRUE(killCatalog(far->id(), true));
    EXPECT_THAT(filesIn("Disks/Old"), ElementsAre("two.tavrolind7"));
    EXPECT_THAT(filesIn("../outside"), ElementsAre("near.tavrolind7"));
}

TEST_F(Catalogs, WaitForARunningSaveBeforeTheirPathChanges)
{
    // Each entry changes the path of two in another way, through the catalog itself or a folder
    // above it. They build on each other: the file goes from Disks/Old to Media/Old, then to Old
    // and finally to Media.
    const std::function<int()> changes[] = {
        [&] { return lsRenameCatalog(two->id(), "due"); },
        [&] { return lsRenameCatFolder(disks, "Media"); },
        [&] { return lsMoveCatFolder(old, 0, NameClash::Refuse); },
        [&] { return lsMoveCatalog(two->id(), disks, NameClash::Refuse); },
    };
    QByteArray text;
    for (const auto &change : changes) {
        // One more letter per round makes an unsaved change each time, and the length, 1 to 4,
        // tells in a failure message which entry was at work.
        ASSERT_EQ(setComment(two, "readme.txt", text += 'x'), 0);
        SlowWrite save([&] { return CatalogStorage::save(*two); });
        EXPECT_EQ(change(), 0);
        // The change has returned, so the save must be complete by now. Otherwise it could still
        // write to the old path.
        EXPECT_FALSE(two->needsSave()) << text.size();
        EXPECT_EQ(save.result(), 0);
        EXPECT_EQ(comment(fromFile(two->path()), "readme.txt"), text);
    }
}

TEST_F(Catalogs, KeepWhatPeopleWroteThroughAnUpdate)
{
    NewCatalog older = fresh({});
    older.fields[CatalogField::Name] = "K\x9Aln"; // MacRoman
    // Makes a catalog in the older format, whose file ends in ".tavrolind" without the 7.
    older.block.mCatalogIs64 = false;
    older.block.mMoreFlags = 0;
    older.block.mTheLabel = 3;
    older.block.mCatFolderID = disks;
    quint32 id = 0;
    ASSERT_EQ(lsAddNewCatalog(std::move(older), &id), 0);
    const QByteArray uuid = dbCopyCatExtras(id, CatalogField::Uuid);

    // The update is still writing while the comment is set below. It must take over the new
    // contents without losing that comment.
    SlowWrite update([&] {
        NewCatalog again = fresh("the volume's name");
        again.fields.insert(CatalogField::ContentSize, ByteWriter().u64(55).zeros(8).result());
        return lsDoAnUpdate(std::move(again), id);
    });
    ASSERT_EQ(dbSetCatalogComment(id, "meanwhile"), 0);
    ASSERT_EQ(update.result(), 0);
    ASSERT_EQ(lsSaveOneCatalog(id), 0);
    const CatalogRef saved = fromFile(test.path("Disks/Köln.tavrolind"));
    ASSERT_TRUE(saved);
    // The name given by people stays, converted from MacRoman, where 0x9A is "ö". The name that
    // the update brought is ignored.
    EXPECT_EQ(saved->name(), "Köln");
    EXPECT_EQ(saved->field(CatalogField::Comment), "meanwhile");
    EXPECT_EQ(saved->field(CatalogField::Uuid), uuid);
    EXPECT_EQ(saved->block().mTheLabel, 3);
    EXPECT_EQ(saved->block().mRealContentSize, 55u);
    EXPECT_EQ(lsDoAnUpdate(fresh("unknown"), 9999999), Result::FileNotFound);

    // A comment or UUID missing from the new catalog is kept, but a missing content size removes
    // the stored one, as it belongs to the old contents.
    NewCatalog wholeDisk = fresh("the disk of a list");
    wholeDisk.fields.remove(CatalogField::ContentSize);
    ASSERT_EQ(lsDoAnUpdate(std::move(wholeDisk), id), 0);
    EXPECT_EQ(dbCopyCatExtras(id, CatalogField::ContentSize), QByteArray()); // not the list's old size
}

TEST_F(Catalogs, FromANewerVersionAreNeverWritten)
{
    QByteArray bytes, after;
    ASSERT_EQ(feLoadFile(one->path(), &bytes), 0);
    bytes[8] = 3; // the version of the file format
    ASSERT_EQ(feSaveFile(one->path(), bytes), 0);
    // The edit is accepted because the catalog in memory was read before the file changed. The
    // save looks at the file and refuses.
    ASSERT_EQ(dbSetCatalogComment(one->id(), "too late"), 0);
    EXPECT_EQ(lsSaveOneCatalog(one->id()), Result::NewerVersion);
    // After the reload the newer version is known in memory too, and an update must refuse as
    // well.
    ASSERT_EQ(lsRealodCatalogIfNeeded(one->id()), 0);
    EXPECT_EQ(lsDoAnUpdate(fresh("one"), one->id()), Result::NewerVersion);
    ASSERT_EQ(feLoadFile(one->path(), &after), 0);
    EXPECT_EQ(after, bytes);
}

TEST_F(Catalogs, AreReconnectedToAFolderOrAVolume)
{
    VolumeTable volumes;
    volumes.makeFolder("disk/Work/Projects");
    ASSERT_TRUE(volumes.write(R"([{"mountPath": "DIR/disk", "name": "Backup", "totalBytes": 5000000}])"));
    // Both fields describe the former volume and have to go, or the catalog would still lead
    // there.
    ASSERT_EQ(dbStoreCatExtras(one->id(), CatalogField::VolumeAlias, "of the old volume"), 0);
    ASSERT_EQ(dbStoreCatExtras(one->id(), CatalogField::MountInformation, "smb://old/share"), 0);
    struct DiskSeven : Volumes {
        void forgetMount(quint32 catalog) override { forgotten = catalog; }
        QString volumeDiskID(const QString &) override { return "DISK-7"; }
        quint32 forgotten = 0;
    };
    // The replacement hooks give a fixed disk ID and record for which catalog a mount was
    // forgotten.
    const Installed<DiskSeven> disk;

    ASSERT_EQ(lsReconnectCatalog(one->id(), volumes.path("disk/Work/Projects")), 0);
    EXPECT_EQ(disk->forgotten, one->id());
    ASSERT_EQ(lsSaveOneCatalog(one->id()), 0);
    const CatalogRef saved = fromFile(one->path());
    EXPECT_EQ(saved->field(CatalogField::VolumeName), "Backup");
    // The path is relative to the mount point and has colons between its folders, so Work/Projects
    // below the volume becomes "Work:Projects".
    EXPECT_EQ(saved->field(CatalogField::FolderPath), "Work:Projects");
    EXPECT_EQ(saved->field(CatalogField::DiskId), "DISK-7");
    // Null means that the field is gone, not just empty.
    EXPECT_TRUE(saved->field(CatalogField::VolumeAlias).isNull());
    EXPECT_TRUE(saved->field(CatalogField::MountInformation).isNull());
    EXPECT_EQ(saved->block().mSizeOfVolume, 5000000u);
    EXPECT_TRUE(saved->block().mMoreFlags & CatalogFlag::FolderCatalog);

    // The mount point itself stands for the whole volume: the folder path becomes empty and the
    // folder flag is cleared again.
    ASSERT_EQ(lsReconnectCatalog(one->id(), volumes.path("disk")), 0);
    EXPECT_EQ(one->field(CatalogField::FolderPath), "");
    EXPECT_FALSE(one->block().mMoreFlags & CatalogFlag::FolderCatalog);
    EXPECT_EQ(lsReconnectCatalog(one->id(), "/nowhere/at/all"), -13);
}
