/*
 * Runs the catalog chooser on a small sample library and checks what it lists, what it returns and
 * what it leaves untouched. Each test hands choose() an action that works the dialog's buttons and
 * list; choose() opens the dialog and turns the outcome into a string. The list as it stood on
 * opening is kept in shown, so one call can be checked from both sides. Folders and catalogs come
 * from the fixture, which builds the same tree for each test.
 */
#include "browser/sourcelist/catalogselector.h"

#include "catalog/fixtures/samplelibrary.h"
#include "catalog/storage/announce.h"
#include "controls/lists/outlineview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/preferences/pref.h"
#include "core/preferences/preferences.h"
#include "support/dialogs.h"

#include <QTest>
#include <gtest/gtest.h>

namespace {
class CatalogSelection : public testing::Test {
protected:
    static std::string rows(const KVOutlineView &list)
    {
        QStringList names;
        // Row 0 is left out, so the text begins with the row below it. A star marks a selected
        // row, as in "Disk Shelf* Box".
        for (int row = 1; row < list.numberOfRows(); ++row)
            names << list.itemAtRow(row)->name() + (list.selectedRows().contains(row) ? "*" : "");
        return names.join(' ').toStdString();
    }
    std::string choose(
        const CatalogChoice &choice, const std::function<void(QWidget &, KVOutlineView &)> &act)
    {
        // This has to come before the dialog opens, because displayCatSelection returns only when
        // the dialog has been closed. The rows are noted before act runs, so shown tells the state
        // before any click.
        inNextDialog([&](QWidget &dialog) {
            auto &list = *dialog.findChild<KVOutlineView *>();
            shown = rows(list);
            act(dialog, list);
        });
        const auto chosen = CatalogSelectorWindow().displayCatSelection(&window, choice);
        // Accepting with nothing selected gives "", while a cancelled dialog has no value at all
        // and gives "cancelled".
        return chosen ? namesOf(*chosen).join(' ').toStdString() : "cancelled";
    }
    static void ok(QWidget &dialog) { control(dialog, "OK").click(); }

    SampleLibrary library;
    // Members are initialised from top to bottom: the library first, then Shelf, then Box inside
    // it, then the catalogs that need these folders.
    const ItemRef shelf = library.addFolder("Shelf"), box = library.addFolder("Box", shelf);
    const ItemRef disk = library.add("Disk", {{"folder/file"}}), tape = library.add("Tape", {{"file"}}, box),
                  film = library.add("Film", {{"file"}}, shelf);
    QWidget window;
    std::string shown;
};
}

TEST_F(CatalogSelection, ReturnsEachCatalogOnce)
{
    // Shelf stands for the catalogs at any depth in it, Film and Tape. Tape is also selected by
    // itself and must still come back once.
    EXPECT_EQ(choose({.selected = {shelf, tape}}, [](QWidget &dialog, auto &) { ok(dialog); }), "Film Tape");
    EXPECT_EQ(shown, "Disk Shelf* Box Tape* Film");

    const auto selectNone = [](QWidget &dialog, auto &) {
        control(dialog, "Select All").click();
        control(dialog, "Select None").click();
        ok(dialog);
    };
    EXPECT_EQ(choose({.selected = {disk}}, selectNone), "");
    EXPECT_EQ(
        choose({.selected = {disk}}, [](QWidget &dialog, auto &) { control(dialog, "Cancel").click(); }),
        "cancelled");
}

TEST_F(CatalogSelection, RespectsTheLimitsSetByItsWindow)
{
    const auto selectAll = [](QWidget &dialog, auto &) {
        control(dialog, "Select All").click();
        ok(dialog);
    };
    // Folders are not selected here, yet the catalogs inside them are.
    EXPECT_EQ(choose({.canSelectFolders = false}, selectAll), "Disk Tape Film");

    const auto selectTwo = [](QWidget &dialog, KVOutlineView &list) {
        EXPECT_FALSE(findControl(dialog, "Select All"));
        const auto click = [&](int row) {
            QTest::mouseClick(list.viewport(), Qt::LeftButton, Qt::ControlModifier,
                list.visualRect(list.indexAtRow(row)).center());
        };
        // Row 1 is Disk and row 3 is Box. A click with Control would add to a multiple selection,
        // so Tape would be in the result if the second click counted.
        click(1);
        click(3);
        ok(dialog);
    };
    EXPECT_EQ(choose({.canSelectMultipleCatalogs = false}, selectTwo), "Disk");
}

TEST_F(CatalogSelection, OpensTheFoldersAroundWhatIsSelected)
{
    const QString key = "testOpenFolders";
    const auto accept = [](QWidget &dialog, auto &) { ok(dialog); };
    EXPECT_EQ(choose({.savedOpenFolderPrefKey = key}, accept), "");
    EXPECT_EQ(shown, "Disk Shelf");
    // Nothing was selected before, so Shelf stayed closed. Now both folders above Tape must open
    // to show it.
    EXPECT_EQ(choose({.selected = {tape}, .savedOpenFolderPrefKey = key}, accept), "Tape");
    EXPECT_EQ(shown, "Disk Shelf Box Tape* Film");
}

TEST_F(CatalogSelection, LeavesTheMainListAndTheLibraryAlone)
{
    choose({.selected = {disk}}, [&](QWidget &, KVOutlineView &list) {
        QTest::keyClick(&list, Qt::Key_F2);
        EXPECT_FALSE(list.editor());
        QTest::keyClick(&list, Qt::Key_Delete);
        // Tape is in the list already, so this news must not add a row or drop the selection. The
        // run loop gets a moment to deliver it before the rows are compared.
        Notifications::center().post(Notify::CatalogCreated, tape->token());
        RunLoop::runFor(0.01);
        EXPECT_EQ(rows(list), "Disk* Shelf Box Tape Film");
        // Closing the top row changes which folders are open, which must not reach the main list's
        // stored state checked below.
        list.collapse(list.indexAtRow(0));
        QTest::keyClick(&list, Qt::Key_Return); // the dialog's OK
    });
    for (const char *key : {"LibraryWasOpen", "sourceSelection", "srcViewOpenFolderPathsArray"})
        EXPECT_FALSE(Pref<QString>(key).isStored()) << key;
}
