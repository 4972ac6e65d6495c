// Commands on a real volume that is cataloged, recognized and updated.
#include "cataloging/workbench/answeredquestions.h"
#include "cataloging/workbench/workbench.h"

#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itemmoving.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/filefinder.h"
#include "catalog/library/folderdata.h"
#include "catalog/storage/catalogfolders.h"
#include "cataloging/modelservices.h"
#include "cataloging/request/questions.h"
#include "cataloging/volumes/existingcatalog.h"
#include "cataloging/volumes/mountcache.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/itemfiles.h"
#include "inspector/commands/vextaldelegate.h"
#include "metadata/xmp/xmpsidecar.h"
#include "organize/copying/filecopymanager.h"
#include "support/chosenfolder.h"
#include "support/pictures.h"

#include <QApplication>
#include <QDirIterator>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QRegularExpression>
#include <QTest>
#include <filesystem>
#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::UnorderedElementsAreArray;

namespace {
// Catalogs a small folder tree anew for each test. Disk and catalog can then drift apart through
// bench.write() and bench.move(), change together through commands of the hub, and meet again in
// bench.update(). Most checks compare onDisk() with pathsOf(stored) or with an earlier list.
class RealVolume : public testing::Test {
protected:
    RealVolume()
    {
        // Each file contains its own path, so a test can tell from the content where a file came
        // from.
        for (const char *file : {"Oslo/m.txt", "Rome/n.txt", "x.txt", "y.txt"})
            bench.write(file, file);
        bench.prefer("RenameRealFile", true);
        stored = bench.catalog();
        catalog = VextalItem::itemWithCatalog(stored->id());
    }

    ItemRef at(const QString &path) const { return itemAt(catalog, path); }

    QStringList onDisk() const
    {
        QStringList paths;
        // Hidden files aren't among these filters, so they don't appear in the lists that tests
        // compare. The result is sorted because QDirIterator promises no order.
        const QDir::Filters all = QDir::AllEntries | QDir::NoDotAndDotDot;
        for (QDirIterator file(bench.path(), all, QDirIterator::Subdirectories); file.hasNext();)
            paths << QDir(bench.path()).relativeFilePath(file.next());
        paths.sort();
        return paths;
    }

    // Afterward, other files and folders have the names that people saw.
    void updateWithExchangedNames()
    {
        // Swaps each pair through a third name: x.txt becomes between, y.txt becomes x.txt, and
        // between becomes y.txt. An entry that was picked before the swap now has a different name
        // from the one people saw.
        for (const auto &[one, other] : {std::pair("x.txt", "y.txt"), {"Oslo", "Rome"}}) {
            bench.move(one, "between");
            bench.move(other, one);
            bench.move("between", other);
        }
        // The lists are taken after the update, as the state that a stopped command must leave.
        // They are set nowhere else, so the comparison also fails if the question that should
        // trigger the update never appears.
        ASSERT_EQ(bench.update(stored).result, 0);
        afterUpdate = onDisk();
        pathsAfterUpdate = pathsOf(stored);
    }
    void expectNothingChangedSinceTheUpdate(const char *command) const
    {
        EXPECT_EQ(onDisk(), afterUpdate) << command;
        EXPECT_EQ(pathsOf(stored), pathsAfterUpdate) << command;
    }

    // A volume of the same model as the cataloged one, with the same file names.
    void insertAnotherCard()
    {
        // onDisk() skips hidden files, so removing them doesn't disturb a comparison with an
        // earlier list.
        for (const QString &hidden : QDir(bench.path()).entryList({".*"}, QDir::Files | QDir::Hidden))
            QFile::remove(bench.path(hidden));
        bench.volumes.write(R"([{"mountPath": "DIR/disk", "name": "Disk", "fileSystem": "exfat",
            "totalBytes": 5000000, "ejectable": true}])");
        soMountOrUnmountHappened();
        // The new card has to be found as the volume of the stored catalog, or the tests that
        // follow would just see an offline disk.
        ASSERT_EQ(soCheckForVolume(stored->id()), bench.path());
    }

    void drop(const QMimeData &data, const ItemRef &target)
    {
        hub.acceptDrop(data, target);
        bool isDone = false;
        // The drop may finish its work in the event loop. This callback is queued after it, and
        // waiting for the callback gives that work its turn before the test goes on.
        RunLoop::after(0, &program, [&] { isDone = true; });
        ASSERT_TRUE(QTest::qWaitFor([&] { return isDone; }, 60'000));
    }
    void move(const ItemList &items, const ItemRef &target)
    {
        // The temporary pointer lives until the end of the whole expression, so the data outlasts
        // the drop.
        drop(*std::unique_ptr<QMimeData>(hub.writeItems(items)), target);
    }

    // Runs a command that asks for a name, and answers its dialog with "new". The callback
    // "meanwhile" runs while the dialog is open and before the name is typed, which is when an
    // update can make the chosen item outdated.
    void runWithName(const QString &command, const ItemRef &item, const std::function<void()> &meanwhile)
    {
        const auto answer = [&] {
            QWidget *dialog = QApplication::activeModalWidget();
            meanwhile();
            dialog->findChild<QLineEdit *>()->setText("new");
            QTest::keyClick(dialog, Qt::Key_Return);
        };
        QObject asking;
        // Has to be queued before the command, because runCommand() doesn't return until the modal
        // dialog is closed. During::Always lets the answer run inside the dialog's own event loop.
        RunLoop::after(0, &asking, answer, RunLoop::During::Always);
        EXPECT_TRUE(hub.runCommand(command, {item}));
    }

    // Declared first and therefore destroyed last, so that the folder and its catalogs outlive the
    // members that work with them.
    Workbench bench;
    const ModelServices services;
    QObject program;
    AnsweredAlerts alerts;
    VXVextalDelegate &hub = VXVextalDelegate::sharedDelegate();
    CatalogRef stored;
    ItemRef catalog;
    QStringList afterUpdate, pathsAfterUpdate;
};

// Sets an environment variable for the lifetime of the object and then puts the former state back.
// The name is kept as a pointer and has to live as long, as a literal does.
class ChangedVariable {
public:
    ChangedVariable(const char *name, const QByteArray &value)
        : m_name(name)
        , m_before(qgetenv(name))
    {
        set(value);
    }
    ~ChangedVariable() { set(m_before); }

private:
    // A null value removes the variable, while an empty one would set it to nothing. qgetenv()
    // returns null for a variable that isn't set, so the destructor restores this case too.
    void set(const QByteArray &value) const { value.isNull() ? qunsetenv(m_name) : qputenv(m_name, value); }

    const char *m_name;
    const QByteArray m_before;
};
}

