/*
 * Checks the progress panel that blocks the program while one task runs. The work reports through
 * one shared object, which counts down what is left, moves a bar and tells the caller whether to
 * stop. Since that object outlives each test, every test has to end with its progress removed. A
 * panel can also open after a delay, so some tests run the event loop to let time pass.
 */
#include "core/feedback/feedback.texts.h"
#include "core/feedback/modalprogress.h"
#include "core/text/common.texts.h"
#include "search/search.texts.h"
#include "support/desktopservices.h"

#include <QTimer>
#include <gtest/gtest.h>

class ModalProgress : public testing::Test {
protected:
    // Runs even when an assertion ends a test early, so that the next test does not start with a
    // modal panel.
    ~ModalProgress() override { progress.removeProgress(); }
    quint64 number() const { return progress.state().number; }

    VXModalProgress &progress = VXModalProgress::sharedProgress();
};

TEST_F(ModalProgress, ShowsWhatIsLeft)
{
    progress.initProgress("Delete", Text::Processing, 10, Text::Stop);
    EXPECT_TRUE(progress.isVisible());
    EXPECT_TRUE(RunLoop::isModal());
    EXPECT_EQ(progress.state().prompt, "Processing");
    EXPECT_EQ(progress.state().buttonText, "Stop");
    // Passing true forces the update; the plain 5 after it is skipped and the number stays at 10.
    progress.setProgress(0, true);
    progress.setProgress(5);
    EXPECT_EQ(number(), 10u) << "at first, only every 32nd value is checked";
    progress.setProgress(5, true);
    EXPECT_EQ(number(), 5u);
    progress.setEveryNthItem(1);
    // A value past the maximum raises the maximum, from 10 to 12, so the rest becomes 0 and does
    // not wrap around.
    progress.setProgress(12);
    EXPECT_EQ(number(), 0u);
    EXPECT_EQ(progress.state().maximum, 12u);
    progress.removeProgress();
    EXPECT_FALSE(progress.isVisible());
    EXPECT_FALSE(RunLoop::isModal());
}

TEST_F(ModalProgress, CountsByItself)
{
    // The maximum needs more than 32 bits; ten single steps from 4,999,999,990 must reach it
    // exactly.
    progress.initProgress("Delete", {}, 5'000'000'000, Text::Stop);
    progress.setEveryNthItem(1);
    progress.setProgress(4'999'999'990, true);
    for (int i = 0; i < 10; ++i)
        progress.increaseProgressValue();
    EXPECT_EQ(number(), 0u);
}

TEST_F(ModalProgress, MovesItsBarWhileOneItemTakesLong)
{
    progress.initProgress("Delete", {}, 2, Text::Stop);
    // Half of the first of two items is a quarter of the bar. With one item done it is (1 + 0.5) /
    // 2, or three quarters, while the number counts only whole items.
    progress.showPartOfNext(0.5);
    EXPECT_EQ(progress.state().barPosition, ProgressState::fullBar / 4);
    progress.setProgress(1, true);
    progress.showPartOfNext(0.5);
    EXPECT_EQ(progress.state().barPosition, ProgressState::fullBar * 3 / 4);
    EXPECT_EQ(number(), 1u);
}

TEST_F(ModalProgress, CanBeStoppedBetweenTwoUpdates)
{
    progress.initProgress("Delete", {}, 10, Text::Stop);
    progress.setEveryNthItem(1);
    EXPECT_FALSE(progress.setProgress(1));
    // The timer can fire only when events are handled, so setProgress(2) has to do that itself
    // before it answers.
    QTimer::singleShot(0, [this] { progress.cancelTheProgress(); });
    EXPECT_TRUE(progress.setProgress(2));
    EXPECT_TRUE(progress.isVisible()) << "until the work has ended";
    // Starting again must forget the earlier stop.
    progress.initProgress("Delete", {}, 10, Text::Stop);
    EXPECT_FALSE(progress.userDidCancel());
}

TEST_F(ModalProgress, DoesNotTakeTheFocusForQuickWork)
{
    // The last argument delays the panel by 0.05 seconds; until then the progress counts as
    // visible but does not block.
    progress.initProgress("Search", Text::Search, 3, Text::Stop, 0.05);
    EXPECT_TRUE(progress.isVisible());
    EXPECT_FALSE(progress.isPanelOpen());
    EXPECT_FALSE(RunLoop::isModal());
    RunLoop::runFor(0.1);
    EXPECT_TRUE(progress.isPanelOpen());
    EXPECT_TRUE(RunLoop::isModal());

    // Removing it before the delay is over must also call off the panel that was due.
    progress.removeProgress();
    progress.initProgress("Search", Text::Search, 3, Text::Stop, 0.05);
    progress.removeProgress();
    RunLoop::runFor(0.1);
    EXPECT_FALSE(progress.isPanelOpen());
}

TEST_F(Desktop, KeepsTheComputerAwakeForLongWork)
{
    offer("org.freedesktop.login1");
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    // With a delay of 30 seconds the panel cannot open by itself during the test, so only
    // openPanel can cause the call.
    progress.initProgress("Search", Text::Search, 3, Text::Stop, 30);
    EXPECT_FALSE(service.wasCalled("Inhibit")) << "quick work has no panel";
    progress.openPanel();
    EXPECT_TRUE(service.wasCalled("Inhibit"));
    progress.removeProgress();
}
