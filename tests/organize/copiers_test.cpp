#include "catalogedvolume.h"

#include "catalog/changes/itemjob.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/library/catalogdata.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/multiprogress.h"
#include "core/files/fileengine.h"
#include "core/files/trash.h"
#include "core/text/common.texts.h"
#include "metadata/xmp/xmpsidecar.h"
#include "organize/copying/copyfileasync.h"
#include "organize/copying/copynames.h"
#include "organize/copying/filecopymanager.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"
#include "support/alertanswers.h"
#include "support/faultydisk.h"
#include "support/heardinpassing.h"
#include "support/otherfilesystem.h"

#include <QTest>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
class Copiers : public OnCatalogedVolume {
protected:
    Copiers() { makeCatalog({"a.jpg", "a.xmp", "a.jpg.phos", "b.txt", "c.txt", "Rome/d.txt"}); }

    static void waitUntilIdle()
    {
        EXPECT_TRUE(QTest::qWaitFor([] { return multiProgressGetProcessCount() == 0; }, 60'000));
    }

    void copy(const QStringList &paths)
    {
        manager.copyFiles(items(paths), target.path());
        waitUntilIdle();
    }

    void put(const QString &name) { EXPECT_EQ(feSaveFile(target.filePath(name), "old"), 0); }

    QStringList arrived() const // "name=content"
    {
        QStringList files;
        for (const QString &name :
            QDir(target.path())
                .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name)) {
            QByteArray content;
            feLoadFile(target.filePath(name), &content);
            files << name + '=' + content;
        }
        return files;
    }

    TavFileCopyManager &manager = TavFileCopyManager::singleton();
    const QTemporaryDir target;
};

struct WithoutTrash : platform::FileLayer {
    int rename(const char *from, const char *to, unsigned flags) override
    {
        errno = EACCES;
        return QByteArrayView(to).contains("Trash") ? -1 : FileLayer::rename(from, to, flags);
    }
};
}

TEST_F(Copiers, APhotoIsCopiedWithItsSidecarsAndAttributes)
{
    const bool hasAttributes = platform::writeAttribute(bench.path("a.jpg").toUtf8(), "user.tag", "red") == 0;
    const Installed<HeardInPassing> heard;
    copy({"a.jpg", "a.xmp"});
    EXPECT_THAT(arrived(), ElementsAre("a.jpg=a.jpg", "a.jpg.phos=a.jpg.phos", "a.xmp=a.xmp"));
    QCoreApplication::processEvents();
    EXPECT_THAT(
        heard->texts, ElementsAre("One item was copied to " + QFileInfo(target.path()).fileName() + '.'));
    EXPECT_THAT(messages(), IsEmpty());
    EXPECT_EQ(platform::readAttribute(target.filePath("a.jpg").toUtf8(), "user.tag") == "red", hasAttributes);
}

TEST_F(Copiers, AUsedNameCausesAQuestion)
{
    put("a.jpg");
    put("a 1.xmp");
    bench.answer = AlertAnswer::FirstButton;
    copy({"a.jpg"});
    EXPECT_THAT(arrived(), ElementsAre("a 1.xmp=old", "a.jpg=old"));

    bench.answer = AlertAnswer::SecondButton;
    copy({"a.jpg"});
    EXPECT_THAT(arrived(),
        ElementsAre("a 1.xmp=old", "a 2.jpg=a.jpg", "a 2.jpg.phos=a.jpg.phos", "a 2.xmp=a.xmp", "a.jpg=old"));

    bench.answer = AlertAnswer::ThirdButton;
    bench.prefer("copySidecarFiles", false);
    copy({"a.jpg"});
    EXPECT_EQ(arrived().mid(4), QStringList("a.jpg=a.jpg"));

    put("Rome");
    bench.answer = AlertAnswer::FirstButton;
    copy({"Rome"});
    EXPECT_THAT(bench.alerts.last().buttons, ElementsAre("Skip folder", "Keep both"));

    put("b.txt");
    const ItemList renamed = items({"b.txt"});
    ASSERT_EQ(renamed.front()->realCatItem()->renameTo("My notes.txt", false), 0); // only in the catalog
    manager.copyFiles(renamed, target.path());
    waitUntilIdle();
    EXPECT_EQ(bench.alerts.last().message, "An item named 'b.txt' already exists.");
}

