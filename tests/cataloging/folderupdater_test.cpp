/*
 * Changes real folders behind a catalog's back and checks what VXFolderUpdater::updateFolder then
 * does to the items. Usually a test writes files with the Workbench, makes a catalog, annotates
 * items, moves or deletes files, updates, and compares paths, item IDs, labels and comments;
 * contentOf compares the result with a newly made catalog. Questions are collected in
 * m_bench.alerts and answered with m_bench.answer, which has to be set before the update.
 * beforeFolder and m_whileReading reach into a running update to cancel it or to change the disk
 * meanwhile. EditedPhoto extends the fixture with a photo that was both edited and renamed.
 */
#include "cataloging/folders/folderupdater.h"

#include "catalog/entries/itemedits.h"
#include "catalog/hooks/albums.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/modelservices.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "helper/archives/fixtures/samplearchives.h"
#include "platform/files/attributes.h"
#include "platform/system/childprocess.h"
#include "support/hangingserver.h"
#include "support/pictures.h"
#include "workbench/workbench.h"

#include <QProcess>
#include <gmock/gmock.h>

using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {
class FolderUpdater : public testing::Test {
protected:
    // An empty folder stands for the whole catalog. Otherwise it is a path as pathsOf lists it,
    // with a slash at the end, such as "a/".
    Result update(const CatalogRef &catalog, const QString &folder = {}) const
    {
        return VXFolderUpdater::updateFolder(folder.isEmpty()
                ? VextalItem::itemWithCatalog(catalog->id())
                : VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, folder).id));
    }

    Workbench m_bench;
    const ModelServices m_services;
};

// Returns names, sizes and numbers of children.
QStringList contentOf(const CatalogRef &catalog, const QString &folder = {})
{
    QStringList lines;
    for (const QString &path : pathsOf(catalog)) {
        const ItemRecord item = recordAt(catalog, path);
        // Compares text only, so a folder should be given with its slash: "a" would also let
        // "album/x" through. Files get 0 in place of their type, which says nothing about
        // children.
        if (path.startsWith(folder))
            lines << QString("%1 %2 %3").arg(path).arg(item.size()).arg(item.isFolder() ? item.type : 0);
    }
    lines.sort();
    return lines;
}
}

TEST_F(FolderUpdater, GivesTheSameResultAsANewCatalogButKeepsLabelsAndComments)
{
    const QString composed = QString::fromUtf8("caf\xC3\xA9.txt"),
                  decomposed = QString::fromUtf8("cafe\xCC\x81.txt");
    for (const QString &name :
        {QString("a/kept.txt"), "a/" + composed, QString("a/12:30 %d\n'x\".txt"), QString("a/gone.txt"),
            QString("a/old name.txt"), QString("a/deep/kept.txt"), QString("a/gone/x/y"),
            QString("a/becomes folder"), QString("a/becomes file/x"), QString("b/kept.txt")})
        m_bench.write(name);
    const CatalogRef catalog = m_bench.catalog();
    // Paths as the catalog spells them: the colon of "12:30" on the disk is a slash here. Their
    // IDs and the labels 1 to 6 are noted now and compared at the end, position by position.
    const QStringList kept = {
        "a/", "a/kept.txt", "a/12/30 %d\n'x\".txt", "a/deep/", "a/deep/kept.txt", "b/kept.txt"};
    QList<quint32> ids;
    for (int label = 1; const QString &path : kept) {
        ids << recordAt(catalog, path).id;
        annotate(catalog, path, label++);
    }

    // From here on the disk changes and the catalog doesn't. Old things have to go first:
    // "a/becomes folder" is a file until it is removed, and "a/becomes file" can't be removed
    // before its x.
    m_bench.move("a/" + composed, "a/" + decomposed);
    for (const char *name : {"a/gone.txt", "a/becomes folder", "a/becomes file/x"})
        QFile::remove(m_bench.path(name));
    QDir(m_bench.path("a/gone")).removeRecursively();
    QDir().rmdir(m_bench.path("a/becomes file"));
    m_bench.move("a/old name.txt", "a/-new name.txt");
    for (const char *name : {"a/becomes folder/z", "a/becomes file", "a/added:1", "a/.hidden",
             "a/deep/new/er/file", "a/deep/new/other", "a/empty/", "b/not asked for"})
        m_bench.write(name, "four");
    ASSERT_TRUE(QFile::link("kept.txt", m_bench.path("a/link")));

    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    // Made from the changed disk as a measure for the update. The two catalogs may spell café
    // differently, so both lists are brought to one spelling before they are compared.
    const CatalogRef fresh = m_bench.catalog();
    const auto spelledAlike = [&](QStringList lines) { return lines.replaceInStrings(decomposed, composed); };
    EXPECT_EQ(spelledAlike(contentOf(catalog, "a/")), spelledAlike(contentOf(fresh, "a/")));
    // Only a/ was asked for, so the new file in b/ has to wait for the update of the whole
    // catalog.
    EXPECT_FALSE(pathsOf(catalog).contains("b/not asked for"));
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(spelledAlike(contentOf(catalog)), spelledAlike(contentOf(fresh)));
    EXPECT_EQ(catalog->block().mNumberOfFiles, fresh->block().mNumberOfFiles);
    EXPECT_EQ(catalog->block().mNumberOfFolders, fresh->block().mNumberOfFolders);
    for (qsizetype i = 0; i < kept.size(); ++i) {
        EXPECT_EQ(recordAt(catalog, kept[i]).id, ids[i]) << qPrintable(kept[i]);
        EXPECT_EQ(annotation(catalog, kept[i]), i + 1) << qPrintable(kept[i]);
    }
    EXPECT_THAT(m_bench.alerts, IsEmpty());
}