TEST_F(RealVolume, UpdatingKeepsCommentsAndReconnectingFindsAMovedFolder)
{
    EXPECT_EQ(at("Rome/n.txt")->setComment("Note"), 0);
    bench.write("Rome/a.txt");
    // The selection leads to the same catalog twice, directly and through a file in it.
    ASSERT_TRUE(hub.runCommand("updateCatalogsAction", {catalog, at("x.txt")}));
    EXPECT_TRUE(bench.waitForEnd().isUpdate);
    EXPECT_THAT(pathsOf(stored), Contains("Rome/a.txt"));
    EXPECT_EQ(at("Rome/n.txt")->comment(), "Note");

    const ItemRef oslo = VextalItem::itemWithCatalog(bench.catalog(bench.request("Oslo"))->id());
    bench.move("Oslo", "North/Oslo 2019");
    // A catalog of a single folder loses its files once that folder moves, even though the volume
    // is still there.
    EXPECT_TRUE(itemAt(oslo, "m.txt")->POSIXPathIfOnline().isNull());
    const Installed<ChosenFolder> chosen(bench.path("North/Oslo 2019"));
    EXPECT_TRUE(hub.runCommand("reconnectCatalog", {oslo}));
    // The folder has a new name as well as a new place, so the chosen folder must be accepted
    // without having the cataloged name.
    EXPECT_EQ(itemAt(oslo, "m.txt")->POSIXPathIfOnline(), bench.path("North/Oslo 2019/m.txt"));
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(RealVolume, UpdatingManyCatalogsAsksForMissingDisksUntilPeopleSayNo)
{
    const ItemRef oslo = VextalItem::itemWithCatalog(bench.catalog(bench.request("Oslo"))->id());
    // With an empty table no volume is mounted, so the disk of both catalogs is missing.
    bench.volumes.write("[]");
    soMountOrUnmountHappened();
    int questions = 0;
    const Installed<AnsweredQuestions> people;
    // The null string means that people decline. After that, the second catalog on the same disk
    // must not bring up the question again, hence the count of 1.
    people->onInsertVolume = [&](quint32) { return ++questions, QString(); };
    EXPECT_TRUE(hub.runCommand("updateCatalogsAction", {catalog, oslo}));
    EXPECT_EQ(questions, 1);
}

TEST_F(RealVolume, OneMessageSaysThatTheDatabaseIsReadOnly)
{
    const QString readOnly = "/proc/sys"; // even for root
    platform::FileId folder;
    ASSERT_EQ(platform::fileId(fileSystemPath(readOnly), &folder, true), 0);
    CatalogFolders::singleton().setDatabase(readOnly, folder);
    // The command itself succeeds in starting; the failure to save shows up as a message.
    EXPECT_TRUE(hub.runCommand("updateCatalogsAction", {catalog}));
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.first().message.startsWith("Could not save the catalog."));
}

TEST_F(RealVolume, AMovedFolderIsOfflineAndCanBeReconnected)
{
    bench.write("North/Bergen/b.txt");
    const ItemRef bergen = VextalItem::itemWithCatalog(bench.catalog(bench.request("North/Bergen"))->id());
    EXPECT_TRUE(whyOffline(bergen->itemID()).isNull());
    bench.move("North/Bergen", "West/Bergen");
    EXPECT_EQ(whyOffline(bergen->itemID()), "Offline: the folder 'Bergen' was not found");

    const Installed<ChosenFolder> chosen(bench.path("West/Bergen"));
    alerts.button = "Reconnect";
    // One call asks for the folder, reconnects the catalog and returns the new path.
    EXPECT_EQ(FileFinder().path(*itemAt(bergen, "b.txt")), bench.path("West/Bergen/b.txt"));
    EXPECT_EQ(alerts.shown.size(), 1);
    // The folder dialog starts in North, the parent that is left after Bergen was moved out of it.
    EXPECT_THAT(chosen->starts, ElementsAre(bench.path("North")));
}

