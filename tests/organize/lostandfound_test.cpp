/*
 * Tests that labels, comments and places in albums survive when files vanish from a catalog and
 * turn up again, there or in another catalog. make() writes files, catalogs them and gives each
 * one a numbered label, a comment and a place in an album. A test then moves, replaces or removes
 * files on the disk and updates the catalogs, often in a fixed order, so that one catalog misses a
 * file before another finds it. withWords() and shown() then tell which items have their words and
 * which are in the album.
 */
#include "catalogedvolume.h"

#include "catalog/entries/itemedits.h"
#include "catalog/entries/lostandfound.h"
#include "catalog/library/catalogactions.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/folders/folderupdater.h"
#include "core/base/runloop.h"
#include "core/desktop/fileinfo.h"
#include "organize/albums/albumsmanager.h"
#include "platform/files/attributes.h"
#include "platform/files/lockfile.h"
#include "support/otherfilesystem.h"

#include <QDir>
#include <gmock/gmock.h>
#include <thread>
#include <unistd.h>

namespace {
// Each item has a label, a comment and a place in an album.
class LostAndFoundTests : public testing::Test {
protected:
    struct Annotated {
        CatalogRef catalog;
        QStringList paths; // the first one has label 1, and so on
    };
    // With haveDates off, the file gets a creation date that tells nothing. Tests about such disks
    // therefore have to write through this method and not through bench.write().
    void write(const QString &path, const QByteArray &content)
    {
        bench.write(path, content);
        if (!haveDates) {
            ASSERT_EQ(platform::storeCreationDate(bench.path(path).toUtf8(), 1000), 0); // counts as none
        }
    }
    // Each file has its own path as content. The label is computed before the item is appended, so
    // the first path gets 0 + 1 = 1 and the second one 2, which is what withWords() expects. The
    // album has the name of the folder and replaces the one in the field, so shown() means the
    // folder of the last make(). With isUpdated off, the catalog doesn't have the numbers of the
    // files yet.
    Annotated make(const QString &folder, const QStringList &paths, bool isUpdated = true)
    {
        for (const QString &path : paths)
            write(folder + '/' + path, path.toUtf8());
        const Annotated made{bench.catalog(bench.request(folder)), paths};
        ItemList items;
        for (const QString &path : paths) {
            annotate(made.catalog, path, int(items.size()) + 1);
            items << VextalItem::itemWithCatItem(made.catalog->id(), recordAt(made.catalog, path).id);
        }
        EXPECT_EQ(albums->albumAtTop(folder, &album), 0);
        EXPECT_EQ(albums->addItems(items, album), 0);
        if (isUpdated) {
            EXPECT_EQ(bench.update(made.catalog).result, 0); // now it has the numbers of the files
        }
        return made;
    }
    // The paths are relative to the volume and in the order of the album. Comparing them with an
    // earlier result also checks that each item is back at its former position.
    QStringList shown() const
    {
        QStringList paths;
        for (const ItemRef &item : VextalItem::itemWithPMRToken({ItemClass::Album, album, 0})->subNodes())
            paths << item->currentPath(false).remove(bench.path() + '/');
        return paths;
    }
    // The items that have a label and a comment. Those with the wrong ones end with "!".
    static QStringList withWords(const CatalogRef &catalog, const QStringList &paths)
    {
        QStringList found;
        for (const QString &path : pathsOf(catalog)) {
            // For a path that isn't in the list, indexOf() gives -1 and the expected label is 0,
            // which no item with words has. So it always gets the mark, and with an empty list the
            // result names every item that has words.
            if (const int label = annotation(catalog, path))
                found << (label == paths.indexOf(path) + 1 ? path : path + '!');
        }
        // Expected lists have to be in this order too, with capital letters before small ones.
        found.sort();
        return found;
    }
    // Catalogs only store the numbers of new files before people write about them.
    void writeOld(const QString &path, const QByteArray &text) const
    {
        // Files that are written here with the same text also have the same creation date, so a
        // test can make two files that look alike.
        const QByteArray y2001 = QByteArray::fromHex("0080c6a47e8d0300");
        bench.write(path, text);
        ASSERT_EQ(platform::writeAttribute(bench.path(path).toUtf8(), "user.crtime_usec", y2001), 0);
    }
    // The trash is flat: Home/Letters/letter.txt becomes .Trash/letter.txt. So a path must not end
    // with a slash, two files with the same name cannot be there at once, and restore() needs the
    // full path to put a file back. As the trash is on the same volume, the file itself moves and
    // is not copied.
    void moveAway(const QString &path) const
    {
        ASSERT_TRUE(QDir().mkpath(trash()));
        ASSERT_TRUE(QDir().rename(bench.path(path), trash() + path.section('/', -1)));
    }
    void restore(const QString &path) const
    {
        ASSERT_TRUE(QDir().rename(trash() + path.section('/', -1), bench.path(path)));
    }
    QString trash() const { return bench.path(".Trash/"); }