TEST_F(FolderUpdater, AsksBeforeAnOlderCopyOfTheDiskRemovesItems)
{
    m_bench.write("trip/old.txt");
    m_bench.write("trip/new.txt");
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "trip/new.txt", 3);
    constexpr int day = 24 * 60 * 60;
    setUpdated(catalog, day); // later than the last change on this disk
    QFile::remove(m_bench.path("trip/new.txt"));
    m_bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(update(catalog, "trip/"), Result::Cancelled);
    ASSERT_EQ(m_bench.alerts.size(), 1);
    EXPECT_EQ(m_bench.alerts[0].message, Text::RemoveMissingItemsQuestion("trip"));
    EXPECT_EQ(annotation(catalog, "trip/new.txt"), 3);
    // The catalog no longer looks newer than the disk. The answer is still FirstButton, which
    // cancelled before, so Ok also shows that no question came.
    setUpdated(catalog, 0);
    EXPECT_EQ(update(catalog, "trip/"), Result::Ok);
    EXPECT_FALSE(pathsOf(catalog).contains("trip/new.txt"));
}

TEST_F(FolderUpdater, WorksWhileEditingIsForbidden)
{
    m_bench.write("gone.txt");
    const CatalogRef catalog = m_bench.catalog();
    QFile::remove(m_bench.path("gone.txt"));
    m_bench.writePhoto("new.jpg");
    // The preference is about editing by people; an update still has to add, remove and read
    // files.
    m_bench.prefer(Prefs::forbidChanges.key(), true);
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(pathsOf(catalog), QStringList("new.jpg"));
    EXPECT_TRUE(VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, "new.jpg").id)->hasMediaInfo());
}

TEST_F(FolderUpdater, RenamedAndMovedItemsKeepAllTheirValues)
{
    // Renamed folders, names and suffixes, new parent folders, and a nesting turned inside out.
    // The labels follow the order of this list and run from 1 to 7, so the eighth file, "left
    // alone/c", has label 1 again.
    const struct {
        QString before, after;
    } files[] = {
        {"trip/one", "journey/one"},
        {"trip/deep/two", "journey/deep/two"},
        {"old name.txt", "new name.txt"},
        {"photo.jpg.part", "photo.jpg"},
        {"unsorted", "2026/may/unsorted"},
        {"outer/inner/a", "inner/a"},
        {"outer/b", "inner/outer/b"},
        {"left alone/c", "sub/c"},
    };
    for (const auto &file : files)
        m_bench.write(file.before, file.before.toUtf8());
    m_bench.writePhoto("photo.jpg.part");
    m_bench.write("sub/");
    const CatalogRef catalog = m_bench.catalog();
    for (int label = 0; const auto &file : files)
        annotate(catalog, file.before, 1 + label++ % 7);
    const quint32 trip = recordAt(catalog, "trip/").id, one = recordAt(catalog, "trip/one").id;

    // Only sub/ is updated, yet the item has to come over from "left alone/", which lies outside
    // it.
    m_bench.move("left alone/c", "sub/c");
    EXPECT_EQ(update(catalog, "sub/"), Result::Ok);
    m_bench.move("trip", "journey");
    m_bench.move("old name.txt", "new name.txt");
    m_bench.move("photo.jpg.part", "photo.jpg");
    m_bench.move("unsorted", "2026/may/unsorted");
    // inner has to leave outer before outer can move into it.
    m_bench.move("outer/inner", "inner");
    m_bench.move("outer", "inner/outer");
    // The copy keeps its dates and so looks like the original. It gets the same label and comment,
    // while the item ID has to stay with journey/one.
    EXPECT_EQ(QProcess::execute("cp", {"-a", m_bench.path("journey/one"), m_bench.path("sub/one")}), 0);
    EXPECT_EQ(update(catalog), Result::Ok);

    for (int label = 0; const auto &file : files)
        EXPECT_EQ(annotation(catalog, file.after), 1 + label++ % 7) << qPrintable(file.after);
    EXPECT_EQ(annotation(catalog, "sub/one"), 1);
    EXPECT_EQ(recordAt(catalog, "journey/").id, trip);
    EXPECT_EQ(recordAt(catalog, "journey/one").id, one);
    EXPECT_EQ(
        VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, "photo.jpg").id)->mediaWidth(), 64u);
    EXPECT_EQ(contentOf(catalog), contentOf(m_bench.catalog()));
}

TEST_F(FolderUpdater, FilesThatCannotBeRecognizedKeepTheCommentsStoredWithThem)
{
    m_bench.write("letter.txt");
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "letter.txt", 1);
    QFile::remove(m_bench.path("letter.txt"));
    // Has another name and other content than letter.txt, so the update can't connect the two. The
    // comment must then come from the file's own attributes.
    m_bench.write("bank.txt", "longer");
    if (feWriteFinderComment(m_bench.path("bank.txt"), "über 1", false) != 0)
        GTEST_SKIP() << "no attributes here";
    ASSERT_EQ(update(catalog), 0);
    EXPECT_EQ(fieldAt(catalog, "bank.txt", ItemField::Comment), "über 1");
}

