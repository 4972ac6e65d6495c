/*
 * Imports one list through the real import window, driven the way a user would. Each function
 * given to inNextDialog must be registered before the call that opens its dialog, so the one for
 * the file panel is set inside the one for the window. The first round cancels both dialogs, and
 * the second chooses list.xml and waits for the import manager before looking at the catalogs.
 */
#include "importers/windows/importwindow.h"

#include "catalog/library/folderdata.h"
#include "cataloging/workbench/workbench.h"
#include "importers/importmanager.h"
#include "support/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QTest>

// The answer expected for a name without a folder; 0 would not do, as the lookups here pass it as
// the parent.
static constexpr quint32 noFolder = ~quint32(0);

// Chooses this format in the import window, and the folder "Old lists" for new catalogs.
static void choose(const QWidget &window, const QString &format)
{
    window.findChild<QComboBox *>()->setCurrentText(format);
    control<QCheckBox>(window, "Put the new catalogs in this folder:").setChecked(true);
    window.findChild<QLineEdit *>()->setText("Old lists");
}

TEST(ImportWindow, PutsChosenFilesIntoTheNamedFolder)
{
    Workbench bench;
    bench.write("list.xml",
        "<Broken_X_Database><CD_DVD Name=\"Holiday\"><File Name=\"a\"/></CD_DVD></Broken_X_Database>");
    const QString format = "Broken Cross Disk Manager Windows XML Export";
    inNextDialog([&](QWidget &window) {
        const auto *formats = window.findChild<QComboBox *>();
        // Separators count as items of a combo box, so the last format has index 34.
        EXPECT_EQ(formats->count(), 31 + 4); // with the separators between their groups
        EXPECT_EQ(formats->itemText(0), "Pellimor 5 Database Folder");
        EXPECT_EQ(formats->itemText(formats->count() - 1), "WinCatalog database ('.w3cat')");
        choose(window, format);
        inNextDialog([](QWidget &panel) { static_cast<QDialog &>(panel).reject(); });
        control(window, "Choose...").click();
        EXPECT_TRUE(window.isVisible());
        // The folder name is already typed in, but a cancelled panel must not create the folder.
        EXPECT_EQ(dbGetCatFolderIDFromName(0, "Old lists"), noFolder);
        static_cast<QDialog &>(window).reject();
    });
    runImportGUI(nullptr);

    inNextDialog([&](QWidget &window) {
        EXPECT_EQ(window.findChild<QComboBox *>()->currentText(), format);
        choose(window, format);
        inNextDialog([&](QWidget &panel) {
            auto &files = static_cast<QFileDialog &>(panel);
            files.setDirectory(bench.path());
            files.selectFile("list.xml");
            static_cast<QDialog &>(panel).accept();
        });
        control(window, "Choose...").click();
    });
    runImportGUI(nullptr);
    // The import can outlast the window; qWaitFor keeps events running meanwhile.
    EXPECT_TRUE(QTest::qWaitFor([] { return VXImportManager::singleton().isIdle(); }, 60'000));
    const QList<CatalogRef> catalogs = CatalogList::singleton().all();
    ASSERT_EQ(catalogs.size(), 1);
    EXPECT_EQ(catalogs[0]->name(), "Holiday");
    EXPECT_EQ(catalogs[0]->block().mCatFolderID, dbGetCatFolderIDFromName(0, "Old lists"));
    EXPECT_TRUE(bench.alerts.isEmpty());
}
