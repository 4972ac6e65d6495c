/*
 * Drives the batch window, the volume, eject and folder menus, and the cataloging they start,
 * against a simulated list of volumes. A test writes rows to bench.volumes, the watchers report
 * the change, and an open batch window catalogs the new volumes, with questions going to the
 * installed CatalogingQuestions object. Much of this happens in the event loop, so the tests wait
 * for conditions rather than check at once. Handlers for dialogs are set before the step that
 * opens the dialog, because that step may not return until the dialog has closed.
 */
#include "cataloging/windows/batchwindow.h"

#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderdata.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/windows/catalogingwindows.h"
#include "cataloging/windows/ejectmenu.h"
#include "cataloging/windows/foldermenu.h"
#include "cataloging/windows/volumemenu.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/runloop.h"
#include "core/preferences/pref.h"
#include "platform/mounts/opticaldrives.h"
#include "platform/volumes/volumes.h"
#include "support/dialogs.h"

#include <QLineEdit>
#include <QTest>
#include <QThreadPool>

namespace {
class Batch : public testing::Test {
protected:
    Batch()
    {
        bench.prefer("selectedFolderName", "");
        bench.volumes.write("[]");
        platform::watchVolumes(&m_watch, [this](const QStringList &, const QStringList &) { ++m_changes; });
    }

    // Makes the folder of a card and returns its JSON row. The text in more goes before the
    // closing brace, so it has to begin with a comma, as the browsable entry of the system card
    // does.
    QByteArray card(const QByteArray &name, const QByteArray &more = {})
    {
        bench.volumes.makeFolder(name + "/DCIM " + name);
        return R"({"mountPath": "DIR/)" + name + R"(", "totalBytes": 9000, "ejectable": true)" + more + "}";
    }
    // Returns when everything that watches volumes knows of the change.
    void mount(const QByteArrayList &rows)
    {
        // The count is taken before the write, so a change that is reported quickly still counts.
        // Rows equal to the present ones may bring no report, and the wait would then fail after a
        // minute.
        const int before = m_changes;
        bench.volumes.write('[' + rows.join(',') + ']');
        waitUntil([&] { return m_changes > before; });
        // The watcher of this fixture may hear of a change before others do, so the loop runs a
        // little longer for them.
        RunLoop::runFor(0.05);
    }
    static void waitUntil(const std::function<bool()> &condition)
    {
        EXPECT_TRUE(QTest::qWaitFor(condition, 60'000));
    }
    static QStringList catalogNames()
    {
        QStringList names;
        for (const CatalogRef &catalog : CatalogList::singleton().all())
            names << catalog->name();
        names.sort();
        return names;
    }

    Workbench bench;
    const Installed<QuestionsInWindows> windows;

private:
    QObject m_watch;
    int m_changes = 0;
};

// Writes a menu as one line: a star marks the current entry, and a separator, having no text,
// shows as two bars in a row. Library, a separator and Rome give *Library||Rome.
QString entriesOf(const QComboBox &menu)
{
    QStringList entries;
    for (int index = 0; index < menu.count(); ++index)
        entries << (index == menu.currentIndex() ? "*" : "") + menu.itemText(index);
    return entries.join('|');
}
}

TEST_F(Batch, CatalogsAndEjectsOnlyWhileItIsOpen)
{
    const quint32 folder = lsCreateNewCatalogFolder(0, "Cards");
    CBatchCatalogController window;
    window.showGUI();
    window.findChild<QSRFolderMenuController *>()->selectFolder(folder);
    control<QComboBox>(window, "Label").setCurrentText("Yellow");
    control<QLineEdit>(window, "Comment").setText("From Rome");
    control<QLineEdit>(window, "Location").setText("Box 3");
    mount({card("one"), card("two"), card("system", R"(, "browsable": false)")});
    // Ejecting takes one and two away again, so one mounted volume is left: system, which is not
    // browsable and gets no catalog.
    waitUntil([] { return platform::mountedVolumes().size() == 1 && catalogingProcessCount() == 0; });
    EXPECT_EQ(catalogNames(), QStringList({"one", "two"}));
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        EXPECT_EQ(catalog->block().mCatFolderID, folder);
        EXPECT_EQ(int(dbGetCatalogLabel(catalog->id())), 3);
        EXPECT_EQ(dbGetCatalogString(catalog->id(), CatalogString::Comment), "From Rome");
        EXPECT_EQ(dbGetCatalogString(catalog->id(), CatalogString::Location), "Box 3");
    }