TEST_F(FolderUpdater, RenamedFilesKeepTheirItemsOnSharesWithoutCreationDates)
{
    // The content is the name, so the sizes are 3, 4, 5, 6, 6 and 3 bytes. Size alone therefore
    // doesn't settle which file is which.
    for (const char *name : {"a/1", "a/22", "a/333", "a/4444", "a/5555", "b/x"}) {
        m_bench.write(name, name);
        ASSERT_EQ(platform::storeCreationDate(m_bench.path(name).toUtf8(), 1000), 0); // counts as none
    }
    const CatalogRef catalog = m_bench.catalog();
    ASSERT_EQ(recordAt(catalog, "a/1").created, 0u);
    for (int label = 0; const char *name : {"a/1", "a/22", "a/333", "a/4444", "a/5555"})
        annotate(catalog, name, ++label);
    m_bench.move("a/1", "a/renamed");
    m_bench.move("a/22", "b/moved and renamed");
    m_bench.move("a/333", "b/333");
    QFile::remove(m_bench.path("a/4444")); // as large as the next one
    m_bench.move("a/5555", "a/last");
    // a/last must get label 5 from a/5555 and not label 4 from the deleted a/4444. Files that went
    // to b/ are followed although only a/ is updated.
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(catalog, "a/renamed"), 1);
    EXPECT_EQ(annotation(catalog, "b/moved and renamed"), 2);
    EXPECT_EQ(annotation(catalog, "b/333"), 3);
    EXPECT_EQ(annotation(catalog, "a/last"), 5);
}

TEST_F(FolderUpdater, RenumberedFoldersKeepTheirItemsOnSharesWithoutCreationDates)
{
    for (const char *name : {"Day 1/1", "Day 2/22", "Day 3/333", "Day 1", "Day 2", "Day 3"}) {
        if (strchr(name, '/'))
            m_bench.write(name, name);
        ASSERT_EQ(platform::storeCreationDate(m_bench.path(name).toUtf8(), 1000), 0); // counts as none
    }
    const CatalogRef catalog = m_bench.catalog();
    ASSERT_EQ(recordAt(catalog, "Day 1/").created, 0u);
    for (int label = 0; const char *name : {"Day 1/", "Day 2/", "Day 3/", "Day 1/1", "Day 2/22", "Day 3/333"})
        annotate(catalog, name, ++label);
    // Starts with the highest number so that the next name is free. Afterwards "Day 2" and "Day 3"
    // still exist but are other folders: going by the path would leave label 2 on Day 2, where
    // label 1 is right.
    m_bench.move("Day 3", "Day 4");
    m_bench.move("Day 2", "Day 3");
    m_bench.move("Day 1", "Day 2");
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_THAT(pathsOf(catalog),
        UnorderedElementsAre("Day 2/", "Day 2/1", "Day 3/", "Day 3/22", "Day 4/", "Day 4/333"));
    for (int label = 0; const char *name : {"Day 2/", "Day 3/", "Day 4/", "Day 2/1", "Day 3/22", "Day 4/333"})
        EXPECT_EQ(annotation(catalog, name), ++label) << name;
}

TEST_F(FolderUpdater, FilesThatLeftTheFolderKeepTheirItems)
{
    for (const char *name : {"a/one", "a/two", "a/gone", "a/sub/three", "b/other"})
        m_bench.write(name, name);
    const CatalogRef catalog = m_bench.catalog();
    for (int label = 0; const char *name : {"a/one", "a/two", "a/gone", "a/sub/three"})
        annotate(catalog, name, ++label);
    m_bench.move("a/one", "b/one");
    m_bench.move("a/two", "new/er/two");
    m_bench.move("a/sub/three", "b/three");
    ASSERT_TRUE(QDir().rmdir(m_bench.path("a/sub")));
    QFile::remove(m_bench.path("a/gone"));
    m_bench.write("a/stays");
    m_bench.write("b/not asked for");
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    // Moved files bring their new parents new/ and new/er/ into the catalog. "b/not asked for"
    // isn't added, as it is neither in a/ nor one of the moved files.
    EXPECT_THAT(pathsOf(catalog),
        UnorderedElementsAre(
            "a/", "a/stays", "b/", "b/other", "b/one", "b/three", "new/", "new/er/", "new/er/two"));
    EXPECT_EQ(annotation(catalog, "b/one"), 1);
    EXPECT_EQ(annotation(catalog, "new/er/two"), 2);
    EXPECT_EQ(annotation(catalog, "b/three"), 4);
}

TEST_F(FolderUpdater, FollowsFilesIntoFoldersThatWereRenamed)
{
    for (const char *name : {"a/one", "a/stays", "b/other"})
        m_bench.write(name, name);
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "a/one", 1);
    m_bench.move("b", "c");
    m_bench.move("a/one", "c/one");
    // b/ isn't part of a/, but the file can be followed to c/ only if the new name of that folder
    // is recognized too. So c/other changes its path as well.
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("a/", "a/stays", "c/", "c/one", "c/other"));
    EXPECT_EQ(annotation(catalog, "c/one"), 1);
}