TEST_F(Copiers, OneAnswerCanBeForAllFilesOfACopy)
{
    QStringList questions;
    const auto replaceAll = [&](const Alert &question) {
        questions << question.message;
        if (question.checkBox)
            question.checkBox->isChecked = true;
        return AlertAnswer::ThirdButton;
    };
    const Installed<AlertAnswers> answers(replaceAll);
    const QStringList names = {"a.jpg", "b.txt", "c.txt"};
    for (const QString &name : names)
        put(name);
    copy(names);
    EXPECT_THAT(questions, ElementsAre("An item named 'a.jpg' already exists."));
    EXPECT_THAT(arrived(),
        ElementsAre("a.jpg=a.jpg", "a.jpg.phos=a.jpg.phos", "a.xmp=a.xmp", "b.txt=b.txt", "c.txt=c.txt"));
    copy(names); // asks again
    EXPECT_EQ(questions.size(), 2);
}

TEST_F(Copiers, AnAnswerForAllFilesIsNotForFolders)
{
    put("b.txt");
    ASSERT_TRUE(QDir(target.path()).mkdir("Rome"));
    QStringList defaults;
    const Installed<AlertAnswers> answers([&](const Alert &question) {
        defaults << question.buttons.first();
        if (question.checkBox)
            question.checkBox->isChecked = true;
        return defaults.size() == 1 ? AlertAnswer::FirstButton : AlertAnswer::SecondButton;
    });
    copy({"b.txt", "Rome"});
    EXPECT_THAT(defaults, ElementsAre("Keep existing", "Skip folder"));
    EXPECT_TRUE(feFileExists(target.filePath("Rome 1/d.txt")));
}

TEST_F(Copiers, DifferentFilesOfOneCopyAreAllKept)
{
    int answer = AlertAnswer::FirstButton;
    QStringList questions;
    const Installed<AlertAnswers> answers([&](const Alert &question) {
        questions << question.message;
        if (question.checkBox)
            question.checkBox->isChecked = true;
        return answer;
    });
    bench.write("Rome/c.txt", "another c");
    bench.update(stored);
    put("b.txt");
    // Two catalogs can list the same file.
    copy({"c.txt", "Rome/c.txt", "c.txt", "Rome/c.txt"});
    EXPECT_THAT(arrived(), ElementsAre("b.txt=old", "c 1.txt=another c", "c.txt=c.txt"));
    EXPECT_THAT(questions, IsEmpty());
    answer = AlertAnswer::ThirdButton;
    copy({"b.txt", "c.txt", "Rome/c.txt"});
    EXPECT_THAT(
        arrived(), ElementsAre("b.txt=b.txt", "c 1.txt=another c", "c 2.txt=another c", "c.txt=c.txt"));
    EXPECT_THAT(questions, ElementsAre("An item named 'b.txt' already exists."));
}

TEST_F(Copiers, FilesThatWereNotCopiedAreReportedOnce)
{
    manager.copyFiles(items({"b.txt", "c.txt"}), target.filePath("gone"));
    EXPECT_THAT(messages(), ElementsAre("The folder '" + target.filePath("gone") + "' does not exist."));
    {
        FaultyDisk disk;
        disk.failAt = 1;
        disk.dies = true;
        disk.error = EDQUOT;
        copy({"b.txt", "c.txt"});
    }
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].information.endsWith("2 files or folders were not copied."));
    EXPECT_THAT(messages(), ElementsAre("There is not enough free space on the disk."));
    EXPECT_THAT(arrived(), IsEmpty());

    ASSERT_EQ(::mkfifo(bench.path("Rome/pipe").toUtf8(), 0644), 0);
    manager.copyFiles(items({"Rome", "b.txt", "c.txt"}), target.path());
    Notifications::center().post(Notify::CatalogUpdated, catalog->token());
    waitUntilIdle();
    EXPECT_THAT(messages(), ElementsAre("3 files or folders were not copied."));
    EXPECT_TRUE(feFileExists(target.filePath("Rome/d.txt")));
}