    Workbench bench;
    const ModelServices services;
    const Installed<VXAlbumsManager> albums;
    // Set by make(). A test that wants shown() to list another album assigns it.
    quint32 album = 0;
    bool haveDates = true; // of creation
};
}

TEST_F(LostAndFoundTests, WhatIsRestoredFromTheTrashHasItsWordsAndPlacesInAlbums)
{
    const QStringList paths = {"Scans/", "Scans/1.txt", "Scans/2.txt", "invoice.pdf", "other.txt"};
    using Update = std::function<void(const CatalogRef &)>;
    const Update whole = [&](const CatalogRef &catalog) { EXPECT_EQ(bench.update(catalog).result, 0); };
    const Update folder = [](const CatalogRef &catalog) {
        EXPECT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), 0);
    };
    // Tells the catalog that files are gone without looking at the disk. The folder Scans/ stands
    // for the two files in it as well.
    const Update deletion = [](const CatalogRef &catalog) {
        EXPECT_EQ(dbCatItemFilesAreGone(
                      catalog->id(), {recordAt(catalog, "Scans/").id, recordAt(catalog, "invoice.pdf").id}),
            0);
    };
    const struct {
        const char *what;
        const Update &missing, &found;
        bool knowsBirths = true;
    } cases[] = {{"whole", whole, whole}, {"folder", folder, folder}, {"deleted here", deletion, whole},
        {"deleted here, then folder", deletion, folder}, {"exFAT through FUSE", whole, whole, false}};
    for (const auto &[what, miss, find, knowsBirths] : cases) {
        SCOPED_TRACE(what);
        // Made anew for each case, so the settings of one case don't reach the next.
        OtherFileSystem disk;
        disk.knowsBirths = knowsBirths;
        const QString top = what;
        const CatalogRef catalog = make(top, paths).catalog;
        const QStringList before = shown();
        moveAway(top + "/Scans");
        moveAway(top + "/invoice.pdf");
        miss(catalog);
        EXPECT_EQ(withWords(catalog, paths), QStringList("other.txt"));
        EXPECT_EQ(shown(), QStringList(top + "/other.txt"));

        // New files with the old names must not take the words. These have to wait until the old
        // files return, however many updates come before.
        bench.write(top + "/invoice.pdf", "the next one");
        bench.write(top + "/Scans/1.txt", "new");
        find(catalog);
        // Reading the albums again shows that the places were also stored. The number of the album
        // is looked up afterwards by its name.
        albums->load();
        album = albums->findAlbumByName(top);
        EXPECT_EQ(withWords(catalog, paths), QStringList("other.txt"));
        EXPECT_EQ(shown(), QStringList(top + "/other.txt"));

        // The new files have to make room before the old ones can be renamed back. The update in
        // between lets the catalog miss the new files, so it has now lost two different files for
        // each of these names.
        ASSERT_TRUE(QDir(bench.path(top + "/Scans")).removeRecursively());
        ASSERT_TRUE(QFile::remove(bench.path(top + "/invoice.pdf")));
        find(catalog);
        restore(top + "/Scans");
        restore(top + "/invoice.pdf");
        find(catalog);
        EXPECT_EQ(withWords(catalog, paths), paths);
        EXPECT_EQ(shown(), before);

        // What people remove from now on never returns.
        const quint32 scan = recordAt(catalog, "Scans/1.txt").id;
        ASSERT_EQ(dbSetCatalogItemLabel(catalog->id(), scan, 0), 0);
        ASSERT_EQ(dbSetCatalogItemComment(catalog->id(), scan, {}), 0);
        whole(catalog);
        EXPECT_EQ(annotation(catalog, "Scans/1.txt"), 0);
    }
}

