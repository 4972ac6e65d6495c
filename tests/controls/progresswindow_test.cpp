/*
 * Tests the windows that show progress: one that lists running tasks, and a modal panel for work
 * that people wait for. The tests start work through the progress functions, let the event loop
 * run and then look for visible buttons and labels among the widgets of the program. The list of
 * tasks, the modal progress and the windows are shared by the tests, so each test removes the work
 * it has started. Much of it concerns the moment of opening: the windows must not take keys from
 * people who type, or cover a question.
 */
#include "cataloging/cataloging.texts.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/progresswindow.h"
#include "core/feedback/feedback.texts.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/multiprogress.h"
#include "core/text/common.texts.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

// Finds the windows like people do, by their texts.
class ProgressWindows : public testing::Test {
protected:
    // Runs once before the first test, as the setting is meant for the whole program.
    static void SetUpTestSuite() { showProgressInWindows(); }

    static QList<QPushButton *> buttons(const QString &text)
    {
        // Windows are opened and updated by the event loop, so it has to run before anything is
        // looked up. This also means that each call lets 0.05 s pass.
        RunLoop::runFor(0.05);
        QList<QPushButton *> found;
        for (QWidget *widget : QApplication::allWidgets()) {
            auto *button = qobject_cast<QPushButton *>(widget);
            // The ampersand marks the shortcut letter of a button and is not part of what people
            // read: "&Stop" counts as "Stop".
            if (button && button->isVisible() && button->text().remove('&') == text)
                found.append(button);
        }
        return found;
    }
    static bool isShown(const QString &text)
    {
        RunLoop::runFor(0.05);
        for (QWidget *widget : QApplication::allWidgets()) {
            const auto *label = qobject_cast<QLabel *>(widget);
            // The whole text must match, so a title whose tags were taken as formatting can still
            // be told apart only by its source text.
            if (label && label->isVisible() && label->text() == text)
                return true;
        }
        return false;
    }
};

TEST_F(ProgressWindows, ListRunningWorkWithItsButtons)
{
    quint32 photos = 0, music = 0;
    bool stopped = false;
    // The title contains an ampersand and tags to show that it appears unchanged.
    multiProgressCreate("R&D <b>photos</b>", Text::Cataloging, Text::Cancel, 2000, &photos);
    multiProgressCreate("Music", Text::Cataloging, Text::Cancel, 0, &music);
    multiProgressSetProgressAmount(photos, &stopped, 500);
    EXPECT_TRUE(isShown("R&D <b>photos</b>"));
    // 500 of 2000 are done, which leaves 1500. A total of 0, as for the music, gives no such
    // number.
    EXPECT_TRUE(isShown("1,500 left"));
    ASSERT_EQ(buttons("Cancel").size(), 2);
    // Several buttons have the same text. Their accessible names begin with it, followed by a
    // colon and what they belong to.
    EXPECT_EQ(buttons("Cancel")[0]->accessibleName().section(": ", 0, 0), "Cancel");

    multiProgressSetCanPause(photos, true);
    ASSERT_EQ(buttons("Pause").size(), 1);
    QTest::mouseClick(buttons("Pause")[0], Qt::LeftButton);
    EXPECT_TRUE(multiProgressStates()[0].isPaused);
    ASSERT_EQ(buttons("Continue").size(), 1);

    // The order of the widgets isn't fixed, so the right button is found by its accessible name.
    for (QPushButton *cancel : buttons("Cancel")) {
        if (cancel->accessibleName().contains("photos"))
            QTest::mouseClick(cancel, Qt::LeftButton);
    }
    EXPECT_TRUE(multiProgressUserDidCancel(photos));
    EXPECT_FALSE(multiProgressUserDidCancel(music));
    EXPECT_FALSE(isShown("R&D <b>photos</b>")) << "stopped work leaves at once";
    multiProgressRemoveProgress(music);
    EXPECT_TRUE(buttons("Cancel").isEmpty());
    // The row has left the window already, but the work itself still has to be ended by its owner.
    multiProgressRemoveProgress(photos);
}

TEST_F(ProgressWindows, OpenOverTheWindowThatPeopleWorkIn)
{
    // Qt remembers that a window was moved and then keeps its position. Earlier tests have opened
    // the window, so this mark is removed to have it placed anew.
    for (QWidget *window : QApplication::topLevelWidgets())
        window->setAttribute(Qt::WA_Moved, false); // as when it opens for the first time
    QMainWindow main;
    main.setGeometry(250, 300, 500, 250);
    main.show();
    // The active window decides where the progress opens, so it must be active before the work
    // starts.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main));
    quint32 work = 0;
    multiProgressCreate("Music", Text::Cataloging, Text::Cancel, 0, &work);
    ASSERT_EQ(buttons("Cancel").size(), 1);
    EXPECT_TRUE(main.geometry().contains(buttons("Cancel")[0]->window()->geometry()));
    multiProgressRemoveProgress(work);
}

