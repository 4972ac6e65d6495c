/*
 * Answers the questions, panels and volume prompts of cataloging the way a person would, and
 * checks what the waiting calls return and which runs follow. QuestionsInWindows, once installed,
 * turns a question into a dialog; inNextDialog sets the handler that operates it before doCatalog,
 * pleaseInsert or a chooser is called. Those calls return after the dialog has closed, so what
 * happens meanwhile has to be in the handler. Mounts and ejects go through the simulated volumes
 * of a Workbench.
 */
#include "cataloging/windows/catalogingwindows.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "cataloging/schedules/autoupdateengine.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/windows/autoupdatewindow.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "platform/volumes/volumes.h"
#include "support/dialogs.h"

#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

namespace {
// Joins the labels in the order of the dialog's children, with a line break after each, so an
// expected text can run across two neighboring labels.
QString textsOf(QWidget &dialog)
{
    QString texts;
    for (const QLabel *label : dialog.findChildren<QLabel *>())
        texts += label->text() + '\n';
    return texts;
}

// boot is not browsable and is left out of the lists in the dialogs, so copy is row 0 and stick is
// row 1. Writing these rows also takes the bench's own volume away.
const QByteArray twoOtherVolumes = R"([{"mountPath": "DIR/copy", "name": "Copy", "totalBytes": 8000000000},
    {"mountPath": "DIR/boot", "browsable": false},
    {"mountPath": "DIR/stick", "name": "Stick", "ejectable": true, "totalBytes": 64000000000}])";
}