TEST_F(LostAndFoundTests, FilesThatMoveToAnotherCatalogKeepTheirWords)
{
    // The three bits of run give all 8 combinations. Run 5 is binary 101: the old catalog is
    // updated first, it doesn't have the numbers of the files, and the disk has lasting ones.
    for (int run = 0; run < 8; ++run) {
        SCOPED_TRACE(run);
        const bool isOldCatalogFirst = run & 1, isUpdatedBefore = run & 2, haveNumbers = run & 4;
        bench.mount(haveNumbers ? "" : R"(, "fileSystem": "exfat")"); // where inode numbers don't last
        const QString pictures = QString("Pictures %1").arg(run), videos = QString("Videos %1").arg(run);
        QStringList films = {"1.mp4", "2.mp4", "letter.pdf", "notes.txt"};
        if (haveNumbers) // otherwise, nothing tells which folder it was
            films << "trip/";
        // Keeps the old folder from being empty once the films have moved.
        bench.write(pictures + "/stays.txt");
        writeOld(pictures + "/notes.txt", "notes");
        bench.write(videos + "/any.txt");
        // The new catalog is made while the films are still in the other folder, so they are new
        // to its next update.
        const CatalogRef now = bench.catalog(bench.request(videos)),
                         before = make(pictures, films, isUpdatedBefore).catalog;
        // cleanPath() removes the slash at the end of trip/, so that both paths name the folder
        // itself.
        for (const QString &film : films)
            bench.move(QDir::cleanPath(pictures + '/' + film), QDir::cleanPath(videos + '/' + film));
        // If the new catalog goes first, the old one still has the films at that time. The new one
        // is therefore updated once more after the old one has missed them.
        for (const CatalogRef &catalog :
            isOldCatalogFirst ? std::vector{before, now} : std::vector{now, before, now})
            ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(withWords(now, films), films);
        // The album may contain more than these three: the places of notes.txt and trip/ are left
        // open.
        EXPECT_THAT(
            shown(), testing::IsSupersetOf({videos + "/1.mp4", videos + "/2.mp4", videos + "/letter.pdf"}));
    }
}