TEST_F(RealVolume, NamesKeepTheirColonsAndAreStoredWithSlashes)
{
    bench.write("9:00/1:2/12:30.txt");
    const CatalogRef nine = bench.catalog(bench.request("9:00"));
    const ItemRef top = VextalItem::itemWithCatalog(nine->id()),
                  file = top->subNodes().first()->subNodes().first();
    ASSERT_TRUE(file);
    EXPECT_EQ(top->name(), "9:00");
    EXPECT_EQ(file->name(), "12:30.txt");
    EXPECT_TRUE(file->itemPathInCatalog().endsWith("/9:00/1:2/12:30.txt"));
    // In this form colons separate the folders, so colons within names become slashes. Split at
    // the colons, the path reads 9/00, 1/2 and 12/30.txt, which stand for 9:00, 1:2 and 12:30.txt.
    EXPECT_EQ(file->fullItemPath(), "9/00:1/2:12/30.txt");
    EXPECT_TRUE(file->tavrolindBookmarkString().contains("12/30.txt"));
    EXPECT_TRUE(VextalItem::VextalItemForTavrolindBookmark(file->tavrolindBookmarkString())->sameItem(*file));
    // The first rename changes the catalog alone, so the file keeps the name 12:30.txt on disk.
    // The second includes the file. In both cases the stored field has slashes where the visible
    // name has colons.
    for (const auto &[name, fileToo, onDisk] :
        {std::tuple{"1:00.txt", false, "12:30.txt"}, {"2:00.txt", true, "2:00.txt"}}) {
        EXPECT_EQ(file->renameTo(name, fileToo), 0);
        EXPECT_EQ(file->name(), name);
        EXPECT_EQ(file->storedField(ItemField::Name), QByteArray(name).replace(':', '/'));
        EXPECT_EQ(file->POSIXPathIfOnline(), bench.path("9:00/1:2/") + onDisk);
    }
}

TEST_F(RealVolume, SeveralFoldersOfAVolumeCountItOnce)
{
    std::vector<quint32> catalogs;
    for (const char *folder : {"Oslo", "Rome"})
        catalogs.push_back(bench.catalog(bench.request(folder))->id());
    // Oslo and Rome lie on one volume, so its size must not be added twice.
    EXPECT_EQ(statisticsOfCatalogs(catalogs).sizeOfVolumes, stored->block().mSizeOfVolume);
    CatFolderStatistics sums;
    EXPECT_EQ(dbGetCatFolderStatistics(0, &sums), 0);
    // Oslo, Rome and the catalog of the whole volume make three, yet the size of the volume still
    // counts once.
    EXPECT_EQ(sums.catalogs, 3u);
    EXPECT_EQ(sums.sizeOfVolumes, stored->block().mSizeOfVolume);
    EXPECT_EQ(statisticsOfCatalogs({stored->id()}).usedSizes,
        stored->block().mSizeOfVolume - stored->block().mFreeSpaceOnVolume);

    // Answers the question about a duplicate with Cancel and notes what kind of duplicate was
    // reported.
    struct People : CatalogingQuestions {
        DuplicateAnswer duplicate(const DuplicateQuestion &question) override
        {
            isExact = question.isExact;
            return DuplicateAnswer::Cancel;
        }
        // Starts with a value that the test doesn't expect, so the check at the end also fails if
        // the question is never asked.
        std::optional<bool> isExact = true;
    };
    const Installed<People> people;
    catSettingsBlock again = bench.request("Oslo");
    again.duplicateMode = DuplicateMode::Ask;
    quint32 existing = 0;
    caCheckDoubles(again, &existing);
    EXPECT_EQ(people->isExact, std::nullopt);
}

