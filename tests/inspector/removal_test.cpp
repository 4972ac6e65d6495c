// Undo restores removed, moved and renamed items completely, even after an update.
#include "cataloging/workbench/workbench.h"

#include "catalog/changes/itemchange.h"
#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itemreads.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/hooks/volumes.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/folderactions.h"
#include "cataloging/modelservices.h"
#include "cataloging/volumes/mountcache.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/itemdeleting.h"
#include "inspector/commands/itemmoves.h"
#include "organize/albums/albumsmanager.h"
#include "support/filecontent.h"

#include <QDir>
#include <QDirIterator>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <ranges>

using testing::ElementsAre;

namespace {
// Fixture for tests that edit a catalog and then walk the undo history. The tests take
// everything() and onDisk() as snapshots around an edit and compare them after undo() and redo(),
// so a difference in either the catalog or the folder shows up as a plain list difference.
class Steps : public testing::Test {
protected:
    Steps()
    {
        for (const char *photo : {"Rome/a.jpg", "Rome/Forum/b.jpg", "c.jpg", "d.jpg"})
            bench.writePhoto(photo);
        // A companion file with the same base name as c.jpg, so steps that touch c.jpg on disk
        // also have to keep c.xmp with it. The onDisk() lists show if it is left behind.
        bench.write("c.xmp", "belongs to c.jpg");
        bench.prefer("RenameRealFile", true);
        stored = bench.catalog();
        catalog = VextalItem::itemWithCatalog(stored->id());
        annotate(stored, "Rome/a.jpg", 3);
        annotate(stored, "c.jpg", 5);
        albums->load();
        // The order d, c, a differs from the alphabetical one on purpose: an undo that puts the
        // items back into the album but in another order is noticed.
        EXPECT_EQ(albums->newAlbum("Best", 0, {at("d.jpg"), at("c.jpg"), at("Rome/a.jpg")}, &album), 0);
    }

    // Looks the path up anew for each call, so after a move or rename the new path has to be
    // passed. The result is tested like a pointer where a test wants to know whether the item
    // exists.
    ItemRef at(const QString &path) const { return itemAt(catalog, path); }

    // Everything that people see of the catalog and its albums.
    QStringList everything()
    {
        // Gives the run loop a moment to handle what is still pending before the state is read.
        // Without it, two snapshots could differ just because of timing.
        RunLoop::runFor(0.01);
        QStringList lines;
        for (const QString &path : pathsOf(stored)) {
            const ItemRecord record = recordAt(stored, path);
            // One line holds path, size, type (0 for files), annotation and the size of the
            // thumbnail. The thumbnail's size stands in for its data: a lost thumbnail changes the
            // number, a different one with the same size would not.
            lines << QString("%1 %2 %3 %4 %5")
                         .arg(path)
                         .arg(record.size())
                         .arg(record.isFolder() ? record.type : 0)
                         .arg(annotation(stored, path))
                         .arg(thumbnailAt(stored, path).size());
        }
        // Sort before the album is added: the order of the catalog's paths doesn't matter here,
        // but that of the items in the album does, so those lines stay as they come.
        lines.sort();
        for (const ItemRef &item : albums->itemsIn(VextalItem::itemWithPMRToken(album)))
            lines << "in album: " + item->name();
        return lines;
    }

    // Compares names, not contents; tests that care about contents read the file themselves.
    // QDir::Files without QDir::Hidden leaves out hidden entries, so the Trash that some tests put
    // into ".own" doesn't appear in the list.
    QStringList onDisk() const
    {
        QStringList files;
        for (QDirIterator file(bench.path(), QDir::Files, QDirIterator::Subdirectories); file.hasNext();)
            files << QDir(bench.path()).relativeFilePath(file.next());
        files.sort();
        return files;
    }

    // A failed ASSERT_EQ leaves just this function. The test that called it is marked as failed
    // but goes on with its next line.
    void update() { ASSERT_EQ(bench.update(stored).result, 0); }

    // Members are constructed in this order and destroyed in reverse, so the workbench exists
    // before the services and the albums manager and outlives both.
    Workbench bench;
    const ModelServices services;
    const Installed<VXAlbumsManager> albums;
    // The history is a singleton, the same object that the code under test adds its steps to.
    // Tests therefore count their undo() calls exactly: one too few leaves a step on top for the
    // next comparison.
    UndoManager &history = UndoManager::singleton();
    CatalogRef stored;
    ItemRef catalog;
    // Filled in by newAlbum() in the constructor. The tests use the whole token to get the album
    // as an item, and its catID for calls to the albums manager.
    pmrToken album;
};

// Counts the writes to catalogs by the thread with the windows and by all others.
struct CountedWrites : platform::FileLayer {
    // Replaces the layer for file access as long as the object lives. The destructor sets nullptr
    // instead of the layer that was there before, so two such objects must not be nested.
    CountedWrites() { platform::setFileLayer(this); }
    ~CountedWrites() override { platform::setFileLayer(nullptr); }
    ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override
    {
        // pwrite() gets just a descriptor. On Linux, the link /proc/self/fd/N leads to the path of
        // the open file, which tells writes to catalogs from those to other files.
        if (QFile::symLinkTarget("/proc/self/fd/" + QString::number(file)).contains(".tavrolind7"))
            ++(RunLoop::isMainThread() ? byWindows : byOthers);
        return FileLayer::pwrite(file, data, length, offset);
    }