TEST_F(LostAndFoundTests, FilesThatMoveToAnotherCatalogTakeTheirWordsFromNewOnesWithTheirNames)
{
    const QStringList files = {
        "contract.pdf", "invoice.pdf", "letter.txt", "statement.pdf", "tasks.txt", "thanks.txt"};
    bench.write("Downloads/stays.txt");
    bench.write("Bills/any.txt");
    bench.write("Contracts/any.txt");
    const CatalogRef bills = bench.catalog(bench.request("Bills")),
                     downloads = make("Downloads", files).catalog;
    // This file and the next one are both written before the originals leave. But thanks.txt.new
    // gets its final name at once, as when an editor saves, so both versions keep the words. The
    // next tasks get theirs more than two seconds after the old ones have left, so they count as
    // another file and keep none.
    bench.write("Downloads/next tasks.txt", "the next tasks");
    bench.write(
        "Downloads/thanks.txt.new", "thank you very much"); // it takes a slow disk some time to have it
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    bench.move("Downloads/thanks.txt", "Bills/thanks.txt");
    bench.move("Downloads/thanks.txt.new", "Downloads/thanks.txt");
    bench.move("Downloads/tasks.txt", "Bills/tasks.txt");
    bench.move("Downloads/invoice.pdf", "Bills/invoice.pdf");
    bench.move("Downloads/statement.pdf", "Bills/statement.pdf");
    // No catalog has the folder Contracts, so this file is out of sight between its two moves and
    // must still be recognized in Bills.
    bench.move("Downloads/contract.pdf", "Contracts/contract.pdf");
    std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // programs are faster
    bench.write("Downloads/invoice.pdf", "INVOICE.PDF"); // has the same size
    bench.setModified("Downloads/invoice.pdf", 1'700'000'000);
    bench.write("Downloads/letter.txt.new", "a longer letter");
    // The old letter goes nowhere else, so the longer one counts as its edited version and keeps
    // the words.
    ASSERT_TRUE(QFile::remove(bench.path("Downloads/letter.txt")));
    bench.move("Downloads/letter.txt.new", "Downloads/letter.txt");
    bench.write("Downloads/statement.pdf", "the next statement");
    bench.write("Downloads/contract.pdf", "the next contract");
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    bench.move("Contracts/contract.pdf", "Bills/contract.pdf");
    bench.move("Downloads/next tasks.txt", "Downloads/tasks.txt");
    // At this point the new files have the names of the old ones, and nothing shows yet where
    // those went. Only the update of Bills finds them, and it has to take the words back from the
    // new files.
    ASSERT_EQ(bench.update(downloads).result, 0);
    // The label was 4, as this is the fourth path. With 5, somebody has written about the new
    // file, so the update of Bills must leave it alone. That is why it has a mark below, while the
    // moved file still gets label 4.
    annotate(downloads, "statement.pdf", 5);
    ASSERT_EQ(bench.update(bills).result, 0);
    EXPECT_EQ(withWords(bills, files),
        QStringList({"contract.pdf", "invoice.pdf", "statement.pdf", "tasks.txt", "thanks.txt"}));
    EXPECT_EQ(withWords(downloads, files), QStringList({"letter.txt", "statement.pdf!", "thanks.txt"}));
    // Unlike the words, a place in the album is not doubled. It goes with the moved file, but
    // stays in Downloads where the new file keeps its words, as for statement.pdf and thanks.txt.
    EXPECT_THAT(shown(),
        testing::UnorderedElementsAre("Bills/contract.pdf", "Bills/invoice.pdf", "Bills/tasks.txt",
            "Downloads/letter.txt", "Downloads/statement.pdf", "Downloads/thanks.txt"));
}

TEST_F(LostAndFoundTests, FilesThatMoveToAnotherCatalogTakeTheirWordsAlsoIfPeopleOnlyUpdateTheFolder)
{
    const QStringList files = {"1.jpg", "notes.txt"};
    bench.write("Archive/any.txt");
    const CatalogRef archive = bench.catalog(bench.request("Archive")), home = make("Home", files).catalog;
    for (const QString &file : files)
        bench.move("Home/" + file, "Archive/" + file);
    std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // programs are faster
    // The new files have the names of the old ones, so Home alone could take them for edited
    // versions. Its folder is updated first, and the update of Archive then has to move the words.
    bench.writePhoto("Home/1.jpg", 72);
    bench.write("Home/notes.txt", "other notes");
    for (const CatalogRef &catalog : {home, archive}) {
        ASSERT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), Result::Ok);
    }
    EXPECT_EQ(withWords(archive, files), files);
    EXPECT_EQ(withWords(home, files), QStringList());
    EXPECT_EQ(shown(), QStringList({"Archive/1.jpg", "Archive/notes.txt"}));
}

TEST_F(LostAndFoundTests, NobodyElseChangesACatalogWhileTheUpdateOfAFolderWaitsForAnotherComputer)
{
    bench.write("Archive/any.txt");
    const CatalogRef archive = bench.catalog(bench.request("Archive")),
                     home = make("Home", {"letter.txt", "Sub/a.txt"}).catalog;
    // Replacing the letter puts its words at stake, so the update of the folder needs the lock of
    // the lost and found items.
    ASSERT_TRUE(QFile::remove(bench.path("Home/letter.txt")));
    bench.write("Home/letter.txt", "the next letter");
    bench.write("Home/Sub/b.txt");
    const QString lock = bench.database.path("Shared.Database.Information/.tavrolind-Lost and Found.lock");
    platform::LockFile held;
    // Taken before the update starts, so that the update has to wait until the other thread
    // releases it after 700 ms or more.
    ASSERT_EQ(held.take(lock.toUtf8()), 0);
    std::thread other([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(700));
        // Asks for the deletion of Sub/ on the main thread in the middle of that wait. The result
        // doesn't matter: what counts is that Sub/b.txt, which the update has just found, is in
        // the catalog at the end.
        RunLoop::onMain([&] { (void)dbDeleteCatalogItem(home->id(), recordAt(home, "Sub/").id); }, true);
        held.release();
    });
    EXPECT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(home->id())), Result::Ok);
    // The thread uses the lock and the catalog by reference, so it has to end before they go away
    // and before the paths are read.
    other.join();
    EXPECT_THAT(pathsOf(home), testing::Contains("Sub/b.txt"));
}