TEST_F(RealVolume, TheDesktopGetsTheFileToOpenAndTheFolderToReveal)
{
    const QString opener = bench.volumes.path("bin/xdg-open");
    bench.volumes.makeFolder("bin");
    // Stands in for the desktop's opener and logs each argument with a bar behind it. A file name
    // that was split or expanded by a shell would show up as other text or as extra bars.
    writeFile(opener, "#!/bin/sh\nprintf '%s|' \"$@\" >> \"$0.log\"\n");
    QFile::setPermissions(opener, QFile::ReadOwner | QFile::ExeOwner);
    // Just this folder is searched for programs, so no real opener can be started.
    const ChangedVariable path("PATH", QFile::encodeName(bench.volumes.path("bin"))),
        screen("DISPLAY", ":99");
    // Don't open the file manager of the person who runs the tests.
    const ChangedVariable bus("DBUS_SESSION_BUS_ADDRESS", {}), runtime("XDG_RUNTIME_DIR", "/nowhere");
    // Waits for the closing bar, since the log may be read before it is complete. The log is then
    // removed, so the next command starts a new one, and the comparison shows that exactly one
    // argument was passed.
    const auto isHandedOver = [&](const QString &argument) {
        QByteArray log;
        const bool isSeen = QTest::qWaitFor(
            [&] { return feLoadFile(opener + ".log", &log) == 0 && log.endsWith('|'); }, 60'000);
        return isSeen && QFile::remove(opener + ".log") && log == argument.toUtf8() + '|';
    };
    const ItemRef file = at("Rome/n.txt");
    // A leading dash, a command substitution, a semicolon and a letter outside ASCII must all
    // arrive unchanged. The next line gives the entry a different name in the catalog alone, so
    // the program has to get the name on disk.
    ASSERT_EQ(file->renameTo("-n $(a); ü.txt", true), 0);
    ASSERT_EQ(file->renameTo("shown otherwise.txt", false), 0);

    // The folder in the selection is left out without a message; the opener gets the file alone.
    EXPECT_TRUE(hub.runCommand("openFiles", {file, at("Oslo")}));
    EXPECT_TRUE(isHandedOver(bench.path("Rome/-n $(a); ü.txt")));
    EXPECT_TRUE(hub.runCommand("vxRevealInFinder", {file}));
    EXPECT_TRUE(isHandedOver(bench.path("Rome")));
    EXPECT_TRUE(alerts.shown.isEmpty());

    QFile::remove(opener);
    hub.openItems({file});
    EXPECT_THAT(alerts.shown.value(0).message.toStdString(), HasSubstr("No application"));
}

TEST_F(RealVolume, AnUpdateDuringAQuestionNeverMakesTheCommandChangeOtherItems)
{
    const auto update = [this] { updateWithExchangedNames(); };
    for (bool originals : {false, true}) {
        alerts.button = originals ? "Move to Trash" : "Remove";
        alerts.meanwhile = update;
        // The update during the question gives the chosen entry another name. Going on would
        // change an item that people didn't confirm, so the command has to give up with -1.
        EXPECT_EQ(hub.deleteItems({at("y.txt")}, originals), -1);
        expectNothingChangedSinceTheUpdate("delete");
    }

    alerts.button = "Move";
    alerts.meanwhile = update;
    move({at("y.txt")}, at("Rome"));
    expectNothingChangedSinceTheUpdate("move");

    // Here the update falls between the start of the drag and the drop, with no question open.
    const std::unique_ptr<QMimeData> dragged(hub.writeItems({at("y.txt")}));
    update();
    drop(*dragged, at("Rome"));
    expectNothingChangedSinceTheUpdate("drag");

    runWithName("newFolderOnDisk", at("Rome"), update);
    expectNothingChangedSinceTheUpdate("new folder");

    // Written to the disk alone, so that the move meets a file of the same name and asks whether
    // to replace it.
    bench.write("Rome/y.txt");
    alerts.button = "Replace";
    alerts.meanwhile = update;
    EXPECT_FALSE(at("y.txt")->moveToNewFolder(at("Rome")->itemSubID(), true));
    expectNothingChangedSinceTheUpdate("replace");

    QMenu menu;
    hub.prepareContextMenu(&menu, {at("y.txt")}, nullptr);
    // popup() doesn't block, so the update runs while the menu is open. The menu has to close,
    // because its commands were prepared for the items as they were before.
    menu.popup({});
    update();
    EXPECT_FALSE(menu.isVisible());
}

TEST_F(RealVolume, ANameTypedDuringAnUpdateReachesItsFile)
{
    // This update exchanges no names, so the entry still means the same file and the rename goes
    // through.
    runWithName("renameItem", at("y.txt"), [this] { bench.update(stored); });
    EXPECT_TRUE(at("new"));
    EXPECT_FALSE(at("y.txt"));
}

TEST_F(RealVolume, UnrelatedChangesStopNoCommand)
{
    alerts.button = "Move to Trash";
    // A comment on another file and an update that leaves the chosen file alone aren't reasons to
    // stop. The deletion returns 0 here, in contrast to the -1 after exchanged names.
    alerts.meanwhile = [&] {
        EXPECT_EQ(at("x.txt")->setComment("Note"), 0);
        bench.update(stored);
    };
    EXPECT_EQ(hub.deleteItems({at("Rome/n.txt")}, true), 0);
    EXPECT_THAT(onDisk(), ElementsAre("Oslo", "Oslo/m.txt", "Rome", "x.txt", "y.txt"));
}

TEST_F(RealVolume, AVolumeThatOnlyLooksTheSameIsChangedOnlyIfPeopleConfirmIt)
{
    const QStringList before = onDisk(), paths = pathsOf(stored);
    alerts.button = "Move to Trash";
    // The card is exchanged while the question about deleting is open, so the answer was given for
    // a different volume.
    alerts.meanwhile = [&] { insertAnotherCard(); };
    EXPECT_EQ(hub.deleteItems({at("x.txt")}, true), -1);
    // Now the other card is there from the start. The question about the volume takes "Continue"
    // as its confirmation; as long as another button is set, nothing on the card may change.
    EXPECT_EQ(hub.deleteItems({at("x.txt")}, true), -1);
    EXPECT_THAT(alerts.shown.last().message.toStdString(), HasSubstr("really the volume"));
    alerts.button = "Move";
    alerts.shown.clear();
    move({at("x.txt"), at("y.txt")}, at("Rome"));
    EXPECT_NE(at("y.txt")->renameTo("z.txt", true), 0);
    EXPECT_EQ(alerts.shown.size(), 3); // one about the move, and one per command about the volume
    runWithName("newFolderOnDisk", at("Rome"), [] {});
    // The comment is still accepted, but it stays in the catalog and doesn't reach the file on the
    // doubtful volume.
    EXPECT_EQ(at("y.txt")->setComment("Note"), 0);
    EXPECT_TRUE(feCopyFinderComment(bench.path("y.txt")).isEmpty());
    EXPECT_EQ(onDisk(), before);
    EXPECT_EQ(pathsOf(stored), paths);

    alerts.button = "Continue";
    alerts.shown.clear();
    // One confirmation holds for later commands too, so the second rename brings up no further
    // message.
    EXPECT_EQ(at("y.txt")->renameTo("z.txt", true), 0);
    EXPECT_EQ(at("x.txt")->renameTo("w.txt", true), 0);
    EXPECT_EQ(alerts.shown.size(), 1);
}

// The clone was connected first, and its files may be older.
TEST_F(RealVolume, PeopleSayOnceWhichOfTwoIdenticalDisksTheyMean)
{
    const QString disk = bench.path(), clone = bench.volumes.path("clone");
    std::filesystem::copy(disk.toStdString(), clone.toStdString(), std::filesystem::copy_options::recursive);
    // Both disks get the same name, size and birth and differ in mount path and device. A single
    // arg() call fills both places of %1.
    const QString volume = R"({"mountPath": "DIR/%1", "device": "%1", "name": "Disk", "fileSystem": "ext4",
        "totalBytes": 5000000, "birth": 1500000030})";
    bench.volumes.write(('[' + volume.arg("clone") + ',' + volume.arg("disk") + ']').toUtf8());
    soMountOrUnmountHappened();
    EXPECT_TRUE(FileFinder().path(*at("x.txt")).isNull()); // people press Cancel
    EXPECT_EQ(alerts.shown.size(), 1);

    alerts.button = disk;
    // A drag can't wait for an answer, so it carries no files yet. The question is put off until
    // the drag data is gone and the event loop runs.
    std::unique_ptr<QMimeData> dragged(hub.writeItems({at("x.txt")}));
    EXPECT_TRUE(dragged->urls().isEmpty());
    EXPECT_EQ(alerts.shown.size(), 1) << "nobody can answer while dragging";
    dragged.reset();
    RunLoop::runFor(0);
    EXPECT_EQ(alerts.shown.size(), 2);
    EXPECT_EQ(FileFinder().path(*at("x.txt")), disk + "/x.txt");

    // News about an unrelated mount leaves the answer valid, so the following lines work without
    // another question.
    soMountOrUnmountHappened({"/media/another"});
    EXPECT_EQ(filesForOthers(*at("x.txt")), QStringList(disk + "/x.txt"));
    EXPECT_EQ(at("x.txt")->renameTo("w.txt", true), 0);
    EXPECT_TRUE(QFile::exists(disk + "/w.txt"));
    EXPECT_EQ(alerts.shown.size(), 2);
    // News about the clone itself cancels the answer. filesForOthers() then returns nothing rather
    // than a file from the wrong disk.
    soMountOrUnmountHappened({clone});
    EXPECT_TRUE(filesForOthers(*at("y.txt")).isEmpty());
}