TEST(CatalogingWindows, ASecondCatalogCausesAQuestion)
{
    Workbench bench;
    const Installed<QuestionsInWindows> windows;
    bench.catalog();
    int shown = 0;
    QObject observer;
    // The observer starts after the first catalog was made, so the count of 1 comes from Show
    // Catalog, which leaves the dialog open.
    Notifications::center().observe(Notify::CatalogCreated, &observer, [&] { ++shown; });
    inNextDialog([](QWidget &dialog) {
        EXPECT_TRUE(
            textsOf(dialog).contains("Disk\nThis volume or folder is already cataloged. It looks unchanged"));
        EXPECT_FALSE(control(dialog, "Eject").isEnabled());
        control(dialog, "Show Catalog").click();
        EXPECT_TRUE(dialog.isVisible());
        QTest::keyClick(&dialog, Qt::Key_Escape);
    });
    EXPECT_EQ(doCatalog(bench.path(), 0), -128);
    EXPECT_EQ(shown, 1);

    // Return takes the default answer, an update of the existing catalog.
    inNextDialog([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
    ASSERT_EQ(doCatalog(bench.path(), 0), 0);
    EXPECT_TRUE(bench.waitForEnd().isUpdate);
    inNextDialog([](QWidget &dialog) { control(dialog, "New Catalog").click(); });
    ASSERT_EQ(doCatalog(bench.path(), 0), 0);
    EXPECT_FALSE(bench.waitForEnd().isUpdate);

    bench.mount(R"(, "ejectable": true)");
    // Ejecting counts as success, but no cataloging starts.
    inNextDialog([](QWidget &dialog) { control(dialog, "Eject").click(); });
    EXPECT_EQ(doCatalog(bench.path(), 0), 0);
    EXPECT_EQ(catalogingProcessCount(), 0);
    EXPECT_TRUE(QTest::qWaitFor([] { return platform::mountedVolumes().isEmpty(); }, 60'000));
}

TEST(CatalogingWindows, UpdateAutomaticallyMakesNoSecondSchedule)
{
    Workbench bench;
    bench.prefer("AutoUpdaterSchedules", {});
    const Installed<KVAutoUpdateCatalogEngine> updater;
    // The engine has to exist before this notification is posted, or it would miss it.
    Notifications::center().post(Notify::DatabaseLoaded);
    const ItemRef catalog = VextalItem::itemWithCatalog(bench.catalog()->id());
    const KVAutoUpdateController window;
    for (int times = 0; times < 2; ++times) {
        KVAutoUpdateController::addCatalogForAutoUpdate({catalog});
        EXPECT_EQ(updater->list().schedules().size(), 1);
    }
}

TEST(CatalogingWindows, TheBackupOfACatalogedDiskGetsItsOwnCatalogUnlessPeopleSayOtherwise)
{
    Workbench bench;
    const Installed<QuestionsInWindows> windows;
    bench.write("original.txt");
    bench.mount(R"(, "uuid": "1234-ABCD")");
    // The ID file is the same for both mounts, as on a copied disk; the uuid is what differs and
    // raises the question.
    bench.write(".tavrolind.ulvanor.volinfo.xml", "<disk-id>A</disk-id>");
    const CatalogRef catalog = bench.catalog();
    bench.mount(R"(, "uuid": "5678-ABCD")");
    inNextDialog([&](QWidget &dialog) {
        EXPECT_TRUE(
            textsOf(dialog).contains("Is '" + bench.path() + "' really the volume of the catalog 'Disk'?"));
        // The default answer is no, so the backup gets a new catalog rather than an update of the
        // other disk's.
        QTest::keyClick(&dialog, Qt::Key_Return);
    });
    ASSERT_EQ(doCatalog(bench.path(), 0), 0);
    const CatalogingOutcome backup = bench.waitForEnd();
    EXPECT_FALSE(backup.isUpdate);

    // Now each disk has a catalog.
    EXPECT_TRUE(findVolumeOfCatalog(catalog->id()).path.isNull());
    // The mounted disk is the backup and belongs to the new catalog, so the first one finds no
    // volume, in spite of the equal ID files.
    EXPECT_TRUE(findVolumeOfCatalog(backup.catalog).isCertain);
}

TEST(CatalogingWindows, PeopleAreAskedForAMissingVolume)
{
    Workbench bench;
    const Installed<QuestionsInWindows> windows;
    bench.write("work/file");
    catSettingsBlock request = bench.request("work");
    request.location = "Attic, box 3";
    const CatalogRef catalog = bench.catalog(request);
    bench.volumes.makeFolder("copy/work");
    bench.volumes.makeFolder("stick");
    bench.volumes.write(twoOtherVolumes);

    inNextDialog([&](QWidget &dialog) {
        EXPECT_TRUE(textsOf(dialog).contains("Attic, box 3"));
        EXPECT_FALSE(control(dialog, "Use This Volume").isEnabled());
        auto *volumes = dialog.findChild<QListWidget *>();
        volumes->setCurrentRow(1);
        control(dialog, "Eject").click();
        EXPECT_TRUE(QTest::qWaitFor([=] { return volumes->count() == 1; }, 60'000));
        EXPECT_TRUE(dialog.isVisible());
        // No button is clicked after this: the dialog has to notice the wanted volume by itself
        // and close, and pleaseInsert returns its path.
        bench.mount();
    });
    EXPECT_EQ(pleaseInsert(catalog->id()), bench.path());

    bench.volumes.write(twoOtherVolumes);
    inNextDialog([](QWidget &dialog) { control(dialog, "Cancel").click(); });
    EXPECT_EQ(caDoUpdate(catalog->id(), false, false), Result::UpdateNotMounted);
    inNextDialog([](QWidget &dialog) {
        dialog.findChild<QListWidget *>()->setCurrentRow(0);
        EXPECT_FALSE(control(dialog, "Eject").isEnabled());
        control(dialog, "Use This Volume").click();
    });
    EXPECT_EQ(pleaseInsert(catalog->id()), bench.volumes.path("copy"));
    // The copy has a work folder at the same place, so the catalog's folder path needs no change.
    EXPECT_EQ(catalog->field(CatalogField::FolderPath), "work");
}

TEST(CatalogingWindows, PanelsReturnPathsAndRememberTheTargetFolder)
{
    Workbench bench;
    bench.prefer("selectedFolderName", "");
    bench.write("one/");
    bench.write("two/");
    lsCreateNewCatalogFolder(0, "Work");
    const quint32 holidays = lsCreateNewCatalogFolder(lsCreateNewCatalogFolder(0, "private"), "Holidays");
    bench.volumes.write(twoOtherVolumes);
    inNextDialog([](QWidget &dialog) {
        EXPECT_FALSE(control(dialog, "Catalog").isEnabled());
        dialog.findChild<QListWidget *>()->selectAll();
        // Index 3 is Holidays: Library, a separator and private come before it, and Work after it.
        dialog.findChild<QComboBox *>()->setCurrentIndex(3);
        control(dialog, "Catalog").click();
    });
    NewCatalogChoice choice = chooseDisksToCatalog(nullptr);
    EXPECT_EQ(choice.paths, QStringList({bench.volumes.path("copy"), bench.volumes.path("stick")}));
    EXPECT_EQ(choice.targetFolder, holidays);

    inNextDialog([&](QWidget &dialog) {
        static_cast<QFileDialog &>(dialog).setDirectory(bench.path());
        // listView is the name of a view inside Qt's own file dialog. The folder is read in the
        // background, so both rows have to be there before selectAll can take them.
        auto *view = dialog.findChild<QAbstractItemView *>("listView");
        EXPECT_TRUE(QTest::qWaitFor([=] { return view->model()->rowCount(view->rootIndex()) == 2; }, 60'000));
        view->selectAll();
        control(dialog, "Catalog").click();
    });
    choice = chooseFoldersToCatalog(nullptr);
    choice.paths.sort();
    EXPECT_EQ(choice.paths, QStringList({bench.path("one"), bench.path("two")}));
    // The folder menu of this panel was not touched, so the target comes from the choice made in
    // the first one.
    EXPECT_EQ(choice.targetFolder, holidays);

    inNextDialog([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
    EXPECT_TRUE(chooseFoldersToCatalog(nullptr).paths.isEmpty());
}