TEST_F(LostAndFoundTests, DisksWithoutCreationDatesConfuseNoFiles)
{
    OtherFileSystem disk;
    // Both are needed: the first one is for what the disk tells about its files, and the second
    // makes write() store a date that counts as none.
    disk.knowsBirths = haveDates = false;
    const auto update = [&](const CatalogRef &catalog) { ASSERT_EQ(bench.update(catalog).result, 0); };
    const CatalogRef music = make("Music", {"1.mp3", "stays.txt"}).catalog;
    ASSERT_TRUE(QFile::remove(bench.path("Music/1.mp3")));
    update(music);
    write("Music/1.mp3", "another song");
    update(music);
    // The second song gets an album of its own. As both songs have the same path, only the albums
    // can show which of them came back.
    quint32 next = 0;
    ASSERT_EQ(albums->albumAtTop("Next", &next), 0);
    ASSERT_EQ(albums->addToAlbum(next, music->id(), {recordAt(music, "1.mp3").id}), 0);
    moveAway("Music/1.mp3");
    update(music);
    restore("Music/1.mp3");
    update(music);
    // The catalog has lost two songs named 1.mp3 by now, and the second one was restored. The
    // first album must not get it in place of the first song.
    EXPECT_EQ(shown(), QStringList("Music/stays.txt"));
    album = next;
    EXPECT_EQ(shown(), QStringList("Music/1.mp3"));

    // The new text may be an edited one of which somebody had made a copy.
    const QStringList files = {"film.mp4", "letter.txt"};
    write("Archive/any.txt", "any");
    const CatalogRef archive = bench.catalog(bench.request("Archive")),
                     home = make("Home", files, false).catalog;
    for (const QString &file : files) {
        bench.move("Home/" + file, "Archive/" + file);
        write("Home/" + file, "a new one");
    }
    update(home);
    update(archive);
    // The moved files have their words in any case. In Home, only the new text keeps them as well,
    // while the new film has none.
    EXPECT_EQ(withWords(archive, files), files);
    EXPECT_EQ(withWords(home, files), QStringList("letter.txt"));
}

