// What every view style must do (controls/commands/viewcontrollerprotocol.h).
#include "browser/itemwindow/viewstyles.h"
#include "browser/navigation/navigationbar.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "core/preferences/preferences.h"
#include "standinwindow.h"

#include <QApplication>
#include <QLineEdit>
#include <QPrinter>
#include <QTest>
#include <gtest/gtest.h>

namespace {

// "p10" to "p69" in a window that has room for only some of them.
class ItemViewContract : public testing::TestWithParam<ViewStyle> {
protected:
    ItemViewContract()
        : view(GetParam().make())
    {
        window.root = disk;
        // The bar is in place before the view is loaded, so the view can already ask the window
        // for it.
        window.navBar = new VXNavigationBarController(&window, &window);
        window.navBar->hide();
        window.load(*view);
        window.show();
        settle();
    }
    ~ItemViewContract() override
    {
        // Members are destroyed in reverse order, the view before the window. The view is
        // therefore unloaded while the window is still whole, and the pointer is cleared because
        // the window outlives the view.
        view->unloadVXView();
        window.view = nullptr;
    }

    static std::vector<SampleFile> files()
    {
        // This makes a folder "z" with a file inside. The disk thus shows 60 files and one folder,
        // 61 items at indexes 0 to 60, with "z" at the end when sorted by name.
        std::vector<SampleFile> all = {{"z/inside"}};
        for (int number = 10; number < 70; ++number)
            all.push_back({QString("p%1").arg(number)});
        return all;
    }
    static void settle()
    {
        // Several short turns of the event loop also handle events that were posted during an
        // earlier turn.
        for (int turn = 0; turn < 4; ++turn)
            QTest::qWait(2);
    }

    ItemRef item(const QString &name) const { return itemAt(disk, name); }
    int indexOf(const QString &name) const { return view->indexOfTavrolindItem(item(name)); }
    std::string selected() const { return namesOf(view->getSelection()).join(' ').toStdString(); }
    void remove(const QString &name) const
    {
        // ASSERT_EQ leaves just this function when it fails, and the calling test goes on. The
        // item is looked up by name at each call, so it must still be there.
        ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), item(name)->itemSubID()), 0);
    }

    // The order of these members matters: the disk is added to the library, and the view must be
    // destroyed before the window it is loaded into.
    SampleLibrary library;
    const ItemRef disk = library.add("Disk", files());
    StandInWindow window;
    const std::unique_ptr<ItemViewController> view;
};

TEST_P(ItemViewContract, FindsSelectsAndStepsFromItemToItem)
{
    ASSERT_EQ(view->numItemsInView(), 61);
    EXPECT_EQ(view->tavrolindItemAtIndex(0)->name(), "p10");
    EXPECT_EQ(indexOf("p12"), 2);
    EXPECT_EQ(view->indexOfTavrolindItem(disk), view->noItem);
    EXPECT_EQ(view->indexOfTavrolindItem(nullptr), view->noItem);
    EXPECT_FALSE(view->tavrolindItemAtIndex(view->noItem));
    EXPECT_FALSE(view->tavrolindItemAtIndex(61));

    // The steps run in order, and each starts with the selection that the one before left. An
    // index past the end keeps "p11", but an unknown name clears the selection. "P14" is unknown
    // because capitals count.
    const struct {
        const char *what;
        std::function<void()> select;
        const char *selected;
    } steps[] = {
        {"index", [&] { view->selectItemAtIndex(1); }, "p11"},
        {"no such index", [&] { view->selectItemAtIndex(61); }, "p11"},
        {"name", [&] { view->selectItemByName("p13"); }, "p13"},
        {"no such name", [&] { EXPECT_FALSE(view->selectItemByName("P14")); }, ""},
        {"token", [&] { view->selectItemByToken(item("p14")->token()); }, "p14"},
        {"reveal", [&] { view->revealAndSelectItem(item("p68")); }, "p68"},
        {"next", [&] { EXPECT_TRUE(view->goToNextOrPreviousItem(true)); }, "p69"},
        {"several",
            [&] {
                // The disk isn't among its own children and is dropped. The other two come back in
                // the order of the view, not in the order given.
                view->selectItems({item("p12"), disk, item("p11")});
            },
            "p11 p12"},
        {"next of several", [&] { EXPECT_TRUE(view->goToNextOrPreviousItem(true)); }, "p13"},
        {"first", [&] { view->selectItemAtIndex(0); }, "p10"},
        {"none before it", [&] { EXPECT_FALSE(view->goToNextOrPreviousItem(false)); }, "p10"},
        {"one that is not shown", [&] { view->selectItems({disk}); }, ""},
    };
    for (const auto &step : steps) {
        step.select();
        EXPECT_EQ(selected(), step.selected) << step.what;
    }
    view->selectItems({item("p12"), item("p13")});
    // 61 items less the two selected ones leave 59, beginning with "p10" at index 0.
    view->invertSelection();
    EXPECT_EQ(view->numSelected(), 59);
    EXPECT_EQ(view->indexOfFirstSelectedItem(), 0);
    view->selectAll();
    EXPECT_EQ(view->numSelected(), 61);

    ItemList all = view->getSelection();
    std::ranges::reverse(all);
    view->selectItemAtIndex(1);
    view->selectItems(all);
    EXPECT_EQ(view->numSelected(), 61);
    // After the reversal the last entry is "p10". A view that took a list of 61 items to mean
    // everything would select 61 here instead of 60.
    all.last() = disk; // as many as are shown, but one of them isn't
    view->selectItems(all);
    EXPECT_EQ(view->numSelected(), 60);
}