TEST_F(ProgressWindows, StayOnTheScreenWithManyTasks)
{
    QMainWindow main;
    // The window starts low on the screen, so that a list growing downwards would soon leave it.
    main.setGeometry(150, 450, 500, 300);
    main.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main));
    // The list has its full length from the start, so the addresses given to `multiProgressCreate`
    // stay valid.
    QList<quint32> tasks(12);
    for (quint32 &task : tasks) {
        multiProgressCreate("Disk", Text::Cataloging, Text::Cancel, 0, &task);
        ASSERT_FALSE(buttons("Cancel").isEmpty());
        const QWidget *window = buttons("Cancel")[0]->window();
        // Checked after each task, including the title bar, because the window grows step by step.
        EXPECT_TRUE(window->screen()->availableGeometry().contains(window->frameGeometry()));
    }
    for (const quint32 task : tasks)
        multiProgressRemoveProgress(task);
}

TEST_F(ProgressWindows, AClosedWindowReopensForNewWork)
{
    quint32 work = 0;
    multiProgressCreate("Photos", Text::Cataloging, Text::Cancel, 0, &work);
    ASSERT_EQ(buttons("Cancel").size(), 1);
    QWidget *window = buttons("Cancel")[0]->window();
    // The window accepts being closed, since a refusal would also stop the program from quitting.
    // As the work is still running, it appears again in the next turns of the event loop.
    EXPECT_TRUE(window->close()) << "otherwise, the program could not quit";
    RunLoop::runFor(0.05);
    EXPECT_TRUE(window->isVisible());
    multiProgressRemoveProgress(work);
    RunLoop::runFor(0.05);
    EXPECT_FALSE(window->isVisible());
}