TEST_F(Copiers, AFileThatHasTheNameOfAnotherOneIsNeitherCopiedNorRead)
{
    for (const auto &[from, to] : {std::pair("b.txt", "x"), {"c.txt", "b.txt"}, {"x", "c.txt"}})
        ASSERT_TRUE(QFile::rename(bench.path(from), bench.path(to)));
    copy({"a.xmp", "b.txt"});
    EXPECT_THAT(arrived(), ElementsAre("a.xmp=a.xmp"));
    EXPECT_THAT(messages(), ElementsAre("One file or folder was not copied."));
    QStringList read;
    const auto readIt = [&](const VextalItem &item, const QString &) {
        read << item.name();
        return 0;
    };
    EXPECT_FALSE(runOnItems(items({"a.xmp", "b.txt"}), {Text::Save, Text::Save}, readIt));
    EXPECT_THAT(read, ElementsAre("a.xmp"));
}

// The mount point stays behind as a folder on the system disk.
TEST_F(Copiers, NothingIsCopiedToTheMountFolderOfADiskThatWasUnplugged)
{
    const QTemporaryDir disk("/dev/shm/copies");
    platform::FileId there, here;
    if (platform::fileId(disk.path().toUtf8(), &there) != 0
        || platform::fileId(target.path().toUtf8(), &here) != 0 || there.mount == here.mount)
        GTEST_SKIP() << "there is no second volume";
    const QTemporaryDir mounts;
    const QString mountPoint = mounts.filePath("backup");
    ASSERT_TRUE(QFile::link(disk.path(), mountPoint));
    EXPECT_EQ(feSaveFile(disk.filePath("b.txt"), "old"), 0);
    QStringList told;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        told << alert.message;
        if (told.size() == 1) {
            EXPECT_TRUE(QFile::remove(mountPoint) && QFile::link(target.path(), mountPoint));
        }
        return AlertAnswer::SecondButton;
    });
    manager.copyFiles(items({"a.jpg", "b.txt", "c.txt"}), mountPoint);
    waitUntilIdle();
    EXPECT_THAT(told,
        ElementsAre("An item named 'b.txt' already exists.",
            "The folder '" + mountPoint + "' is no longer there, or its disk isn't mounted."));
    EXPECT_TRUE(feFileExists(disk.filePath("a.jpg")));
    EXPECT_THAT(arrived(), IsEmpty());
}

TEST_F(Copiers, NothingIsCopiedOntoOrIntoItself)
{
    bench.answer = AlertAnswer::FirstButton;
    manager.copyFiles(items({"Rome/d.txt", "Rome"}), bench.path("Rome"));
    waitUntilIdle();
    ASSERT_EQ(bench.alerts.size(), 2);
    EXPECT_THAT(bench.alerts[0].buttons, ElementsAre("Keep existing", "Keep both"));
    EXPECT_TRUE(bench.alerts[1].information.endsWith("A folder cannot be copied into itself."));
    EXPECT_THAT(
        QDir(bench.path("Rome")).entryList(QDir::AllEntries | QDir::Hidden), ElementsAre(".", "..", "d.txt"));
}

TEST_F(Copiers, AFileOrFolderCanHaveACopyBesideIt)
{
    bench.answer = AlertAnswer::SecondButton;
    manager.copyFiles(items({"a.jpg", "Rome"}), bench.path());
    waitUntilIdle();
    for (const char *copy : {"a 1.jpg", "a 1.xmp", "a 1.jpg.phos", "Rome 1/d.txt"})
        EXPECT_TRUE(feFileExists(bench.path(copy))) << copy;

    // "Replace" is for the other files, and there is no second question about this one.
    bench.write("Rome/b.txt", "new");
    bench.update(stored);
    int questions = 0;
    const Installed<AlertAnswers> answers([&](const Alert &question) {
        ++questions;
        if (question.checkBox)
            question.checkBox->isChecked = true;
        return AlertAnswer::ThirdButton;
    });
    manager.copyFiles(items({"Rome/b.txt", "c.txt"}), bench.path());
    waitUntilIdle();
    QByteArray replaced, kept;
    EXPECT_EQ(feLoadFile(bench.path("b.txt"), &replaced), 0);
    EXPECT_EQ(feLoadFile(bench.path("c.txt"), &kept), 0);
    EXPECT_EQ(replaced + ' ' + kept, "new c.txt");
    EXPECT_EQ(questions, 1);
}

