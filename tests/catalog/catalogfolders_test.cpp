/*
 * Runs the library's folder operations on a real directory tree and compares their results, the
 * files on disk and the notifications sent. Each test starts from the same arrangement of catalogs
 * at the top level, in Disks and in Disks/Old, with disks and old as the folder IDs. Calls name a
 * folder by its ID, and 0 stands for the top level, so an ID has to stay valid while the path
 * behind it changes. Some edits are left unsaved before an operation, to show that they reach the
 * file at its new place.
 */
#include "arrangeddatabase.h"

#include "catalog/library/catalogactions.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderdata.h"
#include "catalog/library/folderinformation.h"
#include "core/files/fileengine.h"
#include "support/faultydisk.h"

using testing::ElementsAre;

namespace {
using Folders = ArrangedDatabase;

// Builds the expected text for one folder, so heard("5", 7) is "5 cCaF 7". Here 6 follows a
// creation, 5 a move and 4 a deletion.
QString heard(const char *notification, quint32 folder)
{
    return QString("%1 cCaF %2").arg(notification).arg(folder);
}
}

TEST_F(Folders, GetUnusedNamesAndStayInsideTheDatabase)
{
    const quint32 second = lsCreateNewCatalogFolder(0, "Disks");
    EXPECT_EQ(lsGetCatFolderPath(second), test.path("Disks 1"));
    EXPECT_THAT(announcements.taken(), ElementsAre(heard("6", second)));
    // The slash and the dots at both ends each become a dash, so "../.." turns into the plain name
    // "-.-.-" and can't lead out of Old.
    const quint32 up = lsCreateNewCatalogFolder(old, "../..");
    EXPECT_TRUE(QDir(test.path("Disks/Old/-.-.-")).exists());
    // "Disks" was taken and got a number, but this name is refused outright, with 0 as the ID.
    EXPECT_EQ(lsCreateNewCatalogFolder(0, "Shared.Database.Information"), 0u);
    EXPECT_EQ(lsCreateNewCatalogFolder(9999999, "in nothing"), 0u);

    std::vector<quint32> walk;
    // The walk begins and ends with 0. It doesn't follow the tree: up lies inside old, yet comes
    // after second.
    for (quint32 id = lsGetNextFolderID(0); id != 0; id = lsGetNextFolderID(id))
        walk.push_back(id);
    EXPECT_THAT(walk, ElementsAre(disks, old, second, up));

    // The directory vanishes without a sync, so the ID is still known and the failure has to come
    // from the disk.
    QDir(test.path("Disks")).removeRecursively();
    Result error;
    EXPECT_EQ(lsCreateNewCatalogFolder(disks, "New", &error), 0u);
    EXPECT_EQ(error, ENOENT);
}

TEST_F(Folders, AreRenamedWithTheirContents)
{
    test.makeFolder("Empty");
    EXPECT_EQ(dbSetCatalogFolderName(disks, "Empty"), Result::FileExistsAlready);
    EXPECT_EQ(dbSetCatalogFolderName(disks, "Shared.Database.Information"), Result::FileExistsAlready);
    EXPECT_EQ(dbSetCatalogFolderName(9999999, "unknown"), 13);
    // The edit exists only in memory while a folder two levels above the file is renamed. The save
    // afterwards must use the new path.
    ASSERT_EQ(setComment(two, "readme.txt", "unsaved"), 0);
    ASSERT_EQ(dbSetCatalogFolderName(disks, "Media"), 0);
    ASSERT_EQ(lsSaveOneCatalog(two->id()), 0);
    EXPECT_EQ(comment(fromFile(test.path("Media/Old/two.tavrolind7")), "readme.txt"), "unsaved");
}

TEST_F(Folders, AreMovedButNeverIntoThemselvesOrOverAnother)
{
    test.makeFolder("Old");
    EXPECT_EQ(lsMoveCatFolder(disks, old, NameClash::NewName), Result::BadParameter);
    EXPECT_EQ(lsMoveCatFolder(old, 0, NameClash::Refuse), Result::FileExists);
    // Folders aren't replaced even in this mode. Only NewName gets past the clash, and Old becomes
    // "Old 1".
    EXPECT_EQ(lsMoveCatFolder(old, 0, NameClash::Replace), Result::FileExists);
    ASSERT_EQ(lsMoveCatFolder(old, 0, NameClash::NewName), 0);
    EXPECT_THAT(announcements.taken(), ElementsAre(heard("5", old)));
    EXPECT_EQ(catalog("Old 1/two.tavrolind7"), two);
    EXPECT_THAT(filesIn("Old 1"), ElementsAre("two.tavrolind7"));
}

TEST_F(Folders, GoToTheTrashOnlyWithoutOtherFilesAndRunningUpdates)
{
    ASSERT_EQ(feSaveFile(test.path("Disks/Old/letter.txt"), "Dear"), 0);
    EXPECT_EQ(lsKillCatFolder(disks), Result::Failed);
    QString other;
    EXPECT_TRUE(lsCountForeignItems(test.path("Disks"), &other));
    EXPECT_EQ(other, test.path("Disks/Old/letter.txt"));
    // Under its new name the same file no longer blocks the deletion. Its content is still "Dear",
    // so the name alone decides.
    ASSERT_TRUE(QFile::rename(test.path("Disks/Old/letter.txt"), test.path("Disks/Old/Folder.PNG")));
    {
        const CatalogInUse update(two, CatalogUse::Update);
        EXPECT_EQ(lsKillCatFolder(disks), EBUSY);
    }
    // Deleting the top level reports success but must leave all five entries in place.
    EXPECT_EQ(lsKillCatFolder(0), 0);
    EXPECT_EQ(test.contents().size(), 5);

    ASSERT_EQ(setComment(two, "readme.txt", "last words"), 0);
    ASSERT_EQ(lsKillCatFolder(disks), 0);
    EXPECT_EQ(test.contents().size(), 1);
    // The filter drops the notifications about catalogs. Inner folders are announced before the
    // one that holds them.
    EXPECT_THAT(announcements.taken().filter("cCaF"), ElementsAre(heard("4", old), heard("4", disks)));
    EXPECT_EQ(comment(fromFile(trash() + "/files/Disks/Old/two.tavrolind7"), "readme.txt"), "last words");
}