TEST_F(ProgressWindows, ReturnTheFocusWhenTheyClose)
{
    QMainWindow main;
    main.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main));
    // The progress window has to become active first; otherwise, the later check would pass
    // without any change of focus.
    const auto panelHasOpened = [&] {
        return QTest::qWaitFor([&] { return QApplication::activeWindow() != &main; }, 30'000);
    };
    const auto mainHasKeys = [&] {
        return QTest::qWaitFor([&] { return QApplication::activeWindow() == &main; }, 30'000);
    };
    quint32 work = 0;
    multiProgressCreate("Photos", Text::Cataloging, Text::Stop, 0, &work);
    ASSERT_TRUE(panelHasOpened());
    multiProgressRemoveProgress(work);
    EXPECT_TRUE(mainHasKeys()) << "after work that people see in the list";

    VXModalProgress &progress = VXModalProgress::sharedProgress();
    progress.initProgress("Delete", Text::Processing, 10, Text::Stop);
    ASSERT_TRUE(panelHasOpened());
    progress.removeProgress();
    EXPECT_TRUE(mainHasKeys()) << "after work that people wait for";
}

TEST_F(ProgressWindows, NeverOpenOverAQuestion)
{
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    QDialog question;
    progress.initProgress("Delete", Text::Processing, 10, Text::Stop); // opens in this turn of the event loop
    // The question opens before the event loop runs again, so the panel finds it when its own turn
    // comes.
    question.setModal(true);
    question.show();
    for (int report = 0; report < 3; ++report) {
        // New amounts must not open the panel either; each look for the button gives it another
        // chance to do so.
        progress.showAmount(quint64(report));
        EXPECT_TRUE(buttons("Stop").isEmpty());
    }
    question.hide();
    EXPECT_TRUE(QTest::qWaitFor([] { return buttons("Stop").size() == 1; }, 30'000)) << "the work continues";
    progress.removeProgress();
}

// People may be typing when a window opens.
TEST_F(ProgressWindows, KeysStillBeingTypedDoNotStopTheWork)
{
    quint32 work = 0;
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    // Sends what could press a button by accident: Space and Return for one that has the focus, S
    // as the likely shortcut of "Stop". The keys go to the window itself, so Qt passes them on as
    // if they were typed.
    const auto type = [] {
        ASSERT_EQ(buttons("Stop").size(), 1);
        QWidget *window = buttons("Stop")[0]->window();
        window->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(window));
        for (const int key : {Qt::Key_Space, Qt::Key_Return, Qt::Key_S})
            QTest::keyClick(window->windowHandle(), Qt::Key(key));
    };
    multiProgressCreate("Photos", Text::Cataloging, Text::Stop, 0, &work);
    type();
    EXPECT_FALSE(multiProgressUserDidCancel(work));
    multiProgressRemoveProgress(work);
    progress.initProgress("Delete", Text::Processing, 10, Text::Stop);
    type();
    EXPECT_FALSE(progress.userDidCancel());
    progress.removeProgress();
}

TEST_F(ProgressWindows, TheModalPanelWaitsForAPauseInTyping)
{
    QLineEdit field;
    field.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    const QString sentence = "the sun sets at the beach";
    // 25 letters with 0.05 s between them make more than a second of typing. The panel must stay
    // away for all that time, and none of the letters may be lost.
    for (const QChar letter : sentence) {
        QTest::keyClick(field.windowHandle(), letter.toLatin1());
        if (!progress.isVisible())
            progress.initProgress("Write", Text::Processing, 10, Text::Stop);
        RunLoop::runFor(0.05);
    }
    EXPECT_EQ(field.text(), sentence);
    EXPECT_TRUE(buttons("Stop").isEmpty());
    // The panel isn't given up but only delayed until no more keys arrive.
    EXPECT_TRUE(QTest::qWaitFor([] { return buttons("Stop").size() == 1; }, 30'000));
    progress.removeProgress();
}

// Keys that are pressed just as the panel opens don't reach any window.
TEST_F(ProgressWindows, TheModalPanelWaitsWhilePeoplePressUndoAgainAndAgain)
{
    QWidget window;
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    // Undo types no letters but must count as well. With the look for the button, the presses are
    // about 0.15 s apart.
    for (int press = 0; press < 4; ++press) {
        QTest::keyClick(window.windowHandle(), Qt::Key_Z, Qt::ControlModifier);
        if (!progress.isVisible())
            progress.initProgress("Restore", Text::Processing, 10, Text::Stop);
        RunLoop::runFor(0.1);
        EXPECT_TRUE(buttons("Stop").isEmpty());
    }
    EXPECT_TRUE(QTest::qWaitFor([] { return buttons("Stop").size() == 1; }, 30'000));
    progress.removeProgress();
}

TEST_F(ProgressWindows, TheModalPanelPassesOnUndo)
{
    QObject program;
    int undone = 0;
    // Stands for the program's undo. The panel is modal, so the command can be reached only if the
    // panel hands the key on, and it must run once, not twice.
    Commands::offer(&program, "undo", [&] { ++undone; });
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    progress.initProgress("Write", Text::Processing, 10, Text::Stop);
    ASSERT_EQ(buttons("Stop").size(), 1);
    QTest::keyClick(buttons("Stop")[0]->window(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(undone, 1);
    progress.removeProgress();
}

TEST_F(ProgressWindows, TheModalPanelIsAlwaysHighEnough)
{
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    progress.initProgress("Write", Text::Processing, 10, Text::Stop);
    ASSERT_EQ(buttons("Stop").size(), 1);
    const QWidget *panel = buttons("Stop")[0]->window();
    EXPECT_GE(panel->height(), panel->sizeHint().height());
    QFont large = panel->font();
    large.setPointSize(30);
    const QFont before = QApplication::font();
    // The font changes while the panel is open, so its height has to follow and not be set only
    // once on opening.
    QApplication::setFont(large);
    RunLoop::runFor(0.05);
    EXPECT_GE(panel->height(), panel->sizeHint().height()) << "with larger text";
    // The font belongs to the whole program and would change the sizes in later tests.
    QApplication::setFont(before);
    progress.removeProgress();
}

TEST_F(ProgressWindows, EscapeStopsTheWorkOfTheModalPanel)
{
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    progress.initProgress("Delete", Text::Processing, 10, Text::Stop);
    // Makes each single item count, so the two calls of `setProgress` below are not skipped.
    progress.setEveryNthItem(1);
    EXPECT_FALSE(progress.setProgress(1));
    ASSERT_EQ(buttons("Stop").size(), 1);
    QWidget *panel = buttons("Stop")[0]->window();
    EXPECT_TRUE(panel->isModal());
    EXPECT_EQ(panel->windowTitle(), "Delete");
    QTest::keyClick(panel, Qt::Key_Escape);
    // The answer to `setProgress` tells the work to stop: false for item 1, true for item 2 after
    // Escape. The panel stays until the work reacts and calls `removeProgress`.
    EXPECT_TRUE(progress.setProgress(2));
    EXPECT_TRUE(panel->isVisible()) << "until the work has ended";
    progress.removeProgress();
    EXPECT_FALSE(panel->isVisible());
}