// Such as in a folder of backups, where unchanged files are hard links.
TEST_F(LostAndFoundTests, FilesThatAnotherCatalogAlsoHasKeepTheirWords)
{
    const QStringList files = {"deleted.txt", "letter.txt", "notes.txt", "report.txt"};
    // A hard link is a second name for the same file, so number, size and dates are the same in
    // both folders.
    const auto backUp = [&](const QString &from, const QString &to) {
        ASSERT_EQ(::link(qPrintable(bench.path(from)), qPrintable(bench.path(to))), 0);
    };
    // Renames a new file over the old one, as many editors do. The name then leads to another
    // file, while a link in Backups still leads to the old version.
    const auto save = [&](const QString &file, const char *text) {
        bench.write("Home/new", text);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        ASSERT_EQ(::rename(qPrintable(bench.path("Home/new")), qPrintable(bench.path(file))), 0);
    };
    bench.write("Backups/any.txt");
    const CatalogRef home = make("Home", files).catalog;
    for (const QString &file : files)
        backUp("Home/" + file, "Backups/" + file);
    // Backups is cataloged without the notes, so they are new there when they arrive later. It has
    // the other three from the start.
    ASSERT_TRUE(QFile::remove(bench.path("Backups/notes.txt")));
    const CatalogRef backups = bench.catalog(bench.request("Backups"));
    const QStringList before = shown();
    save("Home/letter.txt", "a longer letter");
    save("Home/report.txt", "a longer report");
    // No update ever sees the version between these two saves. The link to the last version,
    // report 2.txt, must get no words: withWords() would list it with a mark.
    save("Home/report.txt", "a much longer report");
    backUp("Home/report.txt", "Backups/report 2.txt");
    bench.move("Home/notes.txt", "Backups/notes.txt"); // as editors do that keep the old version
    bench.write("Home/notes.txt", "longer notes");
    moveAway("Home/deleted.txt");
    for (const CatalogRef &catalog : {home, backups})
        ASSERT_EQ(bench.update(catalog).result, 0);
    // The words of deleted.txt don't go to its link in Backups, although that is the same file.
    // They wait until the one in Home is restored.
    const QStringList edited = {"letter.txt", "notes.txt", "report.txt"};
    EXPECT_EQ(withWords(home, files), edited);
    EXPECT_EQ(withWords(backups, files), edited) << "both versions have the words";
    restore("Home/deleted.txt");
    ASSERT_EQ(bench.update(home).result, 0);
    EXPECT_EQ(withWords(home, files), files);
    EXPECT_EQ(shown(), before);
}

TEST_F(LostAndFoundTests, LettersThatPeopleSaveTwiceKeepTheirWordsAlthoughABackupIsAHardLink)
{
    const QStringList letter = {"letter.txt"};
    bench.write("Backups/any.txt");
    const CatalogRef home = make("Home", letter).catalog, backups = bench.catalog(bench.request("Backups"));
    const QByteArray now = bench.path("Home/letter.txt").toUtf8();
    ASSERT_EQ(::link(now.constData(), qPrintable(bench.path("Backups/letter.txt"))), 0);
    // The file of the first save is gone before any update could see it. Home only knows the
    // number of the oldest version, and that file is now in Backups, so it looks as if the letter
    // had moved there. The pause keeps the two saves from passing for one.
    for (const char *text : {"a longer letter", "a much longer letter"}) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1100));
        bench.write("Home/new", text);
        ASSERT_EQ(::rename(qPrintable(bench.path("Home/new")), now.constData()), 0);
    }
    for (const CatalogRef &catalog : {home, backups})
        ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(withWords(home, letter), letter);
    EXPECT_EQ(withWords(backups, letter), letter) << "both versions have the words";
}

// Such as NTFS through FUSE, where a copy can look like the old file.
TEST_F(LostAndFoundTests, EditedFilesKeepTheirWordsOnDisksWithoutCreationDates)
{
    OtherFileSystem disk;
    disk.knowsBirths = false;
    const QStringList photos = {"photo.jpg"};
    writeOld("Home/photo.jpg", "photo.jpg");
    bench.write("Copies/any.txt");
    const CatalogRef copies = bench.catalog(bench.request("Copies")),
                     home = make("Home", photos, false).catalog;
    // Has the same text and creation date as the photo that Home has cataloged, so it can pass for
    // that photo. The one in Home is then edited in place.
    writeOld("Copies/photo.jpg", "photo.jpg");
    bench.write("Home/photo.jpg", "an edited photo");
    for (const CatalogRef &catalog : {home, copies})
        ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(withWords(copies, photos), photos); // it may also have moved there
    EXPECT_EQ(withWords(home, photos), photos);
}