TEST_F(Copiers, ANameThatTheTargetRefusesIsChanged)
{
    for (const char *name : {"Why?/10:30.txt", "\"e\".jpg", "\"e\".xmp", "Rome/\"e\".jpg"})
        bench.write(name, name);
    bench.update(stored);
    OtherFileSystem stick;
    stick.acceptsAllNames = false;
    copy({"Why?", "\"e\".jpg", "Rome/\"e\".jpg"});
    EXPECT_THAT(messages(), IsEmpty());
    EXPECT_THAT(arrived(),
        ElementsAre("-e- 1.jpg=Rome/\"e\".jpg", "-e-.jpg=\"e\".jpg", "-e-.xmp=\"e\".xmp", "Why-="));
    EXPECT_TRUE(feFileExists(target.filePath("Why-/10;30.txt")));
}

TEST_F(Copiers, StoppingDropsWaitingJobs)
{
    manager.copyFiles(items({"b.txt", "c.txt"}), target.path());
    multiProgressStopProgress(manager.progressID());
    waitUntilIdle();
    EXPECT_FALSE(feFileExists(target.filePath("c.txt")));
    EXPECT_THAT(messages(), IsEmpty());
    EXPECT_EQ(manager.sumOfAllJobSizes(), 0u);
}

TEST_F(Copiers, ASingleFileReplacesAnotherOnlyIfConfirmedAndComplete)
{
    put("new");
    int finished = 0;
    for (const bool cancels : {true, false}) {
        std::make_shared<TavCopyFileAsync>(7, [&](const TavCopyFileAsync &copier) {
            finished += copier.targetFolderID() == 7;
        })->copyFileAtPath(bench.path("b.txt"), target.filePath("new"), "Copy", feDeleteFileAtPath);
        if (cancels)
            cancelEverything();
        waitUntilIdle();
        EXPECT_THAT(arrived(), ElementsAre(cancels ? "new=old" : "new=b.txt"));
        EXPECT_EQ(finished, cancels ? 0 : 1);
    }
}

TEST_F(Copiers, ReportsIfAPhotoIsCopiedBesideADifferentSidecar)
{
    put("a.xmp");
    put("a.jpg.phos");
    copy({"a.jpg"});
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].information.startsWith(bench.path("a.jpg.phos")));
    EXPECT_THAT(messages(), ElementsAre("One file or folder was not copied."));
    EXPECT_THAT(arrived(), ElementsAre("a.jpg=a.jpg", "a.jpg.phos=old", "a.jpg.xmp=a.xmp", "a.xmp=old"));
}

TEST_F(Copiers, AReplacedPhotoGetsTheSidecarOfTheNewOne)
{
    const struct {
        QString name;
        QByteArray photo, sidecar, after; // null if there is none
        bool hasTrash = true;
    } cases[] = {
        {"same", "old", "new stars", "new stars"},
        {"other", "new", "new stars", "new stars"},
        {"same without", "old", {}, "old"},
        {"other without", "new", {}, {}},
        {"same on a share", "old", "new stars", "old", false},
        {"other without on a share", "new", {}, "old", false},
    };
    for (const auto &each : cases) {
        bench.write(each.name + ".cr2", each.photo);
        if (!each.sidecar.isNull())
            bench.write(each.name + ".xmp", each.sidecar);
        put(each.name + ".cr2");
        put(each.name + ".xmp");
    }
    bench.update(stored);
    bench.answer = AlertAnswer::ThirdButton;
    WithoutTrash share;
    for (const auto &each : cases) {
        platform::setFileLayer(each.hasTrash ? nullptr : &share);
        copy({each.name + ".cr2"});
        platform::setFileLayer(nullptr);
        EXPECT_THAT(arrived(), testing::Contains(each.name + ".cr2=" + each.photo));
        const QStringList sidecars = arrived().filter(each.name + ".xmp=");
        EXPECT_EQ(sidecars.value(0).section('=', 1).toUtf8(), each.after) << qPrintable(each.name);
        EXPECT_EQ(messages().size(), each.hasTrash ? 1 : 2) << qPrintable(each.name);
    }
    EXPECT_EQ(arrived().size(), 2 * 6 - 1);
}

TEST_F(Copiers, ASidecarIsNotSharedWithAnotherPhotoOfThatName)
{
    put("a.cr2");
    copy({"a.jpg"});
    EXPECT_THAT(
        arrived(), ElementsAre("a.cr2=old", "a.jpg=a.jpg", "a.jpg.phos=a.jpg.phos", "a.jpg.xmp=a.xmp"));
}