TEST_F(FolderUpdater, LooksForMovedFilesOnlyWhereTheyCanBe)
{
    constexpr qint64 longAgo = 1'600'000'000;
    for (const char *name : {"a/one", "a/two", "a/three", "a/gone", "b/x", "c/deep/x", "d/x"})
        m_bench.write(name, name);
    const QStringList folders = {"a", "b", "c/deep", "c", "d"};
    // Comes after the files, because writing into a folder changes its date. With old dates
    // everywhere, a later change stands out.
    for (const QString &folder : folders)
        m_bench.setModified(folder, longAgo);
    const CatalogRef catalog = m_bench.catalog();
    for (int label = 0; const char *name : {"a/one", "a/two", "a/three", "a/gone"})
        annotate(catalog, name, ++label);
    QSet<QString> read;
    m_bench.beforeFolder([&](const QString &folder) {
        read << folder;
        return 0;
    });

    m_bench.move("a/one", "a/renamed");
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(catalog, "a/renamed"), 1);
    EXPECT_THAT(read, UnorderedElementsAre("a"));

    m_bench.move("a/two", "c/deep/two");
    QFile::remove(m_bench.path("a/gone"));
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(catalog, "c/deep/two"), 2);
    EXPECT_FALSE(pathsOf(catalog).contains("a/gone"));
    // two and gone are missing from a/, so other folders are searched. b and d still have their
    // old dates and stay closed; c is opened on the way to c/deep.
    EXPECT_THAT(read, UnorderedElementsAre("", "a", "c", "c/deep"));

    // Windows doesn't change the date of the folder here.
    m_bench.mount(R"(, "fileSystem": "fat32")");
    m_bench.move("a/three", "b/three");
    // The move gave b a new date. Once that is put back, nothing but the content of b tells of the
    // change, and on this file system the update must look there all the same.
    m_bench.setModified("b", longAgo);
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(catalog, "b/three"), 3);
}

TEST_F(FolderUpdater, AsksBeforeEmptyFoldersLoseLabelsAndComments)
{
    for (const char *file : {"synced/file", "plain/file", "kept"})
        m_bench.write(file);
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "synced/file", 5);
    QFile::remove(m_bench.path("synced/file"));
    QFile::remove(m_bench.path("plain/file"));
    // The first button keeps the items. Only synced/ causes a question: the file in plain/ had
    // neither label nor comment, so its item goes at once.
    m_bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("kept", "plain/", "synced/", "synced/file"));
    EXPECT_EQ(m_bench.alerts.size(), 1);
    // The question comes back with the next update, and now the item goes. Both folders stay
    // because they are still on the disk, just empty.
    m_bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("kept", "plain/", "synced/"));
}

TEST_F(FolderUpdater, AsksBeforeItUsesABackupEvenIfPeopleHaveLetItsFilesBeChanged)
{
    m_bench.write("a/kept");
    m_bench.write("a/not in the backup");
    m_bench.mount(R"(, "uuid": "of the disk")");
    const CatalogRef catalog = m_bench.catalog();
    const QStringList everything = pathsOf(catalog);
    QFile::remove(m_bench.path("a/not in the backup"));
    m_bench.mount(R"(, "uuid": "of the backup")");
    soMountOrUnmountHappened();
    // The volume counts as certain from here on, but the update still has to ask before it goes by
    // a backup that lacks a file. The first button cancels it.
    EXPECT_TRUE(volumeIsCertain(catalog->id(), true));
    m_bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(update(catalog, "a/"), Result::Cancelled);
    EXPECT_EQ(m_bench.alerts.size(), 2);
    EXPECT_EQ(pathsOf(catalog), everything);
}

TEST_F(FolderUpdater, AsksBeforePhotosOfEmptyFoldersLeaveTheirAlbums)
{
    // Says that one item is in the album "Best". Its ID is known only after cataloging, so it is
    // filled in later and read when albumsByItem is called.
    struct OneAlbum : Albums {
        QMultiHash<quint32, QString> albumsByItem(quint32) override { return {{item, "Best"}}; }
        quint32 item = 0;
    };
    for (const char *file : {"synced/file", "kept"})
        m_bench.write(file);
    const CatalogRef catalog = m_bench.catalog();
    Installed<OneAlbum> albums;
    albums->item = recordAt(catalog, "synced/file").id;
    QFile::remove(m_bench.path("synced/file"));
    m_bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("kept", "synced/", "synced/file"));
    EXPECT_EQ(m_bench.alerts.size(), 1);
    // The general update asks as well, and the photo's item has to survive that too.
    EXPECT_EQ(m_bench.update(catalog, false).result, 0);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("kept", "synced/", "synced/file"));
    EXPECT_EQ(m_bench.alerts.size(), 2);
}

TEST_F(FolderUpdater, DoesNotAskAboutAFolderWhoseSubfolderWasMoved)
{
    for (const char *file : {"trip/best/file", "kept"})
        m_bench.write(file);
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "trip/best/file", 5);
    // trip/ is now as empty as a folder that has lost its files, but its file is found again in
    // best/. No label is in danger, so there is nothing to ask.
    m_bench.move("trip/best", "best");
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("best/", "best/file", "kept", "trip/"));
    EXPECT_EQ(annotation(catalog, "best/file"), 5);
    EXPECT_THAT(m_bench.alerts, IsEmpty());
}