TEST_F(LostAndFoundTests, NobodyElseGetsTheWords)
{
    const QStringList letter = {"letter.txt"};
    bench.write("Home/Other/stays.txt");
    bench.write("Home/Letters/stays.txt");
    const CatalogRef letters = make("Home/Letters", letter).catalog;
    const CatalogRef home = bench.catalog(bench.request("Home")); // it also contains the letters
    const auto update = [&](const CatalogRef &catalog) { ASSERT_EQ(bench.update(catalog).result, 0); };
    moveAway("Home/Letters/letter.txt");
    // Letters has to miss the file first, so that its words are waiting when Home finds the
    // restored file. Home must leave them for Letters, although it is updated earlier.
    update(letters);
    update(home);
    restore("Home/Letters/letter.txt");
    update(home);
    EXPECT_EQ(withWords(home, {}), QStringList());
    update(letters);
    EXPECT_EQ(withWords(letters, letter), letter);
    update(letters); // now it has the number of the file again

    // A copy is another file.
    moveAway("Home/Letters/letter.txt");
    update(letters);
    ASSERT_TRUE(QFile::copy(trash() + "letter.txt", bench.path("Home/Other/letter.txt")));
    // The copy has the same name, text and modification time as the letter in the trash. So these
    // must not be enough to give it the words.
    bench.setModified(
        "Home/Other/letter.txt", QFileInfo(trash() + "letter.txt").lastModified().toSecsSinceEpoch());
    update(home);
    EXPECT_EQ(withWords(home, {}), QStringList());

    // So is one that was already in another catalog, such as the license of another project. The old catalog
    // doesn't know their numbers yet.
    writeOld("Project/license.txt", "license.txt");
    writeOld("Work/license.txt", "license.txt");
    bench.write("Work/any.txt");
    const CatalogRef work = bench.catalog(bench.request("Work")),
                     project = make("Project", {"license.txt"}, false).catalog;
    // The words of this license are now waiting, and the one in Work has the same name, text and
    // creation date. Only the fact that Work already had its file speaks against a move.
    ASSERT_EQ(dbCatItemFilesAreGone(project->id(), {recordAt(project, "license.txt").id}), 0);
    update(work);
    EXPECT_EQ(withWords(work, {}), QStringList());

    // Nor does anybody expect the words of a deleted catalog.
    ASSERT_TRUE(QFile::remove(bench.path("Home/Other/letter.txt")));
    restore("Home/Letters/letter.txt");
    // This is a real move, and the words are waiting since Letters missed the file. Home would be
    // the one to get them if the old catalog still existed.
    bench.move("Home/Letters/letter.txt", "Home/Other/letter.txt");
    ASSERT_TRUE(killCatalog(letters->id(), true));
    update(home);
    EXPECT_EQ(withWords(home, {}), QStringList());
}

// Also if the file itself has the comment.
TEST_F(LostAndFoundTests, ItemsThatPeopleRemoveFromTheCatalogComeBackWithoutWords)
{
    for (const QString how : {"whole", "folder"}) {
        SCOPED_TRACE(how.toStdString());
        bench.writePhoto(how + "/photo.jpg");
        const CatalogRef catalog = make(how, {"a.txt", "b.txt"}).catalog;
        annotate(catalog, "photo.jpg", 3);
        feWriteFinderComment(bench.path(how + "/photo.jpg"), "über 3", false)
            .ignore("some disks have no attributes");
        // Only the items are removed. The files stay on the disk, so the next update finds them
        // again and adds them as new items.
        for (const char *removed : {"a.txt", "photo.jpg"})
            ASSERT_EQ(dbDeleteCatalogItem(catalog->id(), recordAt(catalog, removed).id), 0);
        if (how == "whole")
            ASSERT_EQ(bench.update(catalog).result, 0);
        else
            ASSERT_EQ(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), 0);
        // The photo isn't in this list, so it would appear as photo.jpg! if its words had come
        // back, be it from the catalog or from the file.
        EXPECT_EQ(withWords(catalog, {"a.txt", "b.txt"}), QStringList("b.txt"));
        EXPECT_EQ(shown(), QStringList(how + "/b.txt"));
    }
}

TEST_F(LostAndFoundTests, OldFilesThatAreOnlyInAlbumsAreFoundInAnotherCatalog)
{
    writeOld("Home/a.txt", "a");
    bench.write("Home/b.txt", "bb");
    bench.write("Work/c.txt", "ccc");
    const CatalogRef home = bench.catalog(bench.request("Home")), work = bench.catalog(bench.request("Work"));
    EXPECT_EQ(albums->albumAtTop("Best", &album), 0);
    // The item has neither a label nor a comment. Its place in the album has to be enough for the
    // next update to store the number of the file, by which Work can recognize it later.
    EXPECT_EQ(albums->addToAlbum(album, home->id(), {recordAt(home, "a.txt").id}), 0);
    EXPECT_EQ(bench.update(home).result, 0);
    bench.move("Home/a.txt", "Work/a.txt");
    for (const CatalogRef &catalog : {home, work})
        EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(), QStringList("Work/a.txt"));
}

