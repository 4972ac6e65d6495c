/*
 * Checks where windows are placed: a saved position is restored if it is on a screen, and
 * questions go over the window in use.
 */
#include "controls/dialogs/windowposition.h"

#include <QApplication>
#include <QDialog>
#include <QMainWindow>
#include <QTest>
#include <gtest/gtest.h>

TEST(WindowPosition, IsRestoredOnlyOnAScreen)
{
    const QPoint start(11, 22);
    // The origin counts as no position, and 90,000 is beyond any screen; in both cases the window
    // stays where it was.
    for (const auto &[saved, expected] :
        {std::pair{QPoint(120, 80), QPoint(120, 80)}, {QPoint(), start}, {QPoint(90'000, 80), start}}) {
        QWidget before, after;
        before.move(saved);
        saveWindowPos(&before, "testWindow");
        after.move(start);
        restoreWindowPos(&after, "testWindow");
        EXPECT_EQ(after.pos(), expected);
    }
}

TEST(WindowPosition, QuestionsOpenOverTheWindowThatPeopleWorkIn)
{
    QMainWindow main;
    QWidget tool;
    for (QWidget *window : {static_cast<QWidget *>(&main), &tool}) {
        window->show();
        window->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(window, 30'000));
    }
    {
        // The panel is destroyed at the end of this block, and the tool must be the answer right
        // after that, without waiting for the desktop.
        QDialog panel(&tool);
        panel.open();
        ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &panel; }, 30'000));
        EXPECT_EQ(windowToCover(), &panel);
    }
    EXPECT_EQ(windowToCover(), &tool) << "the panel has closed";
}