TEST_F(RealVolume, ACardThatWasJustCatalogedIsRecognized)
{
    insertAnotherCard();
    // From here on, at() searches the new catalog. It was made from this very card, so there is no
    // doubt about the volume and renaming asks nothing.
    catalog = VextalItem::itemWithCatalog(bench.catalog()->id());
    EXPECT_TRUE(ask<Volumes>()->volumeIsCertain(catalog->itemID(), false));
    EXPECT_EQ(at("x.txt")->renameTo("w.txt", true), 0);
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(RealVolume, AMovedFolderKeepsItsContents)
{
    alerts.button = "Move";
    // The file is selected together with its folder. It has to travel inside the folder and must
    // not be moved once more to Oslo/n.txt.
    move({at("Rome"), at("Rome/n.txt")}, at("Oslo"));
    EXPECT_THAT(onDisk(), Contains("Oslo/Rome/n.txt"));
}

TEST_F(RealVolume, RenamedFilesKeepTheirOwnSidecars)
{
    // Sidecars occur in the long form, as a.cr2.xmp, and in the short form, as f.xmp. The long
    // form names its photo; with the short form, other photos with the same base name could be
    // meant.
    for (const char *file : {"a.cr2", "a.cr2.xmp", "a.jpg", "a.jpg.xmp", "b.dng", "b.dng.xmp", "b.nef",
             "f.3fr", "f.3fr.phos", "f.jpg", "f.xmp"})
        bench.write(file);
    // This sidecar names b.nef as its photo. It has to follow that file to d.xmp, while b.dng
    // takes b.dng.xmp along.
    bench.write("b.xmp", R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
        <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
        xmlns:crs="http://ns.adobe.com/camera-raw-settings/1.0/" crs:RawFileName="b.nef" crs:Exposure="+0.75"/>
        </rdf:RDF></x:xmpmeta>)");
    bench.update(stored);
    for (const auto &[from, to] : {std::pair{"a.cr2", "c.cr2"}, {"a.jpg", "c.jpg"}, {"b.dng", "e.dng"},
             {"b.nef", "d.nef"}, {"f.3fr", "g.3fr"}})
        EXPECT_EQ(at(from)->renameTo(to, true), 0);
    // Of the two photos called f, the 3fr file takes f.xmp with it as g.xmp, along with its phos
    // file, and f.jpg stays behind.
    EXPECT_THAT(onDisk(),
        IsSupersetOf({"c.cr2.xmp", "c.jpg.xmp", "d.xmp", "e.dng.xmp", "f.jpg", "g.3fr.phos", "g.xmp"}));
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(bench.path("d.nef"), bench.path("d.xmp")));
    EXPECT_FALSE(xmpSidecarBelongsToMediaFile(bench.path("d.jpg"), bench.path("d.xmp")));
    EXPECT_TRUE(readSidecar(bench.path("d.xmp")).contains("+0.75"));
}