TEST_F(Copiers, ACopyDoesNotTakeOverTheSidecarOfAnotherPhoto)
{
    put("b.cr2");
    const QString sidecar = target.filePath("b.xmp");
    EXPECT_EQ(feSaveFile(sidecar, "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>"), 0);
    bench.write("b.jpg");
    bench.update(stored);
    copy({"b.jpg"});
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(target.filePath("b.cr2"), sidecar));
    EXPECT_FALSE(xmpSidecarBelongsToMediaFile(target.filePath("b.jpg"), sidecar));
}

TEST_F(Copiers, AReplacedPhotoKeepsTheSidecarThatItShares)
{
    bench.write("b.cr2", "old");
    bench.update(stored);
    put("b.cr2");
    put("b.jpg");
    const QString sidecar = target.filePath("b.xmp");
    EXPECT_EQ(feSaveFile(sidecar, "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>"), 0);
    bench.answer = AlertAnswer::ThirdButton;
    copy({"b.cr2"});
    EXPECT_THAT(arrived(), testing::Contains("b.xmp=<x:xmpmeta xmlns:x='adobe:ns:meta/'/>"));
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(target.filePath("b.cr2"), sidecar));
    bench.write("b.xmp");
    copy({"b.cr2"});
    EXPECT_FALSE(feFileExists(target.filePath("b.cr2.xmp"))); // it would hide the photo's rating and caption
    EXPECT_THAT(arrived(), testing::Contains("b.xmp=x"));
}

TEST_F(Copiers, APairThatIsReplacedGoesOnSharingItsSidecar)
{
    for (const char *file : {"p.jpg", "p.tif", "p.xmp"}) {
        bench.write(file, "new");
        put(file);
    }
    put("p.on1"); // ON1 looks for the edits of p.tif only there
    bench.update(stored);
    bench.answer = AlertAnswer::ThirdButton;
    WithoutTrash share;
    platform::setFileLayer(&share);
    copy({"p.jpg"});
    platform::setFileLayer(nullptr);
    EXPECT_THAT(arrived(), ElementsAre("p.jpg=new", "p.on1=old", "p.tif=old", "p.xmp=old"));
    put("p.jpg");
    copy({"p.jpg"});
    EXPECT_THAT(arrived(), ElementsAre("p.jpg=new", "p.on1=old", "p.tif=old", "p.tif.xmp=old", "p.xmp=new"));
    EXPECT_TRUE(QFile::remove(target.filePath("p.on1")));
    copy({"p.jpg", "p.tif"});
    EXPECT_THAT(arrived(), ElementsAre("p.jpg=new", "p.tif=new", "p.xmp=new"));
    bench.write("p.jpg", "another photo");
    QFile::remove(bench.path("p.xmp"));
    copy({"p.jpg"});
    EXPECT_THAT(arrived(), ElementsAre("p.jpg=another photo", "p.tif=new", "p.tif.xmp=new"));
}

TEST_F(Copiers, ATextHasTheSidecarThatNoPhotoUses)
{
    bench.write("b.xmp");
    copy({"b.txt"});
    EXPECT_THAT(arrived(), ElementsAre("b.txt=b.txt", "b.xmp=x"));
    EXPECT_EQ(items({"b.txt"}).front()->renameTo("c 1.txt", true), 0);
    EXPECT_TRUE(feFileExists(bench.path("c 1.xmp")));
    EXPECT_EQ(trashWithSidecars(bench.path("c 1.txt")), 0);
    EXPECT_TRUE(feFileExists(bench.path("c 1.xmp"))); // it may be for a photo that was moved
}

TEST_F(Copiers, ATextThatIsReplacedLeavesTheSidecarOfAPhotoAlone)
{
    for (const char *file : {"p.jpg", "p.txt", "p.xmp"}) {
        bench.write(file, "new");
        put(file);
    }
    bench.update(stored);
    bench.answer = AlertAnswer::ThirdButton;
    copy({"p.txt"});
    EXPECT_THAT(arrived(), ElementsAre("p.jpg=old", "p.txt=new", "p.xmp=old"));
}

TEST_F(Copiers, APairSharesTheSidecarThatWasLeftOfIt)
{
    bench.write("p.jpg");
    bench.write("p.tif");
    bench.update(stored);
    const QString sidecar = target.filePath("p.xmp");
    EXPECT_EQ(feSaveFile(sidecar, "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>"), 0);
    copy({"p.jpg", "p.tif"});
    for (const char *photo : {"p.jpg", "p.tif"})
        EXPECT_TRUE(xmpSidecarBelongsToMediaFile(target.filePath(photo), sidecar)) << photo;
}