    // Atomic because pwrite() can be called by several threads at once while the test reads and
    // resets the counters.
    std::atomic<int> byWindows = 0, byOthers = 0;
};

// No file in this folder can get a new name.
struct ProtectedDisk : platform::FileLayer {
    // The slash at the end keeps the comparison to whole folder names: with "/tmp/x/" a target
    // "/tmp/x/a.jpg" matches, but "/tmp/xy/a.jpg" does not.
    explicit ProtectedDisk(const QString &path)
        : m_path(path.toUtf8() + '/')
    {
        platform::setFileLayer(this);
    }
    ~ProtectedDisk() override { platform::setFileLayer(nullptr); }
    // The target alone decides. A rename into the folder fails, and so does one within it, while a
    // file can still be moved from there to a place outside.
    int rename(const char *from, const char *to, unsigned flags) override
    {
        // The error that a read-only file system reports. Setting it before a call that is passed
        // on does no harm, as errno counts only after a failure.
        errno = EROFS;
        return QByteArrayView(to).startsWith(m_path) ? -1 : FileLayer::rename(from, to, flags);
    }

private:
    const QByteArray m_path;
};

// People are asked about the volume at this path, and say that it isn't the right one.
struct WrongMediumAt : MediumAt {
    using MediumAt::MediumAt;
    // The count lets a test check that one press of undo or redo asks once, not again for further
    // files of the same step.
    bool volumeIsCertain(quint32, bool) override
    {
        ++timesAskedFor;
        return false;
    }
};
}

TEST_F(Steps, RemovedItemsAreRestoredCompletely)
{
    const QStringList before = everything(), files = onDisk();
    // The last three lines are those of the album, which everything() adds after sorting. This
    // makes sure that the snapshot really contains the album's order before it is used for
    // comparisons.
    EXPECT_THAT(before.last(3), ElementsAre("in album: d.jpg", "in album: c.jpg", "in album: a.jpg"));
    // Without a thumbnail at the start, the later comparisons would find 0 equal to 0 and prove
    // nothing about thumbnails.
    EXPECT_GT(thumbnailAt(stored, "c.jpg").size(), 0);
    // Four combinations: with or without moving the originals to the Trash, and with or without
    // updates between the steps. An update rereads the disk, so a step must not depend on the
    // catalog being just as it left it.
    for (const bool withOriginals : {false, true}) {
        for (const bool isUpdated : {false, true}) {
            SCOPED_TRACE(testing::Message() << withOriginals << isUpdated);
            ASSERT_TRUE(askAndDeleteItems({at("Rome"), at("c.jpg")}, withOriginals));
            const QStringList after = everything(), filesAfter = onDisk();
            // The name counts what was selected, not what it contains: Rome brings along a.jpg and
            // Forum/b.jpg but is one item.
            EXPECT_EQ(history.undoName(), "Removal of 2 Items");
            // The second round undoes a removal that was itself made by redo(), so redo() has to
            // record as much as the first removal did.
            for (int round = 0; round < 2; ++round) {
                if (isUpdated)
                    update();
                history.undo();
                EXPECT_EQ(everything(), before);
                EXPECT_EQ(onDisk(), files);
                if (isUpdated)
                    update();
                history.redo();
                EXPECT_EQ(everything(), after);
                EXPECT_EQ(onDisk(), filesAfter);
            }
            // Each round ends with a redo, so one more undo is needed to give the next combination
            // the full catalog.
            history.undo();
            EXPECT_FALSE(lsCatalogNeedsSave(stored->id()));
        }
    }
    // 2 x 2 combinations with one question each make 4. Any alert from an undo, a redo or an
    // update would raise the number.
    EXPECT_EQ(bench.alerts.size(), 4) << "only the questions";
}

TEST_F(Steps, ItemsOfSeveralCatalogsReturnToTheirPlacesInAlbums)
{
    // A second catalog for the subfolder Rome. Its photo joins the same album, so one removal
    // affects two catalogs and the album has to get back items from both.
    const CatalogRef other = bench.catalog(bench.request("Rome"));
    const ItemRef last = itemAt(VextalItem::itemWithCatalog(other->id()), "Forum/b.jpg");
    ASSERT_EQ(albums->addItems({last}, album.catID), 0);
    const QStringList before = everything();
    ASSERT_TRUE(askAndDeleteItems({at("Rome/a.jpg"), last}, false));
    history.undo();
    EXPECT_EQ(everything(), before);
}

