/*
 * Tests running work on another thread while the main thread shows its progress and can stop it.
 * The work reports through a Progress, and the tests read what arrives from the shared panel or
 * the list of rows. Semaphores hold the work at a chosen point, so results don't depend on timing.
 */
#include "core/feedback/job.h"
#include "core/text/common.texts.h"

#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/listedprogress.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/multiprogress.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/serverwork.h"

#include <QSemaphore>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

static VXModalProgress &jobPanel()
{
    return VXModalProgress::sharedProgress();
}

TEST(Job, RunsOffTheMainThreadWhichShowsAndStopsIt)
{
    QSemaphore stopped;
    QObject people;
    // Runs on the main thread while runJob() waits there. The panel shows what is left, so 3 done
    // of 10 appear as 7. It cancels before it releases, or the work might ask too early.
    const auto stopWhenSeen = [&] {
        if (jobPanel().state().number != 7 || jobPanel().state().subPrompt != "c.jpg")
            return;
        jobPanel().cancelTheProgress();
        stopped.release();
    };
    RunLoop::every(0.005, &people, stopWhenSeen, RunLoop::During::Always);
    const int result = runJob({.title = "Copy", .total = 10}, [&](Progress &progress) {
        EXPECT_FALSE(RunLoop::isMainThread());
        EXPECT_FALSE(progress.isCancelled());
        progress.setDone(3);
        progress.setItemName("c.jpg");
        // Waits until the panel has shown both values. The limit of a minute keeps a panel that
        // never does from blocking the test.
        stopped.tryAcquire(1, 60'000);
        return progress.isCancelled() ? Result::Cancelled : Result::Ok;
    });
    EXPECT_EQ(result, Result::Cancelled);
    EXPECT_FALSE(jobPanel().isVisible());
}

TEST(Job, NoEventsAreHandledWhileItMustNotBeDisturbed)
{
    bool happened = false;
    QObject context;
    // Queues an event that would run as soon as the job handled events. The callback given to
    // runJob() sets the same flag, and the job is far too short for its 60 seconds.
    QMetaObject::invokeMethod(
        &context, [&] { happened = true; }, Qt::QueuedConnection);
    UnseenProgress progress;
    EXPECT_EQ(runJob(progress, [](Progress &) { return 5; }, {60s, [&] { happened = true; }}), 5);
    EXPECT_FALSE(happened);
}

TEST(Job, CanBeStoppedWhileAServerHangs)
{
    // Shared with the work, because abandoned work goes on using it after runAbandonable() has
    // returned.
    const auto answers = std::make_shared<QSemaphore>();
    const auto work = [answers](Progress &) {
        answers->acquire();
        return int(Result::Ok);
    };
    UnseenProgress stopped, patient;
    stopped.cancel();
    EXPECT_EQ(runAbandonable(stopped, work), Result::Cancelled);
    // Two answers are needed: one for the abandoned work, which still waits, and one for the
    // patient run.
    answers->release(2);
    EXPECT_EQ(runAbandonable(patient, work), Result::Ok);
}

TEST(Job, ShowsHowFarWorkIsThatCanBeAbandoned)
{
    PanelProgress panel({.title = "Read"});
    const auto work = [](Progress &progress) {
        progress.setTotal(10);
        progress.setDone(3);
        progress.setItemName("c.jpg");
        return int(Result::Ok);
    };
    EXPECT_EQ(runAbandonable(panel, work), Result::Ok);
    EXPECT_EQ(jobPanel().state().number, 7u);
    EXPECT_EQ(jobPanel().state().subPrompt, "c.jpg");
}

TEST(Job, AnInnerProgressDoesNotChangeTheBarAndStopButtonOfTheOuterOne)
{
    {
        PanelProgress outer({.title = "Outer", .total = 10});
        outer.setDone(4);
        outer.cancel();
        {
            // Its own numbers would show 400 left. The panel must keep the 10 - 4 = 6 of the outer
            // progress, while the earlier stop applies to the inner one as well.
            PanelProgress inner({.title = "Inner", .total = 500}, 0);
            inner.setDone(100);
            EXPECT_TRUE(inner.isCancelled());
            EXPECT_TRUE(jobPanel().isPanelOpen());
        }
        EXPECT_TRUE(outer.isCancelled());
        EXPECT_TRUE(jobPanel().isVisible());
        EXPECT_EQ(jobPanel().state().title, "Outer");
        EXPECT_EQ(jobPanel().state().number, 6u);
    }
    EXPECT_FALSE(RunLoop::isModal());
    // A stop must not carry over to the next progress.
    EXPECT_FALSE(PanelProgress({"Next"}).isCancelled());
}

TEST(Job, AListedProgressHasARowWhileItExists)
{
    {
        const ListedProgress progress({"Disk", Text::Save}, ListedProgress::Pause::Possible);
        // The default taken for an empty list would fail the comparison below, so no separate
        // check for a row is needed.
        const ProgressState row = multiProgressStates().value(0);
        EXPECT_EQ(row.title + '/' + row.prompt + '/' + row.buttonText, "Disk/Save/Stop");
        EXPECT_TRUE(row.canPause);
        EXPECT_FALSE(progress.isCancelled());
        multiProgressStopProgress(row.id);
        EXPECT_TRUE(progress.isCancelled());
    }
    EXPECT_EQ(multiProgressGetProcessCount(), 0);
}