TEST_F(RealVolume, APhotoThatIsMovedLeavesItsSidecarToTheOtherOneOfAPair)
{
    for (const char *file : {"a.tif", "a.jpg", "a.xmp"})
        bench.write(file, file);
    bench.update(stored);
    alerts.button = "Move";
    // Both photos called a share a.xmp. Although it is selected, it can't simply leave with the
    // JPEG: Rome gets a copy, and the original stays with a.tif.
    move({at("a.jpg"), at("a.xmp")}, at("Rome"));
    const QStringList apart = onDisk();
    EXPECT_THAT(apart, IsSupersetOf({"a.tif", "a.xmp", "Rome/a.jpg", "Rome/a.xmp"}));

    bench.update(stored); // lists the copy
    // The second photo arrives where an identical copy of the sidecar is waiting. The pair shares
    // that one again, and the source loses a.xmp both on disk and in the catalog.
    move({at("a.tif")}, at("Rome"));
    EXPECT_THAT(onDisk(), IsSupersetOf({"Rome/a.tif", "Rome/a.jpg", "Rome/a.xmp"}));
    EXPECT_FALSE(onDisk().contains("a.xmp") || at("a.xmp"));
    EXPECT_TRUE(at("Rome/a.xmp"));
    UndoManager::singleton().undo();
    EXPECT_EQ(onDisk(), apart);

    // Now the two sidecars differ. Replacing Rome/a.xmp would lose what belongs to the JPEG, so
    // the edited one arrives as Rome/a.tif.xmp.
    bench.write("a.xmp", "edited");
    move({at("a.tif")}, at("Rome"));
    EXPECT_THAT(onDisk(), IsSupersetOf({"Rome/a.tif", "Rome/a.tif.xmp", "Rome/a.jpg", "Rome/a.xmp"}));
    EXPECT_EQ(readSidecar(bench.path("Rome/a.tif.xmp")), "edited");
    EXPECT_EQ(alerts.shown.size(), 3); // nobody was asked whether to replace a sidecar
}

// Rome has a photo of another camera with the same name.
TEST_F(RealVolume, AMovedPhotoDoesNotShareItsSidecarWithAStranger)
{
    for (const char *file : {"a.tif", "a.jpg", "a.xmp", "b.jpg", "b.xmp", "Rome/a.tif", "Rome/b.tif", "c.jpg",
             "c.xmp", "Rome/c.jpg"})
        bench.write(file, file);
    bench.update(stored);
    alerts.button = "Move";
    const QStringList before = onDisk();
    // The button that is set is "Move", which doesn't agree to a replacement. The sidecar must
    // then stay together with its photo, although nothing in Rome is in its way.
    move({at("c.jpg"), at("c.xmp")}, at("Rome"));
    EXPECT_EQ(onDisk(), before); // nobody agreed to replace the other photo
    // Lists what is selected for the move and what must remain at the top level. Photo a leaves
    // a.xmp to a.tif, whether or not the sidecar is selected; b has no partner, so nothing
    // remains.
    const struct {
        QStringList moved, left;
    } cases[] = {
        {{"a.jpg"}, {"a.tif", "a.xmp"}},
        {{"a.xmp", "a.jpg"}, {"a.tif", "a.xmp"}},
        {{"b.xmp", "b.jpg"}, {}},
    };
    for (const auto &c : cases) {
        // The first letter is the shared base name: "a.jpg" gives "a" and "Rome/a".
        const QString name = c.moved[0].first(1), there = "Rome/" + name;
        ItemList items;
        for (const QString &file : c.moved)
            items << at(file);
        move(items, at("Rome"));
        const QStringList after = onDisk();
        // The anchor limits this to the top level: "a.tif" matches, "Rome/a.tif" doesn't.
        EXPECT_EQ(after.filter(QRegularExpression('^' + name + "\\.")), c.left);
        // The sidecar arrives in the long form. As Rome/a.xmp it would also count for the TIFF
        // that was there before.
        EXPECT_EQ(
            after.filter(there + '.'), QStringList({there + ".jpg", there + ".jpg.xmp", there + ".tif"}));
        bench.update(stored); // lists the copy of a shared sidecar
        // After the move, the other photo gets a sidecar in the short form. Undo must leave it
        // alone, and removing it afterward succeeds only if it is still in its place.
        bench.write(there + ".xmp", "of the stranger");
        UndoManager::singleton().undo();
        ASSERT_TRUE(QFile::remove(bench.path(there + ".xmp")));
        EXPECT_EQ(onDisk(), before);
        // The catalog must list the same sidecars as the disk did before. The order is ignored,
        // because pathsOf() needn't sort as onDisk() does.
        EXPECT_THAT(pathsOf(stored).filter(".xmp"), UnorderedElementsAreArray(before.filter(".xmp")));
        // A full round of redo and undo shows that undoing once didn't use up what either
        // direction needs.
        UndoManager::singleton().redo();
        EXPECT_EQ(onDisk(), after);
        UndoManager::singleton().undo();
        EXPECT_EQ(onDisk(), before);
    }
}

// Holds a rating but no file name, so a sidecar with this content doesn't say which photo it
// belongs to.
static const QByteArray packet = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>"
                                 "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
                                 "<rdf:Description rdf:about='' xmlns:xmp='http://ns.adobe.com/xap/1.0/'>"
                                 "<xmp:Rating>1</xmp:Rating></rdf:Description></rdf:RDF></x:xmpmeta>";