TEST_F(FolderUpdater, AsksBeforeItRemovesRenamedFilesThatLookTheSame)
{
    const QStringList names = {"1.adf", "2.adf", "3.adf", "21.adf"};
    m_bench.writeAlike(names);
    const CatalogRef catalog = m_bench.catalog();
    for (int label = 0; const QString &name : names)
        annotate(catalog, name, ++label);
    // Three names are new and three go, and the files look alike, so only the names can help. They
    // connect 1.adf with "Amiga 1.adf"; nothing in "Games" or "Tools" tells which of them was
    // 2.adf or 3.adf.
    m_bench.writeAlike({"Amiga 1.adf", "Games.adf", "Tools.adf"});
    for (const char *name : {"1.adf", "2.adf", "3.adf"})
        QFile::remove(m_bench.path(name));
    m_bench.answer = AlertAnswer::FirstButton;
    // The second round updates again with nothing changed on the disk: the items that were kept
    // must still be there, and people must not be asked twice.
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(update(catalog), Result::Ok);
        EXPECT_EQ(annotation(catalog, "Amiga 1.adf"), 1);
        EXPECT_THAT(pathsOf(catalog),
            UnorderedElementsAre("2.adf", "21.adf", "3.adf", "Amiga 1.adf", "Games.adf", "Tools.adf"));
        EXPECT_EQ(annotation(catalog, "2.adf"), 2);
    }
    EXPECT_EQ(m_bench.alerts.size(), 1);
    m_bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(m_bench.update(catalog, false).result, 0);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("21.adf", "Amiga 1.adf", "Games.adf", "Tools.adf"));
}

TEST_F(FolderUpdater, KeepsFoldersThatPeopleMovedToAnotherDisk)
{
    m_bench.write("a/2019/lake.txt");
    const CatalogRef catalog = m_bench.catalog();
    const QStringList before = pathsOf(catalog);
    m_bench.move("a/2019", "../new disk/2019");
    // The link shows that the folder was moved and not deleted. It is enough to keep the items of
    // a/2019.
    ASSERT_TRUE(QFile::link(m_bench.path("../new disk/2019"), m_bench.path("a/2019")));
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_EQ(pathsOf(catalog), before);
}

TEST_F(FolderUpdater, DistinguishesTwoSpellingsOfAFolder)
{
    const QString composed = QString::fromUtf8("caf\xC3\xA9/"),
                  decomposed = QString::fromUtf8("cafe\xCC\x81/");
    for (const auto &[stays, goes] : {std::pair(composed, decomposed), std::pair(decomposed, composed)}) {
        m_bench.write(stays + "one");
        m_bench.write(goes + "two");
        const CatalogRef catalog = m_bench.catalog();
        QDir(m_bench.path(goes)).removeRecursively();
        EXPECT_EQ(update(catalog), Result::Ok);
        EXPECT_EQ(pathsOf(catalog), QStringList({stays, stays + "one"}));
    }
}

TEST_F(FolderUpdater, FindsFoldersOnTheSystemVolume)
{
    // Keeps cataloging from putting an ID file into the real root folder of this computer.
    m_bench.prefer(Prefs::noDeviceIDFile.key(), true);
    m_bench.volumes.write(
        R"([{"mountPath": "/", "name": "System", "totalBytes": 5000000, "birth": 1500000030}])");
    catSettingsBlock request;
    request.sourcePath = "/";
    setupCatalogingPrefs(request);
    request.depth = 1; // fast, and leaves nothing for the update to do
    EXPECT_EQ(update(m_bench.catalog(request), "usr/"), Result::Ok);
}

TEST_F(FolderUpdater, LeavesItemsAloneThatTheCatalogShowsDifferently)
{
    // Here the catalog differs from the folder on purpose: a member inside an archive, a package
    // without its contents, an item renamed only in the catalog, and numbered pictures gathered
    // into sequences. An update must not take these differences for changes on the disk.
    m_bench.write("in.zip", zipOf({{"member", "1"}}));
    m_bench.write("Tool.app/Contents/file");
    m_bench.write("renamed here");
    for (int frame = 1; frame <= 8; ++frame)
        m_bench.write(QString("shot%1.dpx").arg(frame, 4, 10, QChar('0')));
    for (int minute = 31; minute <= 37; ++minute)
        m_bench.write(QString("10:%1:00.dpx").arg(minute));
    catSettingsBlock request = m_bench.request();
    request.zipArchives = request.detectFileSequences = request.ignorePackageContents = true;
    const CatalogRef catalog = m_bench.catalog(request);
    ASSERT_EQ(
        dbSetCatalogItemName(catalog->id(), recordAt(catalog, "renamed here").id, "new name", false), 0);
    const QStringList before = pathsOf(catalog);
    ASSERT_TRUE(before.contains("in.zip/member"));
    // The seven pictures from 10:31:00 to 10:37:00 have to form a single item, whose name contains
    // the range that begins with 31.
    const QStringList lapses = before.filter("[31");
    ASSERT_EQ(lapses.size(), 1);
    const auto lapse = [&] { return recordAt(catalog, lapses[0]).id; };
    const quint32 lapseBefore = lapse();
    ASSERT_NE(lapseBefore, 0);

    // Leaves two of the eight frames. The paths must stay the same, so the sequence keeps its item
    // as long as some of its files exist.
    for (int frame = 3; frame <= 8; ++frame)
        QFile::remove(m_bench.path(QString("shot%1.dpx").arg(frame, 4, 10, QChar('0'))));
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(pathsOf(catalog), before);
    EXPECT_EQ(lapse(), lapseBefore);
    // The contents of packages were ignored when the catalog was made, so the update refuses to
    // open one and says so with a result of its own.
    EXPECT_EQ(update(catalog, "Tool.app/"), VXFolderUpdater::FolderStaysClosed);
    EXPECT_EQ(pathsOf(catalog), before);

    // Now the last frames and the archive go, and with them both sequences and the member of
    // in.zip. The renamed item stays under the name it has in the catalog.
    for (int frame = 1; frame <= 2; ++frame)
        QFile::remove(m_bench.path(QString("shot%1.dpx").arg(frame, 4, 10, QChar('0'))));
    for (int minute = 31; minute <= 37; ++minute)
        QFile::remove(m_bench.path(QString("10:%1:00.dpx").arg(minute)));
    QFile::remove(m_bench.path("in.zip"));
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("Tool.app/", "new name"));
}

