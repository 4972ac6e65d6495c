#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/storage/announce.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "standinview.h"
#include "standinwindow.h"

#include <gtest/gtest.h>

namespace {
class ItemView : public testing::Test {
protected:
    ItemView()
    {
        window.root = disk;
        window.load(view);
        settle();
        window.selectionReports = 0;
        view.heard.clear();
    }

    static void settle() { RunLoop::runFor(0.01); }
    std::string selected() const { return namesOf(view.getSelection()).join("").toStdString(); }

    SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"a"}, {"b"}, {"c"}, {"d"}, {"e"}});
    StandInWindow window;
    // Declared last and so destroyed first, while its window and the library still exist.
    StandInView view;
};
}

TEST_F(ItemView, ReportsItsSelectionOncePerTurnOfTheEventLoop)
{
    EXPECT_EQ(selected(), "a");
    for (const char *name : {"b", "c", "d"})
        view.selectItemByName(name);
    // The three choices wait for a single report, which then finds the last of them, d.
    EXPECT_EQ(window.selectionReports, 0);
    settle();
    EXPECT_EQ(window.selectionReports, 1);
    EXPECT_EQ(selected(), "d");
}

TEST_F(ItemView, SelectingCanBeUndoneWhenTheNumberChanges)
{
    UndoManager &history = UndoManager::singleton();
    view.selectItemByName("b");
    settle();
    // From a to b the number selected stays at one, so there is nothing to undo. Selecting all
    // changes it from one to five.
    EXPECT_FALSE(history.canUndo());

    view.selectAll();
    settle();
    history.undo();
    settle();
    EXPECT_EQ(selected(), "b");
    EXPECT_FALSE(history.canUndo());
    history.redo();
    settle();
    EXPECT_EQ(selected(), "abcde");

    ASSERT_TRUE(history.canUndo());
    // The undo manager outlives the view, so unloading has to take away the steps that would act
    // on it.
    view.unloadVXView();
    EXPECT_FALSE(history.canUndo());
}

TEST_F(ItemView, StepsFromTheEndsOfItsSelection)
{
    // Going on starts from the last selected item and going back from the first, so b and d lead
    // to e or a. At either end the whole selection stays and the call returns false.
    const struct {
        QStringList from;
        bool next;
        const char *to;
        bool moves;
    } cases[] = {
        {{"b", "d"}, true, "e", true},
        {{"b", "d"}, false, "a", true},
        {{"b", "e"}, true, "be", false},
        {{"a"}, false, "a", false},
    };
    for (const auto &step : cases) {
        ItemList items;
        for (const QString &name : step.from)
            items << itemAt(disk, name);
        view.selectItems(items);
        EXPECT_EQ(view.goToNextOrPreviousItem(step.next), step.moves) << step.to;
        EXPECT_EQ(selected(), step.to);
    }
}

TEST_F(ItemView, IgnoresChangesDuringABulkChangeAndKeepsItsPlace)
{
    view.selectItemByName("e");
    // Index 3 is d. Once a and b are gone d has index 1, so the place has to be kept by item and
    // not by number.
    view.scrollItemAtIndexToTop(3);
    Notifications::center().post(Notify::StopUpdates);
    for (const char *name : {"a", "b"})
        ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), itemAt(disk, name)->itemSubID()), 0);
    EXPECT_EQ(view.heard, QStringList());

    Notifications::center().post(Notify::BulkChangeDone);
    EXPECT_EQ(view.heard, QStringList{"read"});
    EXPECT_EQ(view.numItemsInView(), 3);
    EXPECT_EQ(selected(), "e");
    EXPECT_EQ(view.tavrolindItemAtIndex(view.indexOfFirstVisibleItem())->name(), "d");
}

TEST_F(ItemView, HearsOfChangesUntilItIsUnloaded)
{
    const auto announceAll = [&] {
        for (const auto &name : {Notify::ItemAdded, Notify::ItemRenamed, Notify::LabelChanged,
                 Notify::ItemMoved, Notify::ItemDeleted})
            announce(name, itemAt(disk, "c")->token());
    };
    announceAll();
    EXPECT_EQ(view.heard.join(' '), "added renamed changed moved deleted");

    view.heard.clear();
    // This leaves a report waiting; unloading has to cancel it, or settle would deliver it.
    view.selectAll();
    view.unloadVXView();
    announceAll();
    settle();
    EXPECT_EQ(view.heard, QStringList());
    EXPECT_EQ(window.selectionReports, 0);
}