TEST_F(Copiers, TagsAndCommentsThatAMacHasWrittenBesideAFileGoWithIt)
{
    bench.write("._b.txt", "tags");
    copy({"b.txt"});
    EXPECT_THAT(arrived(), ElementsAre("._b.txt=tags", "b.txt=b.txt"));
    bench.answer = AlertAnswer::SecondButton;
    copy({"b.txt"});
    EXPECT_THAT(arrived(), ElementsAre("._b 1.txt=tags", "._b.txt=tags", "b 1.txt=b.txt", "b.txt=b.txt"));
    EXPECT_EQ(items({"b.txt"}).front()->renameTo("c 1.txt", true), 0);
    EXPECT_TRUE(feFileExists(bench.path("._c 1.txt")));
    EXPECT_EQ(trashWithSidecars(bench.path("c 1.txt")), 0);
    EXPECT_FALSE(feFileExists(bench.path("._c 1.txt")));

    for (const char *file : {"Trip/a.txt", "._Trip", "Trip.jpg", "Trip.xmp"})
        bench.write(file);
    bench.update(stored);
    EXPECT_EQ(sidecarsToCopy(bench.path("Trip")), QStringList(bench.path("._Trip")));
    EXPECT_EQ(items({"Trip"}).front()->renameTo("Tour", true), 0);
    EXPECT_TRUE(feFileExists(bench.path("._Tour")));
    EXPECT_EQ(trashWithSidecars(bench.path("Tour")), 0);
    EXPECT_FALSE(feFileExists(bench.path("._Tour")));
    EXPECT_TRUE(feFileExists(bench.path("Trip.xmp")));
}

TEST_F(Copiers, TheLongestNamesAreShortenedForTheirNumber)
{
    const QString stem(246, 'x');
    bench.write(stem + ".jpg", "photo");
    bench.write(stem + ".jpg.phos", "sidecar");
    EXPECT_EQ(nameForKeepingBoth(bench.path(stem + ".jpg"), target.path()), stem.chopped(2) + " 1.jpg");
}

// Both discs have a.txt, which then has the same path.
TEST(Copying, OneDriveIsEnoughForSeveralDiscs)
{
    struct OneDrive : Volumes {
        QString mountedPath(quint32 catalog) override { return catalog == inside ? drive : QString(); }
        QString pleaseInsert(quint32 catalog) override
        {
            inserted << dbGetCatalogString(catalog, CatalogString::Name);
            inside = catalog;
            QDir().mkpath(drive);
            for (const char *name : {"a.txt", "b.txt", "c.txt"})
                EXPECT_EQ(feSaveFile(drive + '/' + name, inserted.last().toUtf8()), 0);
            return drive;
        }
        QTemporaryDir folder;
        QString drive = folder.filePath("drive");
        quint32 inside = 0;
        QStringList inserted;
    };
    const SampleLibrary library;
    const AnsweredAlerts alerts;
    const Installed<OneDrive> disks;
    const ItemRef one = library.add("One", {{"a.txt"}, {"b.txt"}, {"c.txt"}}),
                  two = library.add("Two", {{"a.txt"}});
    const QTemporaryDir target;
    TavFileCopyManager &manager = TavFileCopyManager::singleton();
    manager.copyFiles({itemAt(one, "a.txt"), itemAt(two, "a.txt"), itemAt(one, "b.txt")}, target.path());
    manager.copyFiles({itemAt(one, "c.txt")}, target.path());
    EXPECT_TRUE(QTest::qWaitFor([] { return multiProgressGetProcessCount() == 0; }, 60'000));
    EXPECT_THAT(disks->inserted, ElementsAre("One", "Two", "One"));
    EXPECT_THAT(
        QDir(target.path()).entryList(QDir::Files), ElementsAre("a 1.txt", "a.txt", "b.txt", "c.txt"));
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Copiers, APhotoInADiskImageIsCopiedWithItsSidecarToo)
{
    writeDiskImage("disc.iso", {"e.raw", "e.xmp", "f.xmp"});
    makeCatalog({});
    copy({"disc.iso/e.raw"});
    EXPECT_THAT(arrived(), ElementsAre("e.raw=e.raw", "e.xmp=e.xmp"));
}