TEST_F(FolderUpdater, KeepsDocumentsEvenIfTheirTextIsNoLongerRead)
{
    m_bench.write("letter.rtfd/TXT.rtf", "{\\rtf1 Hello}");
    catSettingsBlock request = m_bench.request();
    request.textPreviews = true;
    const CatalogRef catalog = m_bench.catalog(request);
    ASSERT_EQ(pathsOf(catalog), QStringList("letter.rtfd"));
    annotate(catalog, "letter.rtfd", 3);

    request.textPreviews = false;
    // updateFolder gets only an item, so its settings have to come from the catalog. letter.rtfd
    // is a folder on the disk, and without text previews it could pass for an ordinary one, which
    // would cost the document its item and label.
    ASSERT_EQ(catalog->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
        fields.insert(CatalogField::Settings, request.encode());
        return 0;
    }),
        0);
    EXPECT_EQ(update(catalog), Result::Ok);
    ASSERT_EQ(pathsOf(catalog), QStringList("letter.rtfd"));
    EXPECT_EQ(annotation(catalog, "letter.rtfd"), 3);
}

TEST_F(FolderUpdater, NewPhotosAreReadAndGetTheirThumbnailsWithTheNextUpdate)
{
    m_bench.writePhoto("a/old.jpg");
    const CatalogRef catalog = m_bench.catalog();
    m_bench.writePhoto("a/new.jpg", 80);
    m_bench.write("a/damaged.jpg", "no picture");
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_THAT(m_bench.alerts, IsEmpty());
    EXPECT_EQ(
        VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, "a/new.jpg").id)->mediaWidth(), 80u);
    // The folder update reads the width of the picture but leaves the thumbnail to the general
    // update below. After that, new.jpg is complete and must not be opened again.
    EXPECT_TRUE(thumbnailAt(catalog, "a/new.jpg").isEmpty());

    ASSERT_EQ(m_bench.update(catalog).result, 0);
    EXPECT_FALSE(thumbnailAt(catalog, "a/new.jpg").isEmpty());
    EXPECT_FALSE(openedByUpdate(m_bench, catalog).contains("new.jpg"));
}

TEST_F(FolderUpdater, DocumentsThatWereEditedAndRenamedHaveTheirNewSize)
{
    m_bench.write("a/letter.txt", "short");
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "a/letter.txt", 2);
    m_bench.move("a/letter.txt", "a/final.txt");
    // Grows from 5 to 11 bytes, so a size left over from the old item would show in contentOf.
    m_bench.write("a/final.txt", "much longer");
    if (feWriteFinderComment(m_bench.path("a/final.txt"), "über 2", false) != 0)
        GTEST_SKIP() << "no attributes here";
    EXPECT_EQ(update(catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(catalog, "a/final.txt"), 2);
    EXPECT_EQ(contentOf(catalog), contentOf(m_bench.catalog()));
}

// It would take long on a server.
TEST_F(FolderUpdater, DoesNotReadEditedFilesBecauseOthersAreNew)
{
    m_bench.writePhoto("edited.jpg");
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "edited.jpg", 3);
    const quint64 size = recordAt(catalog, "edited.jpg").size();
    // The name stays and the content changes. new.jpg gives the update a reason to read files, but
    // this one must not be read along with it and so keeps its old size in the catalog.
    m_bench.writePhoto("edited.jpg", 100);
    m_bench.writePhoto("new.jpg", 80);
    ASSERT_NE(QFileInfo(m_bench.path("edited.jpg")).size(), size);
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(recordAt(catalog, "edited.jpg").size(), size);
    EXPECT_EQ(annotation(catalog, "edited.jpg"), 3);
}