TEST_F(Steps, WindowsDoNotFreezeWhileARemovalIsSaved)
{
    CountedWrites writes;
    for (const auto &step :
        std::initializer_list<std::function<void()>>{[&] {
                                                         askAndDeleteItems({at("Rome"), at("c.jpg")}, false);
                                                     },
            [&] { history.undo(); }}) {
        // Just this counter is reset, since it must grow again in the second step. The one for the
        // thread with the windows has to stay at 0 throughout.
        writes.byOthers = 0;
        step();
        // The step returns with the catalog already saved, although other threads did the writing.
        // So the counters below are read after the writes, not during them.
        EXPECT_FALSE(lsCatalogNeedsSave(stored->id()));
        EXPECT_EQ(writes.byWindows, 0);
        EXPECT_GT(writes.byOthers, 0);
    }
}

TEST_F(Steps, ARemovalCanBeRepeatedAfterTheShareWithTheCatalogsWasAway)
{
    const QStringList before = everything();
    bench.isFull = true; // the removal can't be saved
    ASSERT_TRUE(askAndDeleteItems({at("Rome/a.jpg")}, false));
    bench.isFull = false;
    const QStringList after = everything();
    const QString file = stored->path(), copy = file + ".copy"; // a share that is back may look different
    // Copying, removing and renaming leaves the same path and contents but another file
    // underneath. Whatever still relies on the old file, such as an open descriptor, would no
    // longer reach the catalog.
    ASSERT_TRUE(QFile::copy(file, copy) && QFile::remove(file) && QFile::rename(copy, file));
    bench.alerts.clear();
    history.undo();
    EXPECT_EQ(everything(), before);
    history.redo();
    EXPECT_EQ(everything(), after);
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST_F(Steps, ARemovalCanBeTakenBackAfterAnUpdate)
{
    const QStringList before = everything();
    ASSERT_TRUE(askAndDeleteItems({at("Rome"), at("c.jpg")}, false));
    bench.alerts.clear();
    {
        // Marks the catalog as being updated until the end of this block. The undo inside is
        // refused with one message and must leave its step in the history, since the undo after
        // the block is expected to succeed.
        const CatalogInUse updating(stored, CatalogUse::Update);
        history.undo();
        ASSERT_EQ(bench.alerts.size(), 1);
        EXPECT_TRUE(bench.alerts[0].message.contains("is being updated"));
    }
    history.undo();
    EXPECT_EQ(everything(), before);
}

TEST_F(Steps, AnItemThatReplacedARemovedOneStays)
{
    const QStringList before = everything();
    ASSERT_TRUE(askAndDeleteItems({at("c.jpg"), at("d.jpg")}, true));
    // A new file takes the name while the original c.jpg is in the Trash, and the update brings it
    // into the catalog as an item of its own.
    bench.write("c.jpg", "another file");
    update();
    bench.alerts.clear();
    history.undo();
    RunLoop::runFor(0.01);
    QFile file(bench.path("c.jpg"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "another file");
    // The removed c.jpg was annotated with 5. The newcomer must not inherit that by having the
    // same path.
    EXPECT_EQ(annotation(stored, "c.jpg"), 0);
    EXPECT_TRUE(at("d.jpg"));
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_EQ(bench.alerts[0].message, "One file could not be restored from the Trash.");

    // Now the same problem for redo: the restored d.jpg goes by another name, and a different file
    // has its old one. Redo must not move that file to the Trash.
    QFile::rename(bench.path("d.jpg"), bench.path("kept elsewhere.jpg"));
    bench.write("d.jpg", "a new file");
    const QStringList files = onDisk();
    history.redo();
    RunLoop::runFor(0.01);
    EXPECT_EQ(onDisk(), files);
    EXPECT_TRUE(at("d.jpg"));
    ASSERT_EQ(bench.alerts.size(), 2);
    EXPECT_EQ(bench.alerts[1].message, "One item was not changed.");

    // Clears the way: both newcomers are deleted and the real d.jpg gets its name back. What is
    // left to restore is c.jpg, which is still in the Trash.
    EXPECT_TRUE(QFile::remove(bench.path("c.jpg")) && QFile::remove(bench.path("d.jpg")));
    EXPECT_TRUE(QFile::rename(bench.path("kept elsewhere.jpg"), bench.path("d.jpg")));
    update();
    // "Removal" without a number, where two items would read "Removal of 2 Items". The step was
    // reduced to the one item that is still missing, and undoing it leads back to the very first
    // state.
    EXPECT_EQ(history.undoName(), "Removal");
    history.undo();
    EXPECT_EQ(everything(), before);
}

TEST_F(Steps, EarlierOnesCanBeUndoneIfFilesHaveToStayInTheTrash)
{
    const ItemRef best = VextalItem::itemWithPMRToken(album);
    const QString albumFile = best->currentPath(false);
    ASSERT_TRUE(askAndDeleteItems({at("Rome/a.jpg")}, true));
    ASSERT_TRUE(askAndDeleteItems({best, at("c.jpg"), at("d.jpg")}, true));
    // A folder with the name of the album's file keeps that file from being restored. The two
    // files below do the same for the photos, so at first the whole second removal is blocked.
    ASSERT_TRUE(QDir().mkdir(albumFile)); // takes the name
    bench.write("c.jpg", "another file");
    bench.write("d.jpg", "another file");
    update();
    history.undo();
    // With one name free again, the next undo brings back d.jpg, while c.jpg and the album stay
    // blocked. A step that was restored in part can thus be tried again.
    EXPECT_TRUE(QFile::remove(bench.path("d.jpg")));
    update();
    history.undo();
    EXPECT_TRUE(at("d.jpg"));
    history.undo(); // people can try again for the others, too
    EXPECT_FALSE(at("Rome/a.jpg"));
    // The fourth undo gets to the earlier removal, although c.jpg and the album are still in the
    // Trash. Leftovers that can't be restored must not bar the way to older steps forever.
    history.undo();
    EXPECT_TRUE(at("Rome/a.jpg"));
    EXPECT_TRUE(QDir().rmdir(albumFile));
}

TEST_F(Steps, FilesAreRestoredToTheirFolderEvenIfItWasRenamed)
{
    bench.write("Rome/a.xmp", "belongs to a.jpg");
    update();
    QStringList before = everything(), files = onDisk();
    ASSERT_TRUE(askAndDeleteItems({at("Rome/a.jpg"), at("c.jpg")}, true));
    // The folder is renamed behind the catalog's back, and a new one gets the old name. A restore
    // that goes by the stored path would put a.jpg and a.xmp into the wrong folder.
    ASSERT_TRUE(QFile::rename(bench.path("Rome"), bench.path("Roma")));
    bench.write("Rome/new.txt", "in a new folder with the old name");
    update();
    bench.alerts.clear();
    history.undo();
    // rmdir() succeeds for empty folders only, so this also shows that nothing was restored into
    // the new Rome.
    EXPECT_TRUE(QFile::remove(bench.path("Rome/new.txt")) && QDir().rmdir(bench.path("Rome")));
    update();
    // replaceInStrings() changes the list itself, which is why these two snapshots are not const,
    // unlike in the other tests.
    EXPECT_EQ(everything(), before.replaceInStrings("Rome", "Roma"));
    EXPECT_EQ(onDisk(), files.replaceInStrings("Rome", "Roma"));
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST_F(Steps, AFolderIsRestoredWithTheFilesThatWereSelectedInAnotherCatalog)
{
    const CatalogRef rome = bench.catalog(bench.request("Rome")), all = bench.catalog();
    const QStringList files = onDisk(), inRome = pathsOf(rome);
    const ItemRef photo = itemAt(VextalItem::itemWithCatalog(rome->id()), "Forum/b.jpg");
    // Forum/b.jpg is selected twice: directly in one catalog, and through its folder in the other.
    // It can go to the Trash just once, yet both catalogs have to get it back.
    ASSERT_TRUE(askAndDeleteItems({photo, itemAt(VextalItem::itemWithCatalog(all->id()), "Rome")}, true));
    EXPECT_TRUE(bench.alerts.value(0).information.contains("2 files on disk")) << "each file counts once";
    EXPECT_NE(pathsOf(rome), inRome);
    history.undo();
    EXPECT_EQ(onDisk(), files);
    // Here the order of the paths isn't part of what is promised, so the lists are compared as
    // sets.
    EXPECT_THAT(pathsOf(rome), testing::UnorderedElementsAreArray(inRome));
    EXPECT_EQ(bench.alerts.size(), 1) << "only the question";
}

TEST_F(Steps, FilesAreRestoredEvenIfTheirCatalogIsGone)
{
    const QStringList files = onDisk();
    ASSERT_TRUE(askAndDeleteItems({at("c.jpg")}, true));
    // The catalog itself goes after the removal was recorded. The step still has to find the
    // file's place on disk, without the help of the catalog or of a remembered mount.
    ASSERT_EQ(trashCatalog(stored->id()), Result::Ok);
    ask<Volumes>()->forgetMount(stored->id()); // as when another disk is plugged in
    history.undo();
    EXPECT_EQ(onDisk(), files);
    EXPECT_EQ(bench.alerts.size(), 1) << "only the question";
}

TEST_F(Steps, WaitUntilTheRightDiskIsConnected)
{
    const QStringList before = everything(), files = onDisk();
    QTemporaryDir backup;
    // A file with a name that the test also uses, but with other contents. It makes the folder
    // look like an older copy of the disk.
    writeFile(backup.filePath("c.jpg"), "an older version");
    // Presses undo or redo while the wrong medium is offered and the question is answered with no.
    // Nothing may change in the catalog or in the backup folder, where an additional file would
    // show that something was moved there.
    const auto tryWithout = [&](const QString &connected, const std::function<void()> &press) {
        const QStringList now = everything();
        const Installed<WrongMediumAt> wrong(connected);
        press();
        EXPECT_EQ(wrong->timesAskedFor, 1);
        EXPECT_EQ(everything(), now);
        EXPECT_THAT(QDir(backup.path()).entryList(QDir::Files), ElementsAre("c.jpg"));
    };
    const std::function<void()> edits[] = {
        [&] {
            EXPECT_TRUE(askAndDeleteItems({at("c.jpg"), at("d.jpg")}, true));
        },
        [&] {
            moveToFolder({at("c.jpg"), at("d.jpg")}, at("Rome"));
        },
    };
    for (const auto &edit : edits) {
        edit();
        const QStringList after = everything(), filesAfter = onDisk();
        for (const QString &connected : {QString(), backup.path()}) {
            SCOPED_TRACE(connected.toStdString());
            // The refused attempt comes first, the real one right after it. This works only if a
            // refused undo stays on the undo side of the history; the same goes for redo below.
            tryWithout(connected, [&] { history.undo(); });
            history.undo();
            EXPECT_EQ(everything(), before);
            EXPECT_EQ(onDisk(), files);
            tryWithout(connected, [&] { history.redo(); });
            history.redo();
            EXPECT_EQ(everything(), after);
            EXPECT_EQ(onDisk(), filesAfter);
        }
        history.undo();
    }
}

TEST_F(Steps, CanBeUndoneLaterIfPeopleTakeAnOlderCopyForTheDisk)
{
    const QStringList before = everything(), files = onDisk();
    QTemporaryDir backup;
    // In contrast to the test above, people accept this copy as the disk. It has a c.jpg as well,
    // so a step that goes by names alone would take it for the right file.
    writeFile(backup.filePath("c.jpg"), "an older version");
    qputenv("XDG_DATA_HOME", bench.path(".own").toUtf8()); // other disks have their own Trash
    const std::function<void()> edits[] = {
        [&] { moveToFolder({at("c.jpg")}, at("Rome")); },
        [&] { EXPECT_TRUE(renameAndTell(*at("c.jpg"), "new.jpg", true)); },
        [&] {
            EXPECT_TRUE(askAndDeleteItems({at("c.jpg"), at("Rome/a.jpg")}, true));
        },
    };
    const auto undoOnCopy = [&] {
        // The copy is offered just for this one undo. It is gone when the lambda returns, so a
        // plain undo() afterwards works with the real disk again.
        const Installed<MediumAt> copy(backup.path());
        history.undo();
    };
    for (const auto &edit : edits) {
        edit();
        const QStringList after = everything();
        undoOnCopy();
        // The undo on the copy changed nothing and left the step in place, so the next one can
        // still restore both the catalog and the files.
        EXPECT_EQ(everything(), after);
        history.undo();
        EXPECT_EQ(everything(), before);
        EXPECT_EQ(onDisk(), files);
    }
    EXPECT_TRUE(renameAndTell(*at("d.jpg"), "earlier.jpg", true));
    EXPECT_TRUE(askAndDeleteItems({at("c.jpg")}, true));
    // Two attempts on the copy use up the removal: c.jpg is back in the catalog, and the next undo
    // already takes back the earlier rename of d.jpg.
    undoOnCopy();
    undoOnCopy();
    EXPECT_TRUE(at("c.jpg")); // only in the catalog
    history.undo();
    EXPECT_TRUE(at("d.jpg"));
}

TEST_F(Steps, WaitWhileTheDiskIsWriteProtected)
{
    const QStringList before = everything(), files = onDisk();
    const std::function<void()> edits[] = {
        [&] { moveToFolder({at("c.jpg")}, at("Rome")); },
        [&] {
            moveToFolder({at("c.jpg"), at("d.jpg")}, at("Rome"));
        },
        [&] { EXPECT_TRUE(renameAndTell(*at("c.jpg"), "new.jpg", true)); },
        [&] {
            EXPECT_TRUE(askAndDeleteItems({at("c.jpg"), at("Rome/a.jpg")}, true));
        },
    };
    for (const auto &edit : edits) {
        edit();
        const QStringList after = everything();
        // Three presses in a row, as impatient people do. However often it fails, a step that was
        // stopped by write protection must stay complete, and it must not be restored in part or
        // skipped in favor of an earlier one.
        for (int press = 0; press < 3; ++press) {
            const ProtectedDisk disk(bench.path());
            history.undo();
            EXPECT_EQ(everything(), after);
        }
        history.undo();
        EXPECT_EQ(everything(), before);
        EXPECT_EQ(onDisk(), files);
    }
}

TEST_F(Steps, AnotherFileWithTheSameNameStaysInTheTrash)
{
    ASSERT_TRUE(askAndDeleteItems({at("d.jpg")}, true));
    // Where the Trash of the home folder keeps its files according to the freedesktop.org rules,
    // which Linux desktops share.
    const QString trash = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/";
    ASSERT_TRUE(QFile::remove(trash + "d.jpg"));
    // Same name, other contents: undo has to recognize that this isn't the file it put there, and
    // leave it alone.
    writeFile(trash + "d.jpg", "another photo");
    history.undo();
    EXPECT_FALSE(feFileExists(bench.path("d.jpg")));
    // Tidies up, and its success proves that the foreign file was still in the Trash after the
    // undo.
    EXPECT_TRUE(QFile::remove(trash + "d.jpg"));
}

TEST_F(Steps, FilesAreRestoredToTheirDiskWhereverItIsMounted)
{
    const QStringList before = everything(), files = onDisk();
    const QByteArray home = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", bench.path(".own").toUtf8()); // other disks have their own Trash
    ASSERT_TRUE(askAndDeleteItems({at("c.jpg")}, true));
    // The variable was changed for the removal alone. c.jpg now lies in a Trash inside the disk's
    // folder, which moves along when that folder gets another path below.
    qputenv("XDG_DATA_HOME", home);
    const QString elsewhere = bench.volumes.path("elsewhere");
    ASSERT_TRUE(QFile::rename(bench.path(), elsewhere));
    bench.mount(R"(, "mountPath": "DIR/elsewhere")");
    soMountOrUnmountHappened();
    history.undo();
    EXPECT_EQ(everything(), before);
    EXPECT_EQ(bench.alerts.size(), 1) << "only the question";
    // Back to the first path, because onDisk() lists the files below bench.path().
    ASSERT_TRUE(QFile::rename(elsewhere, bench.path()));
    EXPECT_EQ(onDisk(), files);
}

TEST_F(Steps, MovesAndNamesCanBeUndone)
{
    const QStringList before = everything(), files = onDisk();
    const std::pair<const char *, std::function<void()>> edits[] = {
        {"Move of 2 Items",
            [&] {
                moveToFolder({at("c.jpg"), at("Rome/a.jpg")}, at("Rome/Forum"));
            }},
        {"Rename", [&] { EXPECT_TRUE(renameAndTell(*at("c.jpg"), "new.jpg", true)); }},
        {"Rename", [&] { EXPECT_TRUE(renameAndTell(*at("c.jpg"), "only in the catalog", false)); }},
    };
    for (const auto &[name, edit] : edits) {
        SCOPED_TRACE(name);
        edit();
        const QStringList after = everything(), filesAfter = onDisk();
        // Guards the comparisons below: if the edit did nothing, undo and redo would pass without
        // being tested.
        EXPECT_NE(after, before);
        EXPECT_EQ(history.undoName(), name);
        for (int round = 0; round < 2; ++round) {
            // An update between the edit and the undo, and in the second round between redo and
            // undo, so that steps have to find their items in a catalog that was read anew.
            update();
            history.undo();
            EXPECT_EQ(everything(), before);
            EXPECT_EQ(onDisk(), files);
            history.redo();
            EXPECT_EQ(everything(), after);
            EXPECT_EQ(onDisk(), filesAfter);
        }
        history.undo();
    }
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST_F(Steps, EarlierOnesStillFindARenamedPhoto)
{
    bench.writePhoto("Rome/z.jpg");
    bench.writePhoto("zoo/e.jpg");
    update();
    const QStringList before = everything();
    const auto remove = [this](const char *path, bool withOriginal) {
        // The failed assertion would leave this lambda, not the test, so later steps still run.
        ASSERT_TRUE(askAndDeleteItems({at(path)}, withOriginal));
    };
    // The photo is called z.jpg then. Before and after, this is the name of another one.
    const std::pair<const char *, std::function<void()>> edits[] = {
        {"another is removed, and its thumbnail leaves the catalog's file",
            [&] {
                remove("c.jpg", true);
                update();
            }},
        {"removed from the catalog",
            [&] {
                update();
                remove("Rome/z.jpg", false);
            }},
        {"moved to the Trash between updates",
            [&] {
                update();
                remove("Rome/z.jpg", true);
                update();
            }},
        {"removed with its folder",
            [&] {
                update();
                remove("Rome", true);
            }},
        {"moved to another folder",
            [&] {
                update();
                moveToFolder({at("Rome/z.jpg")}, at("zoo"));
            }},
    };
    for (const auto &[what, edit] : edits) {
        SCOPED_TRACE(what);
        // Each pass makes four steps: a.jpg leaves the album, z.jpg becomes new.jpg, a.jpg becomes
        // z.jpg, and then comes the edit. Undone in reverse, the name z.jpg passes from one photo
        // to the other, so a step that remembers just a path would change the wrong one.
        EXPECT_EQ(albums->removeItems({at("Rome/a.jpg")}, album.catID), 0);
        EXPECT_TRUE(renameAndTell(*at("Rome/z.jpg"), "new.jpg", true));
        EXPECT_TRUE(renameAndTell(*at("Rome/a.jpg"), "z.jpg", true));
        {
            // Joins what the edit does into one step, so that the four calls of undo() below lead
            // exactly to the start.
            const UndoScope oneStep;
            edit();
        }
        bench.alerts.clear();
        for (int step = 0; step < 4; ++step)
            history.undo();
        EXPECT_EQ(everything(), before);
        EXPECT_TRUE(bench.alerts.isEmpty());
    }
}

TEST_F(Steps, EarlierOnesStillKnowWhatIsBackFromTheTrash)
{
    pmrToken group;
    ASSERT_EQ(albums->addGroup("Trips", 0, &group), 0);
    ASSERT_EQ(albums->move(album, group.catID), 0);
    const ItemRef best = VextalItem::itemWithPMRToken(album), trips = VextalItem::itemWithPMRToken(group);
    const QString former = catalog->name();
    const quint32 folder = lsCreateNewCatalogFolder(0, "Disks");
    ASSERT_EQ(lsMoveCatalog(stored->id(), folder, NameClash::Refuse), 0);
    pmrToken otherGroup;
    ASSERT_EQ(albums->addGroup("Other", 0, &otherGroup), 0);
    // An additional folder and group are removed along with the rest, so the restored items aren't
    // the only ones of their kind in the step.
    const ItemList others = {VextalItem::itemWithCatalogFolder(lsCreateNewCatalogFolder(0, "Other")),
        VextalItem::itemWithPMRToken(otherGroup)};
    // First the catalog and the album are removed themselves, then the folder and the group that
    // contain them. In both cases the older renames must still find them after they came back.
    for (const ItemList &removed :
        {ItemList{catalog, best}, {VextalItem::itemWithCatalogFolder(folder), trips}}) {
        EXPECT_TRUE(renameAndTell(*catalog, "Lent to Ann", true));
        EXPECT_TRUE(renameAndTell(*best, "Worst", true));
        ASSERT_TRUE(askAndDeleteItems(removed + others, false));
        // Three steps: the removal, the rename of the album and the rename of the catalog. The
        // names are then read through the references from before the removal.
        for (int step = 0; step < 3; ++step)
            history.undo();
        EXPECT_EQ(catalog->name(), former);
        EXPECT_EQ(best->name(), "Best");
    }
}

TEST_F(Steps, UndoingAMoveRestoresTheFileItReplaced)
{
    // Once the photo's own name is taken, once that of its companion c.xmp. The second case is
    // easy to miss, as the photo itself could be moved without a clash.
    for (const char *inTheWay : {"Rome/c.jpg", "Rome/c.xmp"}) {
        bench.write(inTheWay, "in the way");
        update();
        const QStringList before = everything(), files = onDisk();
        bench.alerts.clear();
        {
            // One click both replaces the old file and moves the new one. Within the scope they
            // form one step named "Move", so a single undo has to bring back both.
            const UndoScope click;
            moveToFolder({at("c.jpg")}, at("Rome"));
        }
        EXPECT_EQ(bench.alerts.size(), 1);
        EXPECT_EQ(history.undoName(), "Move");
        history.undo();
        EXPECT_EQ(everything(), before);
        EXPECT_EQ(onDisk(), files);
        QFile::remove(bench.path(inTheWay));
    }
}

TEST_F(Steps, FindTheRightPhotoEvenIfAnotherOneReplacedItAndWasRemoved)
{
    bench.writePhoto("Rome/c.jpg", 80);
    update();
    const QStringList before = everything(), files = onDisk();
    const std::function<void()> edits[] = {
        [&] { moveToFolder({at("c.jpg")}, at("Rome/Forum")); },
        [&] { moveToFolder({at("Rome/c.jpg")}, at("Rome/Forum")); },
        [&] { EXPECT_TRUE(askAndDeleteItems({at("Rome/Forum")}, true)); },
    };
    for (const auto &edit : edits) {
        const UndoScope click;
        edit();
    }
    // Every edit had its own scope, so there are as many steps as edits.
    for (size_t step = 0; step < std::size(edits); ++step)
        history.undo();
    EXPECT_EQ(everything(), before);
    EXPECT_EQ(onDisk(), files);
}

TEST_F(Steps, TextsAndLabelsInTheLibraryAndExcerptsAreTakenBack)
{
    const quint32 id = stored->id();
    const ItemRef photo = at("c.jpg"), best = VextalItem::itemWithPMRToken(album);
    const struct {
        Result result;
        // The changes happen while the array is built, from first to last. The functions just read
        // the current value later, when the loop calls them.
        std::function<QVariant()> now;
    } edits[] = {
        {catalog->setComment("lent to Ann"), [&] { return catalog->comment(); }},
        {catalog->setLabelIndex(3), [&] { return catalog->currentLabelIndex(); }},
        {best->setLabelIndex(4), [&] { return best->currentLabelIndex(); }},
        {catalog->setString("Shelf 2", StringType::Location),
            [&] { return dbGetCatalogString(id, CatalogString::Location); }},
        {photo->setContentString("SPQR"),
            [&] { return dbGetCatItemString(id, photo->itemSubID(), ItemString::TextExcerpt); }},
    };
    // Undo takes back the latest change first, so the list is walked from its end. The last undo
    // in the loop takes the change away for good and puts the one before it on top.
    for (const auto &[result, now] : edits | std::views::reverse) {
        EXPECT_EQ(result, Result::Ok);
        const QVariant after = now();
        history.undo();
        EXPECT_NE(now(), after) << qPrintable(after.toString());
        history.redo();
        EXPECT_EQ(now(), after);
        history.undo();
    }
    EXPECT_TRUE(catalog->setComment("from here") == Result::Ok);
    // Writes directly to the catalog, past the history. Undo finds a comment that isn't "from
    // here" any more, keeps it and shows one message instead of overwriting it.
    ASSERT_EQ(dbSetCatalogComment(id, "from another computer"), 0);
    history.undo();
    RunLoop::runFor(0.01);
    EXPECT_EQ(catalog->comment(), "from another computer");
    EXPECT_EQ(bench.alerts.size(), 1);

    ItemChange change; // as for several catalogs at once
    change.comment = "shared";
    EXPECT_EQ(changeItem(*catalog, change), Result::Ok);
    history.undo();
    RunLoop::runFor(0.01);
    EXPECT_EQ(catalog->comment(), "from another computer");
    // Still the one alert from above: nobody touched the comment after this change, so its undo
    // runs without a message.
    EXPECT_EQ(bench.alerts.size(), 1);
}

TEST_F(Steps, CatalogsAndAlbumsAreRestoredFromTheTrash)
{
    const QStringList before = pathsOf(stored);
    albums->setTargetAlbum(album.catID);
    const QStringList files = {stored->path(), VextalItem::itemWithPMRToken(album)->currentPath(false)};
    ASSERT_TRUE(askAndDeleteItems({catalog, VextalItem::itemWithPMRToken(album)}, false));
    EXPECT_EQ(albums->targetAlbum(), 0u);
    EXPECT_TRUE(CatalogList::singleton().all().isEmpty());
    for (const QString &file : files)
        ASSERT_TRUE(QDir().mkdir(file)); // takes the name
    history.undo();
    // With its file's name taken by a folder, the album can't come back yet. The step remains for
    // the second undo, once the folders are gone.
    EXPECT_EQ(albums->findAlbumByName("Best"), 0u);
    for (const QString &file : files)
        ASSERT_TRUE(QDir().rmdir(file));
    history.undo();
    ASSERT_EQ(CatalogList::singleton().all().size(), 1);
    EXPECT_EQ(pathsOf(CatalogList::singleton().all().first()), before);
    // The album is looked up by name, not through the token from before the removal. That it is
    // the target album again is checked against the item found here.
    const ItemRef best = VextalItem::itemWithPMRToken({ItemClass::Album, albums->findAlbumByName("Best"), 0});
    EXPECT_EQ(albums->itemsIn(best).size(), 3);
    EXPECT_EQ(albums->targetAlbum(), best->itemID());
    history.redo();
    history.redo(); // the album came back later, so these are two steps
    EXPECT_TRUE(CatalogList::singleton().all().isEmpty());
    EXPECT_EQ(albums->findAlbumByName("Best"), 0u);
    history.undo();
    history.undo();
    albums->load(); // as after a restart
    EXPECT_EQ(albums->targetAlbum(), albums->findAlbumByName("Best"));
    // The choice outlasted load() above, so it is reset here to keep it from reaching other tests.
    albums->setTargetAlbum(0);
}