TEST_F(LostAndFoundTests, AnUpdateChangesNothingIfTheWordsCannotBeKept)
{
    const QStringList letters = {"a.txt", "b.txt"};
    const CatalogRef catalog = make("Letters", letters).catalog;
    const QStringList before = shown();
    // A folder with this name keeps the program from writing its file of lost items. Both kinds of
    // update then have to fail before they remove anything.
    const QString inTheWay = bench.database.path("Shared.Database.Information/Lost and Found");
    ASSERT_TRUE(QDir().mkpath(inTheWay));
    moveAway("Letters/a.txt");
    EXPECT_NE(bench.update(catalog).result, 0);
    EXPECT_NE(VXFolderUpdater::updateFolder(VextalItem::itemWithCatalog(catalog->id())), Result::Ok);
    EXPECT_EQ(withWords(catalog, letters), letters);
    EXPECT_EQ(shown(), before);

    const quint32 letter = recordAt(catalog, "a.txt").id;
    // Clears the words while the file is missing but its item is still in the catalog. From here
    // on the item only has its place in the album to lose, so nothing else may return with the
    // file.
    ASSERT_EQ(dbSetCatalogItemLabel(catalog->id(), letter, 0), 0);
    ASSERT_EQ(dbSetCatalogItemComment(catalog->id(), letter, {}), 0);
    // rmdir() only removes empty folders, so this also checks that the failed updates have left
    // nothing in it.
    ASSERT_TRUE(QDir().rmdir(inTheWay));
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(), QStringList("Letters/b.txt"));
    restore("Letters/a.txt");
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(withWords(catalog, letters), QStringList("b.txt")) << "people have removed the others";
    EXPECT_EQ(shown(), before);
}

TEST_F(LostAndFoundTests, ItemsOfEmptyFoldersStayInAlbumsIfTheirWordsCannotBeKept)
{
    const QStringList files = {"Synced/a.txt", "b.txt"};
    const CatalogRef catalog = make("Letters", files).catalog;
    const QStringList before = shown();
    ASSERT_TRUE(QDir().mkpath(bench.database.path("Shared.Database.Information/Lost and Found")));
    moveAway("Letters/Synced/a.txt");
    // The folder Synced is empty now, and the update asks what to do with its items. Even after
    // this answer they have to stay, as their words would be lost.
    bench.answer = AlertAnswer::SecondButton; // removes the items
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    // The update of the rest succeeds, so its result is 0 and only an alert can tell about the
    // failure. The other alert is the question.
    EXPECT_EQ(bench.alerts.size(), 2) << "people are told that it failed";
    EXPECT_EQ(withWords(catalog, files), files);
    EXPECT_EQ(shown(), before);
}

TEST_F(LostAndFoundTests, ACatalogThatWasConnectedToTheWrongDiskGetsItsWordsBack)
{
    const QStringList letters = {"a.txt", "b.txt", "c.txt"};
    const CatalogRef catalog = make("Letters", letters).catalog;
    const auto connectTo = [&](const QByteArray &disk) {
        ASSERT_EQ(catalog->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
            fields.insert(CatalogField::DiskId, disk);
            return int(Result::Ok);
        }),
            0);
    };
    // Read before the catalog is connected to the other disk, because that overwrites the field.
    const QByteArray own = catalog->field(CatalogField::DiskId);
    connectTo("another disk");
    // The file is reported as gone while the catalog has the wrong disk, although it never left
    // its own. Its words are kept under that wrong connection and must still be found once the
    // right one is back.
    EXPECT_EQ(dbCatItemFilesAreGone(catalog->id(), {recordAt(catalog, "a.txt").id}), 0);
    connectTo(own);
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(withWords(catalog, letters), letters);
}