// Many programs don't write into a sidecar which file it belongs to.
TEST_F(RealVolume, APhotoDoesNotTakeOverTheSidecarOfAStranger)
{
    for (const char *file : {"a.jpg", "b.jpg", "b.xmp", "Rome/a.tif", "Rome/b.tif", "Rome/c.tif",
             "Rome/d.jpg", "e.png", "Rome/e.tif", "Rome/e.jpg", "p.tif", "p.jpg"})
        bench.write(file, file);
    for (const char *sidecar : {"Rome/a.xmp", "Rome/b.xmp", "Rome/c.xmp", "Rome/e.xmp", "p.xmp"})
        bench.write(sidecar, packet);
    bench.update(stored);
    alerts.button = "Move";
    const QStringList before = onDisk();
    // In each case a photo arrives beside a sidecar that its new base name would match. The owners
    // were there first and must keep it, and the newcomer must not be taken for another owner.
    const struct {
        const char *name;
        QStringList owners;
        const char *stranger;
        std::function<void()> arrive;
    } cases[] = {
        {"Rome/a", {".tif"}, ".jpg", [&] { move({at("a.jpg")}, at("Rome")); }},
        {"Rome/b", {".tif"}, ".jpg", [&] { move({at("b.jpg")}, at("Rome")); }}, // has a sidecar of its own
        {"Rome/c", {".tif"}, ".jpg", [&] { EXPECT_TRUE(renameAndTell(*at("Rome/d.jpg"), "c.jpg")); }},
        {"Rome/e", {".tif", ".jpg"}, ".png", [&] { move({at("e.png")}, at("Rome")); }},
    };
    // The sidecar comes first here, while the function that is called takes the photo first.
    const auto belongs = [&](const QString &sidecar, const QString &file) {
        return xmpSidecarBelongsToMediaFile(bench.path(file), bench.path(sidecar));
    };
    for (const auto &c : cases) {
        const QString name = c.name, sidecar = name + ".xmp";
        c.arrive();
        EXPECT_TRUE(onDisk().contains(name + c.stranger));
        for (const QString &owner : c.owners)
            EXPECT_TRUE(belongs(sidecar, name + owner)) << c.name << qPrintable(owner);
        EXPECT_FALSE(belongs(sidecar, name + c.stranger)) << c.name;
        // Undo must also withdraw the exclusion of the newcomer, and not just move the photo back.
        // The last check in the loop depends on this.
        UndoManager::singleton().undo();
        EXPECT_EQ(onDisk(), before);
        // Another photo that gets this name, for example from the Trash, may share the sidecar.
        EXPECT_TRUE(belongs(sidecar, name + c.stranger)) << c.name;
    }

    // The stranger gets its own sidecar, goes away with it, and comes back.
    move({at("e.png")}, at("Rome"));
    // With this file the photo has a sidecar of its own, which goes to Oslo and back with it.
    // After the undo, the photo must still be kept apart from Rome/e.xmp.
    bench.write("Rome/e.png.xmp", packet);
    move({at("Rome/e.png")}, at("Oslo"));
    UndoManager::singleton().undo();
    EXPECT_TRUE(onDisk().contains("Rome/e.png.xmp"));
    EXPECT_FALSE(belongs("Rome/e.xmp", "Rome/e.png"));

    // A pair that moves together goes on sharing its sidecar. Neither photo is a stranger, so the
    // content must stay the same to the last byte.
    move({at("p.jpg"), at("p.tif")}, at("Rome"));
    EXPECT_TRUE(belongs("Rome/p.xmp", "Rome/p.jpg") && belongs("Rome/p.xmp", "Rome/p.tif"));
    EXPECT_EQ(readSidecar(bench.path("Rome/p.xmp")), packet);
}

TEST_F(RealVolume, AMovedPhotoLeavesNoSidecarToPhotosThatHaveTheirOwn)
{
    for (const char *file : {"a.nef", "a.xmp", "a.jpg", "a.jpg.xmp", "Rome/b.jpg"})
        bench.write(file, file);
    bench.update(stored);
    alerts.button = "Move";
    // The JPEG has a.jpg.xmp and doesn't depend on a.xmp. So the short form leaves with the raw
    // file, and no copy stays behind as it would for a photo without its own sidecar.
    move({at("a.nef")}, at("Rome"));
    EXPECT_THAT(onDisk(), IsSupersetOf({"Rome/a.nef", "Rome/a.xmp", "a.jpg", "a.jpg.xmp"}));
    EXPECT_FALSE(onDisk().contains("a.xmp"));
}

TEST_F(RealVolume, AMovedPhotoKeepsItsOwnSidecarAfterTheStrangerIsGone)
{
    for (const char *file : {"a.cr2", "a.xmp", "Rome/a.jpg"})
        bench.write(file, file);
    bench.write("Rome/a.xmp", packet);
    bench.update(stored);
    alerts.button = "Move";
    // Rome/a.xmp already belongs to the JPEG there, so the sidecar of the raw file can't arrive
    // under that name.
    move({at("a.cr2")}, at("Rome"));
    // The JPEG takes its sidecar along as b.xmp, which leaves the name Rome/a.xmp free.
    EXPECT_EQ(at("Rome/a.jpg")->renameTo("b.jpg", true), 0);
    move({at("Rome/a.cr2")}, at("Oslo"));
    // The file was written with its own name as content, so "a.xmp" proves that the raw file kept
    // its own sidecar and didn't pick up the one with the rating.
    EXPECT_EQ(readSidecar(bench.path("Oslo/a.xmp")), "a.xmp");
    UndoManager::singleton().undo();
    EXPECT_EQ(readSidecar(bench.path("Rome/a.xmp")), "a.xmp");
    EXPECT_TRUE(readSidecar(bench.path("Rome/b.xmp")).contains("<xmp:Rating>1"));
    EXPECT_EQ(alerts.shown.size(), 2); // only the questions before moving
}