    control(window, "Done").click();
    mount({card("three")});
    EXPECT_EQ(catalogingProcessCount(), 0);
    EXPECT_EQ(catalogNames().size(), 2);
}

TEST_F(Batch, VolumesWaitForTheDialogOfThePreviousOne)
{
    bench.prefer("catalogAskSettings", true);
    bench.prefer("batchEjectAfterwards", false);
    CBatchCatalogController window;
    window.showGUI();
    // The first dialog stays open while two more cards arrive and one of them leaves. It must
    // remain the active one, and gone must not get a dialog later: one further handler is set, for
    // two.
    inNextDialog([&](QWidget &dialog) {
        mount({card("one"), card("gone"), card("two")});
        mount({card("one"), card("two")});
        EXPECT_EQ(QApplication::activeModalWidget(), &dialog);
        control(dialog, "OK").click();
        inNextDialog([](QWidget &next) { control(next, "OK").click(); });
    });
    mount({card("one")});
    waitUntil([] { return catalogNames().size() == 2 && catalogingProcessCount() == 0; });
    EXPECT_EQ(catalogNames(), QStringList({"one", "two"}));
    EXPECT_EQ(platform::mountedVolumes().size(), 2);
}

TEST_F(Batch, ACardSwappedDuringTheDialogGetsItsOwnRequest)
{
    bench.prefer("catalogAskSettings", true);
    bench.prefer("batchEjectAfterwards", false);
    const QByteArray first = card("camera"), second = QByteArray(first).replace("9000", "5000");
    struct Questions : CatalogingQuestions {
        // Plays an open dialog and notes the size of the card it was asked about. exchange empties
        // meanwhile before the call, so the cards are swapped during the first question and not
        // again during the second. The catalog must then carry 5000, from a new request, and not
        // 9000.
        bool editSettings(catSettingsBlock &request) override
        {
            const RunLoop::ModalScope dialog;
            request.comment = QString::number(request.volumeInfo.totalCapacity);
            if (const auto act = std::exchange(meanwhile, {}))
                act();
            return true;
        }
        std::function<void()> meanwhile;
    };
    Installed<Questions> questions;
    questions->meanwhile = [&] {
        mount({});
        mount({second});
    };
    CBatchCatalogController window;
    window.showGUI();
    mount({first});
    waitUntil([] { return !catalogNames().isEmpty() && catalogingProcessCount() == 0; });
    ASSERT_EQ(catalogNames(), QStringList{"camera"});
    EXPECT_EQ(
        dbGetCatalogString(CatalogList::singleton().all().front()->id(), CatalogString::Comment), "5000");
    EXPECT_EQ(bench.alerts.size(), 1);
}

TEST_F(Batch, TheNextCardIsNotMarkedOrEjectedInsteadOfARemovedOne)
{
    bench.prefer("noDeviceIDFile", false);
    mount({card("camera")});
    // While the alert is open, the card is replaced by one with the same name at the same path.
    // The answer is found by the button's position: Keep at index 1 would give FirstButton + 1.
    const Installed<AlertAnswers> keepsThePart([&](const Alert &alert) {
        mount({});
        mount({card("camera")});
        return AlertAnswer::FirstButton + int(alert.buttons.indexOf("Keep"));
    });
    EXPECT_EQ(doCatalog(bench.volumes.path("camera"), 0, true, 0, {}, {}), 0);
    cancelEverything();
    bench.waitForEnd();
    // The checks below are for things that must not happen, so a late write of the ID file or a
    // late eject gets time to show up first.
    QThreadPool::globalInstance()->waitForDone();
    RunLoop::runFor(0.2);
    EXPECT_EQ(catalogNames(), QStringList{"camera"});
    EXPECT_TRUE(soCopyDeviceIDString(bench.volumes.path("camera")).isNull());
    EXPECT_EQ(platform::mountedVolumes().size(), 1);
}

TEST_F(Batch, IgnoresVolumesThatTheProgramMounted)
{
    const QByteArray share = R"(, "network": true, "remountUrl": "smb://nas/photos")";
    mount({card("share", share)});
    catSettingsBlock request;
    request.sourcePath = bench.volumes.path("share");
    setupCatalogingPrefs(request);
    const quint32 catalog = bench.catalog(request)->id();
    ASSERT_EQ(dbStoreCatExtras(catalog, CatalogField::VolumeAlias, "smb://nas/photos"), 0);
    // The share stays listed but unmounted, with its address, so that mountAVolumeFromCatalog can
    // mount it again while the batch window is open.
    mount({card("share", share + R"(, "mounted": false)")});

    bench.prefer("catalogAskSettings", true);
    struct Questions : CatalogingQuestions {
        DuplicateAnswer duplicate(const DuplicateQuestion &) override
        {
            return ++asked, DuplicateAnswer::Cancel;
        }
        bool editSettings(catSettingsBlock &) override { return ++asked, false; }
        int asked = 0;
    };
    const Installed<Questions> questions;
    CBatchCatalogController window;
    window.showGUI();
    mountAVolumeFromCatalog(catalog);
    waitUntil([&] { return window.findChild<CVolumeMenu *>()->count() == 1; });
    RunLoop::runFor(0.05);
    EXPECT_EQ(questions->asked, 0);
}

TEST_F(Batch, ListsEjectableVolumesAndOpensEmptyDrives)
{
    mount({R"({"mountPath": "DIR/inner"})", R"({"mountPath": "DIR/share", "remountUrl": "nfs://nas/a"})",
        R"({"emptyDrive": "/dev/sr0", "model": "Writer"})"});
    // The plain menu leaves out the empty drive; the one for ejectables leaves out inner and takes
    // in share, a network volume whose row has no ejectable mark.
    EXPECT_EQ(CVolumeMenu().count(), 2);
    CVolumeMenu menu(CVolumeMenu::Mode::OnlyEjectables);
    ASSERT_EQ(menu.count(), 3);
    EXPECT_EQ(menu.item(0)->text(), "Writer\nNo disc");
    EXPECT_TRUE(menu.selectedPaths().isEmpty());
    // An empty drive has no path, yet it can be ejected: it then leaves the menu, and share
    // becomes the selected entry.
    menu.doEject();
    waitUntil([&] { return menu.count() == 1; });
    EXPECT_TRUE(platform::emptyOpticalDrives().isEmpty());
    EXPECT_EQ(menu.selectedPaths(), QStringList{bench.volumes.path("share")});
}

TEST_F(Batch, EjectMenuEjectsTheVolumeItNames)
{
    VXEjectMenuController menu;
    Q_EMIT menu.aboutToShow();
    ASSERT_EQ(menu.actions().size(), 2);
    EXPECT_FALSE(menu.actions().first()->isEnabled());

    mount({R"({"mountPath": "DIR/inner"})", card("R&B")});
    Q_EMIT menu.aboutToShow();
    ASSERT_EQ(menu.actions().size(), 1);
    // The ampersand is doubled because a menu would take a single one as the mark of a shortcut
    // key.
    EXPECT_EQ(menu.actions().first()->text(), "R&&B");
    // The menu is not filled again after this change, so its first action still has to mean R&B,
    // although the card named first now heads the list.
    mount({card("first"), card("second"), card("R&B")});
    menu.actions().first()->trigger();
    waitUntil([] { return platform::mountedVolumes().size() == 2; });
    EXPECT_EQ(platform::mountedVolumes().last().name, "second");
}

TEST_F(Batch, FolderMenuFollowsTheDatabaseAndRemembersDepth)
{
    QSRFolderMenuController menu;
    EXPECT_FALSE(menu.isEnabled());
    const auto becomes = [&](const QString &entries) {
        waitUntil([&] { return entriesOf(menu) == entries; });
        EXPECT_EQ(entriesOf(menu), entries);
    };
    const quint32 outer = lsCreateNewCatalogFolder(0, "Rome");
    const quint32 inner = lsCreateNewCatalogFolder(lsCreateNewCatalogFolder(0, "trips"), "Rome");
    // Folders are indented by two spaces for a level, so the second Rome is the one inside trips.
    becomes("*Library||Rome|trips|  Rome");
    menu.selectFolder(inner);
    EXPECT_EQ(menu.selectedFolderID(), inner);
    EXPECT_EQ(QSRFolderMenuController().selectedFolderID(), inner);

    EXPECT_EQ(dbSetCatalogFolderName(inner, "Milan"), 0);
    EXPECT_EQ(lsKillCatFolder(outer), 0);
    becomes("Library||trips|*  Milan");
    bench.database.quit();
    bench.database.open();
    becomes("Library||trips|*  Milan");
    menu.selectFolder(0);
    EXPECT_EQ(menu.selectedFolderID(), 0u);
    EXPECT_EQ(Pref<QString>("selectedFolderName").get(), "");
}

TEST_F(Batch, FolderMenuTellsFoldersOfTheSameNameApart)
{
    lsCreateNewCatalogFolder(lsCreateNewCatalogFolder(0, "Anna"), "2020");
    const quint32 ben = lsCreateNewCatalogFolder(0, "Ben"), second = lsCreateNewCatalogFolder(ben, "2020");
    QSRFolderMenuController menu;
    // Both inner folders are named 2020, so the saved choice has to hold more than the name for a
    // new menu to find the right one.
    menu.selectFolder(second);
    EXPECT_EQ(menu.selectedFolderID(), second);
    EXPECT_EQ(QSRFolderMenuController().selectedFolderID(), second);
    Pref<QString>("selectedFolderName").set("Ben"); // by an older version
    EXPECT_EQ(QSRFolderMenuController().selectedFolderID(), ben);
}