TEST_P(ItemViewContract, TellsTheWindowOnceAndCanUndoASelection)
{
    view->selectItemByName("p12");
    // Reports of the first selection have to be through before the counter is set to 0, or they
    // would be added to the one expected below.
    settle();
    window.selectionReports = 0;
    view->selectItems({item("p13"), item("p14"), item("p15")});
    settle();
    EXPECT_EQ(window.selectionReports, 1);
    UndoManager::singleton().undo();
    settle();
    EXPECT_EQ(selected(), "p12");

    view->openItems();
    EXPECT_EQ(namesOf(window.opened), QStringList{"p12"});
    view->tabKeyPressed(false);
    EXPECT_EQ(window.tabKeys, 1);
}

TEST_P(ItemViewContract, ARenamedItemStaysSelectedAndInSight)
{
    view->selectItemByName("p12");
    settle();
    ASSERT_EQ(view->indexOfFirstVisibleItem(), 0);
    // "zz" sorts after "z" and so moves from near the top to the very end. The first visible index
    // can exceed 0 only if the view has scrolled along.
    ASSERT_EQ(item("p12")->renameTo("zz", false), 0);
    settle();
    EXPECT_EQ(selected(), "zz");
    EXPECT_GT(view->indexOfFirstVisibleItem(), 0);
}

TEST_P(ItemViewContract, NeitherSelectionNorPlaceJumpWhenItemsChange)
{
    view->scrollItemAtIndexToTop(indexOf("p38"));
    view->selectItems({item("p39"), item("p40")});
    settle();
    // The item is kept and not its index, because the index shifts as items come and go above it.
    const ItemRef top = view->tavrolindItemAtIndex(view->indexOfFirstVisibleItem());
    const quint32 catalog = disk->itemID();
    const struct {
        const char *what;
        std::function<void()> change;
        // The number of items expected after the step, counted on from the step before: 61 + 6 =
        // 67, unchanged by the renaming, then 66, 65 and, without "p20" to "p29", 55.
        int count;
    } steps[] = {
        {"added",
            [&] {
                for (const char *name : {"a", "b", "c", "d", "e", "f"})
                    ASSERT_EQ(dbCatItemAddItem(catalog, 0, {name}), 0);
            },
            67},
        {"renamed", [&] { EXPECT_EQ(item("p11")->renameTo("q", false), 0); }, 67},
        {"deleted", [&] { remove("p12"); }, 66},
        {"moved",
            [&] {
                EXPECT_EQ(
                    dbMoveCatItemToNewFolder(catalog, item("p13")->itemSubID(), item("z")->itemSubID()), 0);
            },
            65},
        {"in bulk",
            [&] {
                // The ten deletions happen between these two notices, and the view has to be right
                // once the second is out.
                Notifications::center().post(Notify::StopUpdates);
                for (int number = 20; number < 30; ++number)
                    remove(QString("p%1").arg(number));
                Notifications::center().post(Notify::BulkChangeDone);
            },
            55},
    };
    // In a grid the first visible item is the first of its row, so the place may be off by up to
    // three items when those above it change.
    constexpr int cellsInARow = 4;
    for (const auto &step : steps) {
        step.change();
        settle();
        EXPECT_EQ(view->numItemsInView(), step.count) << step.what;
        EXPECT_EQ(selected(), "p39 p40") << step.what;
        EXPECT_LT(std::abs(view->indexOfFirstVisibleItem() - view->indexOfTavrolindItem(top)), cellsInARow)
            << step.what;
    }
}

