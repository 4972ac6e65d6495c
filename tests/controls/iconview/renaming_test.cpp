/*
 * Checks when renaming in place starts, what ends it and whether the new name reaches the
 * delegate. Tests either begin with Return through beginAndType() or click on a name and wait,
 * since a click starts the editor after a delay. ShownNames records a rename without changing its
 * names, so the same item can be renamed again under its old name.
 */
#include "shownnames.h"

#include <QApplication>
#include <QLineEdit>

using testing::ElementsAre;

namespace {
class IconViewRenaming : public testing::Test {
protected:
    // Waiting for a click to start the editor takes this long, so 20 ms keeps the tests short.
    // m_interval is initialized before this body runs and thus holds the value to restore.
    IconViewRenaming() { QApplication::setDoubleClickInterval(20); }
    ~IconViewRenaming() override { QApplication::setDoubleClickInterval(m_interval); }

    void beginAndType(int index, const QString &text)
    {
        view.selectItem(index, false);
        QTest::keyClick(&view, Qt::Key_Return);
        // A failed ASSERT leaves this helper but not the test that called it.
        ASSERT_TRUE(view.weAreEditing());
        // The keys go to the editor, which has the focus. They replace the name up to its
        // extension, so "a 1" gives "a 1.jpg".
        QTest::keyClicks(view.focusWidget(), text);
    }
    void press(Qt::Key key) { QTest::keyClick(view.focusWidget(), key); }
    QPoint nameOf(int index) const { return view.nameRectForItemAtIndex(index).center(); }
    void clickName(int index) { QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, nameOf(index)); }
    bool beginsByItself()
    {
        // Three intervals leave time for a pending start to happen, so false means that none was
        // pending.
        QTest::qWait(3 * QApplication::doubleClickInterval());
        return view.weAreEditing();
    }

    ShownNames view;

private:
    const int m_interval = QApplication::doubleClickInterval();
};
}

TEST_F(IconViewRenaming, ReturnAndTabAcceptAndEscapeDoesNot)
{
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Tab, Qt::Key_Escape}) {
        beginAndType(5, "a 1");
        // In the editor, the arrow key must not move the selection; item 5 stays selected.
        press(Qt::Key_Down);
        press(key);
        EXPECT_FALSE(view.weAreEditing());
        EXPECT_TRUE(view.hasFocus());
        EXPECT_THAT(view.selected(), ElementsAre(5));
    }
    // Two entries for three keys: Escape adds none.
    EXPECT_EQ(view.told, QStringList(2, "rename name 5.jpg to a 1.jpg"));

    view.selectItem(3, false); // this item can't be renamed
    QKeyEvent event(QEvent::KeyPress, Qt::Key_Return, {});
    QApplication::sendEvent(&view, &event);
    EXPECT_FALSE(view.weAreEditing());
    EXPECT_FALSE(event.isAccepted()); // the window's default button needs the key
}

TEST_F(IconViewRenaming, FollowsItsItemAndEndsWithIt)
{
    beginAndType(5, "new");
    // Item 5 becomes item 6, and the editor must move with it and still rename "name 5.jpg".
    view.changeNames([&] { view.names.prepend("first"); });
    EXPECT_TRUE(view.focusWidget()->geometry().contains(nameOf(6)));
    press(Qt::Key_Return);

    beginAndType(2, "gone");
    // The edited item disappears, so its text is dropped and not given to another item.
    view.changeNames([&] { view.names.removeAt(2); });
    EXPECT_FALSE(view.weAreEditing());
    beginAndType(2, "reloaded");
    view.reloadData();
    EXPECT_FALSE(view.weAreEditing());
    EXPECT_THAT(view.told, ElementsAre("rename name 5.jpg to new.jpg"));
}

TEST_F(IconViewRenaming, AnAlertThatTakesTheFocusDoesNotRenameAgain)
{
    QLineEdit other(&view);
    other.show();
    view.whileRenaming = [&] {
        // The editor must be closed before the delegate is called. Otherwise the loss of focus
        // below would accept the same text a second time.
        EXPECT_FALSE(view.weAreEditing());
        other.setFocus();
    };
    beginAndType(5, "one");
    press(Qt::Key_Return);
    view.whileRenaming = {};
    beginAndType(6, "two");
    // Here the loss of focus itself accepts the name.
    other.setFocus();
    EXPECT_TRUE(other.hasFocus());
    EXPECT_THAT(view.told, ElementsAre("rename name 5.jpg to one.jpg", "rename name 6.jpg to two.jpg"));
}

TEST_F(IconViewRenaming, AClickOnTheNameOfTheOnlyItemThatPeopleSelectedStartsIt)
{
    // Nothing is selected yet, so this click just selects the item.
    clickName(1);
    EXPECT_FALSE(beginsByItself());
    // Item 1 is now one of two selected items, which is not enough either.
    view.selectItem(2, true);
    clickName(1);
    EXPECT_FALSE(beginsByItself());
    view.selectItem(0, false); // as after a search
    clickName(0);
    EXPECT_FALSE(beginsByItself());
    // The arrow key selects item 1 on behalf of the user, unlike selectItem() above, so the next
    // click starts the editor.
    QTest::keyClick(&view, Qt::Key_Right);
    clickName(1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.weAreEditing(); }));
}

TEST_F(IconViewRenaming, DoesNotStartAfterADoubleClickAKeyADragOrAReload)
{
    clickName(0);
    // This click on the selected item would start the editor if the double click didn't follow.
    clickName(0);
    view.mouse(QEvent::MouseButtonDblClick, nameOf(0));
    view.mouse(QEvent::MouseButtonRelease, nameOf(0), {});
    EXPECT_FALSE(beginsByItself());

    view.mouse(QEvent::MouseButtonPress, nameOf(0));
    view.mouse(QEvent::MouseMove, nameOf(1));
    view.mouse(QEvent::MouseButtonRelease, nameOf(1), {});
    EXPECT_FALSE(beginsByItself());

    clickName(0);
    press(Qt::Key_3);
    EXPECT_FALSE(beginsByItself());

    clickName(0);
    view.reloadData();
    // Item 0 is selected again, but the start that was pending before the reload must not survive.
    view.selectItem(0, false);
    EXPECT_FALSE(beginsByItself());
}
