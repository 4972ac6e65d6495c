#include "browser/navigation/history.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/storage/announce.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/segmentedcontrol.h"
#include "core/base/notifications.h"
#include "standinview.h"
#include "standinwindow.h"

#include <QMenu>
#include <gtest/gtest.h>

namespace {
class History : public testing::Test {
protected:
    History() { window.load(view); }

    // The controller has to be told while the window still has the old root, because selection and
    // first visible item belong to the place being left.
    void visit(const ItemRef &root)
    {
        history->newRootItem(root, window.root, view.getSelection(), view.indexOfFirstVisibleItem());
        window.setNewRootItem(root);
    }

    // The signal is sent by hand, as a menu that is about to open would do, so that the entries
    // are up to date when read.
    QList<QAction *> menu(int segment) const
    {
        Q_EMIT control.segment(segment)->menu()->aboutToShow();
        return control.segment(segment)->menu()->actions();
    }

    // "places to go back to [current place] places to go forward to"
    std::string places() const
    {
        // The back menu begins with the nearest place, so each name goes in front: b, then a,
        // around [c] gives "a b [c]".
        QStringList names{'[' + window.root->name() + ']'};
        for (const QAction *place : menu(0))
            names.prepend(place->text());
        for (const QAction *place : menu(1))
            names.append(place->text());
        EXPECT_EQ(control.segment(0)->isEnabled(), !menu(0).isEmpty());
        EXPECT_EQ(control.segment(1)->isEnabled(), !menu(1).isEmpty());
        return names.join(' ').toStdString();
    }

    SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"a/1"}, {"a/2"}, {"a/3"}, {"b/1"}, {"c/1"}, {"d/1"}});
    const ItemRef a = itemAt(disk, "a"), b = itemAt(disk, "b"), c = itemAt(disk, "c"), d = itemAt(disk, "d");
    StandInWindow window;
    StandInView view;
    TavSegmentedControl control{"History"};
    KVNavigationButtonController *const history = new KVNavigationButtonController(&control, &window);
};
}

TEST_F(History, GoesBackAndForwardByStepsAndJumps)
{
    for (const ItemRef &root : {a, b, c, d})
        visit(root);
    control.segment(0)->click();
    EXPECT_EQ(places(), "a b [c] d");
    // Entry 1 is two steps away: from c past b to a.
    menu(0)[1]->trigger();
    EXPECT_EQ(places(), "[a] b c d");
    // Already at the oldest place, so this step back does nothing, and the step forward leads to
    // b.
    history->doNagivation(true);
    history->doNagivation(false);
    EXPECT_EQ(places(), "a [b] c d");
    // A new visit drops the places ahead, here c and d.
    visit(disk);
    EXPECT_EQ(places(), "a b [Disk]");
}

TEST_F(History, GoingBackRestoresSelectionAndScrollPosition)
{
    visit(a);
    view.selectItemByName("3");
    view.scrollItemAtIndexToTop(1);
    visit(b);
    history->doNagivation(true);
    EXPECT_EQ(namesOf(view.getSelection()), QStringList{"3"});
    EXPECT_EQ(view.indexOfFirstVisibleItem(), 1);
}

TEST_F(History, KeepsTwoHundredPlacesAndListsTwenty)
{
    // The roots alternate so that each visit leads to another place. The 210 visits leave more
    // places behind than are kept.
    for (int count = 0; count < 210; ++count)
        visit(count % 2 ? a : b);
    EXPECT_EQ(menu(0).size(), 20);
    int steps = 0;
    for (; history->canGoBack(); ++steps)
        history->doNagivation(true);
    EXPECT_EQ(steps, 200);
}

TEST_F(History, ForgetsPlacesThatAreGone)
{
    const ItemRef other = library.add("Other", {{"x/1"}});
    for (const ItemRef &root : {disk, a, other, b, c})
        visit(root);
    announce(Notify::ItemDeleted, a->token());
    EXPECT_EQ(places(), "Disk Other b [c]");
    // b lies in this catalog and goes along with it; c does too, but stays as the current place.
    announce(Notify::CatalogUpdated, disk->token());
    EXPECT_EQ(places(), "Other [c]");
    Notifications::center().post(Notify::DatabaseCleared);
    EXPECT_EQ(places(), "[c]");
}