TEST_P(ItemViewContract, FiltersSortsAndKeepsTheSelection)
{
    view->selectItems({item("p15"), item("p41")});
    window.navBar->findChild<QLineEdit *>()->insert("5");
    settle();
    // Six names end in 5, "p15" to "p65", and ten begin with "p5". As "p55" is in both groups,
    // that makes 15.
    EXPECT_EQ(view->numItemsInView(), 15);
    EXPECT_EQ(selected(), "p15");
    window.navBar->resetDisplayFilter();
    EXPECT_EQ(view->numItemsInView(), 61);
    // "p41" was filtered out and thereby deselected, and it doesn't come back with the filter
    // gone.
    EXPECT_EQ(selected(), "p15");

    if (view->showSortOrderMenu()) {
        // Without a stored choice each run starts from the same order, so the click on the
        // direction button brings "z" from the end to the front.
        UserDefaults::standard().remove("sortPopupidx");
        QTest::mouseClick(window.navBar->findChild<QWidget *>("navSortDirectionButton"), Qt::LeftButton);
        EXPECT_EQ(view->tavrolindItemAtIndex(0)->name(), "z");
        EXPECT_EQ(selected(), "p15");
    }
}

TEST_P(ItemViewContract, PrintsAndLetsGoOfEverything)
{
    QPrinter printer;
    printer.setOutputFileName(library.path("view.pdf"));
    EXPECT_EQ(view->print(printer), Result::Ok);
    QFile pdf(printer.outputFileName());
    ASSERT_TRUE(pdf.open(QFile::ReadOnly));
    // Counts the page objects in the raw PDF. The line break keeps "/Type /Pages", the list of
    // pages, out of the count.
    EXPECT_GE(pdf.readAll().count("/Type /Page\n"), 1);

    view->selectAll();
    // The destructor of the fixture unloads the view once more, so a view must put up with being
    // unloaded twice.
    view->unloadVXView();
    // Set to 0 after the unloading, which may still report. The deletion of the selected "p10"
    // must no longer reach the window.
    window.selectionReports = 0;
    remove("p10");
    settle();
    EXPECT_EQ(window.selectionReports, 0);
}

// Adds nothing to the fixture; its own name lets the test below run for one style instead of each
// of them.
class GalleryView : public ItemViewContract { };

TEST_P(GalleryView, KeepsTheLargePhotoVisibleInTheStrip)
{
    view->selectItems({item("p60")});
    view->scrollItemAtIndexToTop(0); // as when people come from another style
    settle();
    // "p60" is at index 50, far from the index 0 scrolled to above. The strip has to start between
    // 39 and 50 to contain it.
    const int shown = indexOf("p60"), first = view->indexOfFirstVisibleItem();
    constexpr int mostInStrip = 12;
    EXPECT_TRUE(first <= shown && shown < first + mostInStrip) << first;
}

INSTANTIATE_TEST_SUITE_P(Strip, GalleryView, testing::Values(*findViewStyle(VXViewStyle::Gallery)));

// The command becomes part of the test's name, so each style needs a different one made of
// letters, digits or underscores.
INSTANTIATE_TEST_SUITE_P(Styles, ItemViewContract,
    testing::ValuesIn(viewStyles().begin(), viewStyles().end()),
    [](const auto &style) { return std::string(style.param.command); });

}