TEST_F(RealVolume, ASidecarThatCannotFollowIsReported)
{
    for (const char *file : {"a.jpg", "a.jpg.xmp", "b.jpg.xmp"})
        bench.write(file, file);
    bench.update(stored);
    // b.jpg.xmp is in the way and isn't overwritten. The rename still counts as done, but people
    // are told that a.jpg.xmp stayed behind.
    EXPECT_TRUE(renameAndTell(*at("a.jpg"), "b.jpg"));
    EXPECT_THAT(onDisk(), IsSupersetOf({"b.jpg", "a.jpg.xmp"}));
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(alerts.shown[0].message.toStdString(), HasSubstr("sidecar"));

    bench.write("Rome/c.jpg");
    bench.write("Rome/c.jpg.xmp");
    bench.update(stored);
    bench.write(
        "Rome/c.jpg.phos", "new"); // not cataloged, so there is no question about replacing the other one
    bench.write("Oslo/c.jpg.phos");
    Alert why;
    // Unlike renameAndTell(), this function hands the reason back in "why" and shows nothing
    // itself, so the number of messages stays at 1. The XMP sidecar still follows, although the
    // phos file can't.
    EXPECT_EQ(
        moveItemWithFile(stored->id(), at("Rome/c.jpg")->itemSubID(), at("Oslo")->itemSubID(), true, &why),
        Result::SidecarLeftBehind);
    EXPECT_EQ(why.information, bench.path("Rome/c.jpg.phos"));
    EXPECT_THAT(onDisk(), IsSupersetOf({"Oslo/c.jpg", "Oslo/c.jpg.xmp"}));
    EXPECT_EQ(alerts.shown.size(), 1);
}

TEST_F(RealVolume, AFailedRenameIsReportedWithItsReason)
{
    // y.txt exists, so the rename is refused. The message names the item by its old name, and the
    // reason is given separately.
    EXPECT_FALSE(renameAndTell(*at("x.txt"), "y.txt"));
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(alerts.shown[0].message, "Could not rename the item.\n\nx.txt");
    EXPECT_THAT(alerts.shown[0].information.toStdString(), HasSubstr("already exists"));
}

TEST_F(RealVolume, ANameWithAColonIsTheSameAfterAnUpdate)
{
    const ItemRef file = at("x.txt");
    ASSERT_EQ(file->renameTo("12:30.txt", true), 0);
    // The disk has 12:30.txt, while the catalog stores the name as 12/30.txt. The lookup has to
    // translate, or the renamed file would look like a new one.
    EXPECT_EQ(dbFindCatItemByFinderPath(stored->id(), bench.path("12:30.txt")), file->itemSubID());
}

TEST_F(RealVolume, OtherProgramsGetTheFramesOfAnImageSequenceWhichCannotBeRenamed)
{
    QStringList frames;
    QList<QUrl> urls;
    for (int number = 1; number <= 6; ++number) {
        // The brackets in the names must be taken literally and not as a pattern.
        frames << QString("s[a]%1.dpx").arg(number);
        bench.write("Film/" + frames.last());
        urls << QUrl::fromLocalFile(bench.path("Film/" + frames.last()));
    }
    // Frames 7 and 8 are missing, so frame 9 isn't part of the sequence and must be neither
    // dragged nor copied with it.
    bench.write("Film/s[a]9.dpx");
    bench.write("Film/Reel/");
    catSettingsBlock request = bench.request("Film");
    request.detectFileSequences = true;
    const ItemRef film = VextalItem::itemWithCatalog(bench.catalog(request)->id());
    // The entry's name gives the first frame, the last frame and their number: 1 to 6, six files.
    const ItemRef sequence = itemAt(film, "s[a][1...6 (6)].dpx.sequence");
    ASSERT_TRUE(sequence);
    // Although true asks for the files too, the new name stays in the catalog. The URLs and copies
    // below still have the names of the frames.
    EXPECT_EQ(sequence->renameTo("Opening", true), 0);
    const std::unique_ptr<QMimeData> dragged(hub.writeItems({sequence}));
    EXPECT_EQ(dragged->urls(), urls);
    EXPECT_EQ(hub.validateDrop(*dragged, itemAt(film, "Reel")), Qt::IgnoreAction);

    const QTemporaryDir target;
    TavFileCopyManager::singleton().copyFiles({sequence}, target.path());
    // Copying goes on in the event loop. The comparison becomes true once the six frames, and no
    // other files, are in the target.
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return QDir(target.path()).entryList(QDir::Files) == frames; }, 30'000));
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(RealVolume, ACopyOfACatalogHasTheLatestEdits)
{
    EXPECT_EQ(at("x.txt")->setComment("Written a moment ago"), 0);
    // The comment was set just before, so the copy has to include edits that may not have been
    // saved yet. The check searches the raw bytes of the copy for the text.
    ASSERT_EQ(catalog->writePromiseToPath(bench.path("copy")), 0);
    QByteArray copy;
    feLoadFile(bench.path("copy"), &copy);
    EXPECT_TRUE(copy.contains("Written a moment ago"));
}