// The photo "a/1.jpg" has a label and a comment, and exiftool changes it before it gets another name.
class EditedPhoto : public FolderUpdater {
protected:
    // The order matters: the photo has its dates before it is cataloged, while the artist and the
    // new name come after that, so the catalog knows neither. a/3.jpg is a new file too, but with
    // the same content as a/2.jpg.
    void SetUp() override
    {
        m_bench.writePhoto("a/1.jpg");
        m_bench.writePhoto("a/2.jpg", 80);
        run("exiftool -q -overwrite_original -AllDates='2024:05:17 09:30:11' a/1.jpg");
        m_catalog = m_bench.catalog();
        annotate(m_catalog, "a/1.jpg", 3);
        // Calls m_whileReading as soon as the progress has a maximum, which is taken as the sign
        // that files are being read. std::exchange empties it before the call, so a progress
        // change caused by the function itself, for example by cancelling, can't start it again.
        Notifications::center().observe(Notify::ModalProgressChanged, &m_observer, [this] {
            const bool isReading = VXModalProgress::sharedProgress().state().maximum > 0;
            if (const auto act = isReading ? std::exchange(m_whileReading, {}) : nullptr)
                act();
        });
        run("exiftool -q -overwrite_original -Artist=Somebody a/1.jpg; mv a/1.jpg a/Lake.jpg; cp a/2.jpg "
            "a/3.jpg");
    }
    void run(const QByteArray &script) const
    {
        // The folder is passed as $0 and not as part of the script, so its path needs no escaping.
        // With -e, a failing command ends the script and shows in the exit code.
        const QStringList arguments = {"-ec", "cd \"$0\"; " + script, m_bench.path()};
        ASSERT_EQ(platform::runChild("bash", arguments, 30'000).exitCode, 0);
    }

    void addLargePictures() const // so that reading them takes a moment
    {
        QImage large(4000, 3000, QImage::Format_Grayscale8);
        large.fill(Qt::gray);
        const QByteArray content = savedAs(large, "png");
        for (int number = 0; number < 40; ++number)
            m_bench.write(QString("a/new %1.png").arg(number), content);
    }

    std::function<void()> m_whileReading; // called once, while an update reads new files
    CatalogRef m_catalog;
    QObject m_observer;
};

TEST_F(EditedPhoto, KeepsItsItemUnderAnotherName)
{
    const quint32 item = recordAt(m_catalog, "a/1.jpg").id;
    const QByteArray thumbnail = thumbnailAt(m_catalog, "a/1.jpg");
    QSet<quint32> announced;
    Notifications::center().observe(Notify::MetadataChanged, &m_observer,
        [&](const pmrToken &changed) { announced << changed.catItemID; });
    EXPECT_EQ(update(m_catalog, "a/"), Result::Ok);
    EXPECT_TRUE(announced.contains(item));
    EXPECT_THAT(pathsOf(m_catalog), UnorderedElementsAre("a/", "a/2.jpg", "a/3.jpg", "a/Lake.jpg"));
    EXPECT_EQ(recordAt(m_catalog, "a/Lake.jpg").id, item);
    EXPECT_EQ(annotation(m_catalog, "a/Lake.jpg"), 3);
    // The item keeps the thumbnail it had, while the Exif data comes from the edited file.
    EXPECT_EQ(thumbnailAt(m_catalog, "a/Lake.jpg"), thumbnail);
    EXPECT_TRUE(fieldAt(m_catalog, "a/Lake.jpg", ItemField::Exif).contains("Somebody"));
    EXPECT_EQ(contentOf(m_catalog), contentOf(m_bench.catalog()));
}

TEST_F(EditedPhoto, StaysInTheCatalogUntilAllNewFilesWereRead)
{
    const QStringList before = pathsOf(m_catalog);
    addLargePictures();
    // a/1.jpg is gone from the disk by now, but its item must stay until the update has read the
    // new files and can connect one of them with it.
    m_whileReading = [] { VXModalProgress::sharedProgress().cancelTheProgress(); };
    EXPECT_EQ(update(m_catalog, "a/"), Result::Cancelled);
    EXPECT_EQ(pathsOf(m_catalog), before);

    const QString away = m_bench.path() + " away";
    // Puts an empty folder in the place of the volume, as if the disk had been pulled out.
    // Everything seems to be deleted there, so the update has to notice the exchange instead of
    // believing it.
    m_whileReading = [&] {
        EXPECT_TRUE(QDir().rename(m_bench.path(), away) && QDir().mkdir(m_bench.path()));
    };
    EXPECT_EQ(update(m_catalog, "a/"), Result::NoSuchVolume);
    EXPECT_EQ(pathsOf(m_catalog), before);
    ASSERT_TRUE(QDir().rmdir(m_bench.path()) && QDir().rename(away, m_bench.path()));

    EXPECT_EQ(update(m_catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(m_catalog, "a/Lake.jpg"), 3);
}

TEST_F(EditedPhoto, StaysInTheCatalogIfPeopleStopWhileTheServerHangs)
{
    using namespace std::chrono_literals;
    constexpr auto untilAnswer = 20s;
    const QStringList before = pathsOf(m_catalog);
    addLargePictures();
    std::optional<HangingServer> server;
    // The server hangs only once reading has begun, and the cancel follows 0.3 seconds later. The
    // answer would take 20 seconds, so an update that returns before that didn't wait for it.
    m_whileReading = [&] {
        server.emplace();
        server->answerAfter(untilAnswer);
        RunLoop::after(
            0.3, &m_observer, [] { VXModalProgress::sharedProgress().cancelTheProgress(); },
            RunLoop::During::Always);
    };
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(update(m_catalog, "a/"), Result::Cancelled);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, untilAnswer);
    ASSERT_TRUE(server);
    server.reset(); // now the answer arrives
    EXPECT_EQ(pathsOf(m_catalog), before);
    EXPECT_EQ(update(m_catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(m_catalog, "a/Lake.jpg"), 3);
}

TEST_F(EditedPhoto, KeepsItsItemIfItIsRenamedAgainWhileNewFilesAreRead)
{
    m_bench.move("a/Lake.jpg", "a/read last.jpg");
    addLargePictures();
    m_whileReading = [this] { m_bench.move("a/read last.jpg", "a/Sea.jpg"); };
    EXPECT_EQ(update(m_catalog, "a/"), Result::Ok);
    // The first update met the photo under a name that was gone a moment later. It must not lose
    // the label, so that this one can connect the item with Sea.jpg.
    EXPECT_EQ(update(m_catalog, "a/"), Result::Ok);
    EXPECT_EQ(annotation(m_catalog, "a/Sea.jpg"), 3);
    EXPECT_EQ(contentOf(m_catalog), contentOf(m_bench.catalog()));
}

TEST_F(FolderUpdater, FindsFilesThatAreMovedWhileFoldersAreComparedNextTime)
{
    for (const char *name : {"a/moved", "a/stays", "b/gone", "b/stays"})
        m_bench.write(name, name);
    const CatalogRef catalog = m_bench.catalog();
    annotate(catalog, "a/moved", 1);
    annotate(catalog, "b/gone", 2);
    QFile::remove(m_bench.path("b/gone")); // so folders are compared again
    int reads = 0;
    m_bench.beforeFolder([&](const QString &folder) {
        // Moves the file at the second reading of a/, to a place that was read before without it,
        // so this update sees it nowhere. The item has to stay at a/moved and go to the new place
        // with the next update.
        if (folder == "a" && ++reads == 2)
            m_bench.move("a/moved", "moved"); // the top folder was read before
        return 0;
    });
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(annotation(catalog, "a/moved"), 1);
    m_bench.beforeFolder({});
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(annotation(catalog, "moved"), 1);
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("a/", "a/stays", "b/", "b/stays", "moved"));
}

TEST_F(FolderUpdater, DeletesNothingUnlessItIsCertainlyGone)
{
    m_bench.write("bad/file");
    m_bench.write("good/file");
    m_bench.write("good/gone");
    const CatalogRef catalog = m_bench.catalog();
    const QStringList before = pathsOf(catalog);
    QFile::remove(m_bench.path("good/gone"));

    // Stops the update at the first folder. good/gone really is gone, but a cancelled update must
    // not remove even that.
    m_bench.beforeFolder([](const QString &) {
        RunLoop::onMain([] { VXModalProgress::sharedProgress().cancelTheProgress(); }, true);
        return 0;
    });
    EXPECT_EQ(update(catalog), Result::Cancelled);
    EXPECT_EQ(pathsOf(catalog), before);

    m_bench.beforeFolder([this](const QString &folder) { // like when the medium is pulled out in the middle
        // From here on the volume's path leads to an empty folder, so what is still to be read
        // seems to be gone. Nothing may be deleted because of that, and the result names the
        // missing volume.
        if (folder == "good" && QDir().rename(m_bench.path(), m_bench.path() + " away"))
            QDir().mkdir(m_bench.path());
        return 0;
    });
    EXPECT_EQ(update(catalog), Result::NoSuchVolume);
    EXPECT_EQ(pathsOf(catalog), before);
    ASSERT_TRUE(QDir().rmdir(m_bench.path()) && QDir().rename(m_bench.path() + " away", m_bench.path()));

    // Nothing can be known about the content of bad/, so its file stays, while good/gone is
    // removed in the same update.
    m_bench.beforeFolder([](const QString &folder) { return folder == "bad" ? EACCES : 0; });
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(pathsOf(catalog), QStringList({"bad/", "bad/file", "good/", "good/file"}));
    EXPECT_EQ(m_bench.alerts.size(), 1); // reports the unreadable folder
    m_bench.write("lost+found/");
    m_bench.beforeFolder([](const QString &folder) { return folder == "lost+found" ? EACCES : 0; });
    EXPECT_EQ(update(catalog), Result::Ok);
    EXPECT_EQ(m_bench.alerts.size(), 1) << "only the system can read this one";
    // Lets the next update take lost+found out of the catalog, so that the later steps deal with
    // bad/ and good/ only.
    QDir().rmdir(m_bench.path("lost+found"));
    EXPECT_EQ(update(catalog), Result::Ok);
    m_bench.beforeFolder({});

    {
        const CatalogInUse updating(catalog, CatalogUse::Update);
        EXPECT_EQ(update(catalog), Result::UpdateRunning);
    }
    // This was the last file in good/. With the updated folder itself empty, the first button
    // cancels the update and the item stays; the second lets it go.
    QFile::remove(m_bench.path("good/file"));
    m_bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(update(catalog, "good/"), Result::Cancelled);
    EXPECT_EQ(m_bench.alerts.size(), 2);
    EXPECT_TRUE(pathsOf(catalog).contains("good/file"));
    m_bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(update(catalog, "good/"), Result::Ok);
    EXPECT_FALSE(pathsOf(catalog).contains("good/file"));

    QDir().rmdir(m_bench.path("good"));
    EXPECT_EQ(update(catalog, "good/"), VXFolderUpdater::FolderIsNotOnDisk);
    // The link must not be followed, or the items of good/ would be exchanged for those of bad/.
    ASSERT_TRUE(QFile::link("bad", m_bench.path("good")));
    EXPECT_EQ(update(catalog, "good/"), VXFolderUpdater::FolderIsNotOnDisk);
}