TEST_F(Folders, BehindALinkAreRenamedThereButMovingAndDeletingAffectOnlyTheLink)
{
    test.make("../Far/three.tavrolind7");
    ASSERT_TRUE(QFile::link("../Far", test.path("link")));
    test.sync();
    // The folder goes by the name of the link's target, not by "link".
    const quint32 far = dbFindCatFolderByName("Far");
    ASSERT_EQ(lsRenameCatFolder(far, "Near"), 0);
    // The ID must still lead to the folder after a restart, although the target was renamed.
    test.quit();
    test.open();
    ASSERT_EQ(lsMoveCatFolder(far, disks, NameClash::Refuse), 0);
    // The link was made with a relative target. One level deeper, "../Near" would point into the
    // database, so the move has to adapt it.
    EXPECT_EQ(QFile::symLinkTarget(test.path("Disks/link")), test.path("../Near"));
    ASSERT_EQ(lsKillCatFolder(far), 0);
    EXPECT_FALSE(QFileInfo(test.path("Disks/link")).isSymLink());
    EXPECT_TRUE(feFileExists(test.path("../Near/three.tavrolind7")));
}

TEST_F(Folders, KeepAnyCommentAndStoreAShortOneForOlderVersions)
{
    const struct {
        QString comment;
        QByteArray forOlderPrograms;
    } cases[] = {{QString(300, 'c'), QByteArray(255, 'c')}, {"Łazy", "?azy"}, {"Zürich", "Z\x9frich"}};
    for (const auto &[comment, forOlderPrograms] : cases) {
        ASSERT_EQ(dbSetCatalogFolderComment(disks, comment), 0);
        EXPECT_EQ(dbGetCatalogFolderString(disks, FolderString::Comment), comment);
        QByteArray bytes;
        ASSERT_EQ(feLoadFile(lsGetCatFolderPath(disks) + "/Pellimor Folder Info", &bytes), 0);
        // The whole file yields the full comment, while its first FolderInformation::size bytes,
        // read alone, yield the short one: at most 255 bytes, with "?" for letters that MacRoman
        // lacks.
        EXPECT_EQ(unpackedFolderComment(FolderInformation::decode(bytes)->comment), comment);
        EXPECT_EQ(FolderInformation::decode(bytes.first(FolderInformation::size))->comment, forOlderPrograms);
    }
}

// The server of a share that is mounted "soft" stops answering, and the kernel gives up.
TEST_F(Folders, KeepANewLabelUntilItCanBeSaved)
{
    const auto stored = [&] { return FolderInformation::read(lsGetCatFolderPath(disks)).value(); };
    ASSERT_EQ(dbSetCatFolderLabel(disks, 2), 0);
    {
        FaultyDisk disk;
        disk.failAt = 1;
        disk.error = ETIMEDOUT;
        disk.dies = true;
        // The call reports success although nothing reached the disk, because the label is kept
        // for a later attempt.
        EXPECT_EQ(dbSetCatFolderLabel(disks, 5), 0);
    }
    EXPECT_EQ(stored().label, 2);
    // Reading the folders again finds the old 2 in the file, which must not displace the waiting
    // 5.
    test.sync();
    EXPECT_EQ(dbGetCatFolderLabel(disks), 5);
    ASSERT_EQ(feSaveFile(lsGetCatFolderPath(disks) + "/Pellimor Folder Info",
                  FolderInformation{2, 0, "theirs", 0}.encode()),
        0);
    // The late save merges: the label set here wins, but the comment written meanwhile stays.
    lsSaveFolderInfos();
    EXPECT_EQ(stored().label, 5);
    EXPECT_EQ(stored().comment, "theirs");
}

TEST_F(Folders, NeverOverwriteALabelOrCommentFromAnotherComputer)
{
    const auto othersWrite = [&](qint16 label, const QByteArray &comment) {
        return feSaveFile(lsGetCatFolderPath(disks) + "/Pellimor Folder Info",
            FolderInformation{label, 0, comment, 0}.encode());
    };
    const auto stored = [&] { return FolderInformation::read(lsGetCatFolderPath(disks)).value(); };
    ASSERT_EQ(othersWrite(7, ""), 0);
    ASSERT_EQ(dbSetCatalogFolderComment(disks, QString(300, 'c')), 0);
    EXPECT_EQ(stored().label, 7);
    EXPECT_EQ(stored().comment, QByteArray(300, 'c'));

    ASSERT_EQ(othersWrite(7, "theirs"), 0);
    ASSERT_EQ(dbSetCatFolderLabel(disks, 2), 0);
    EXPECT_EQ(stored().comment, "theirs");

    ASSERT_EQ(lsRenameCatFolder(disks, "Media"), 0);
    // The label 2 has been saved already, so nothing is waiting and this call must not write it
    // over the 4.
    ASSERT_EQ(othersWrite(4, "later"), 0);
    lsSaveFolderInfos();
    EXPECT_EQ(stored().label, 4);
}
