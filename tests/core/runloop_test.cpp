/*
 * Checks how delayed, repeating and cross-thread calls behave while the main thread turns its
 * event loop. Delayed calls are tied to a context object and run from the loop, not at the moment
 * they are scheduled. While something modal is open they are held back, unless they were scheduled
 * to run always. Other threads hand calls to the main thread and can wait until these have run or
 * the run loop is stopped.
 */
#include "core/base/runloop.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QMenu>
#include <QTimer>
#include <gtest/gtest.h>
#include <thread>

// Handles events until the condition is true, for two seconds at most.
static bool waitUntil(const std::function<bool()> &holds)
{
    QElapsedTimer clock;
    clock.start();
    while (!holds() && clock.elapsed() < 2000)
        RunLoop::runFor(0.005);
    // Asked once more, as the last turn may have made it true just when the time was up.
    return holds();
}

TEST(RunLoop, DelayedCallsRunInOrderAndEndWithTheirContext)
{
    QObject context;
    auto gone = std::make_unique<QObject>();
    QStringList calls;
    // Scheduled first but due later: the order follows the due time.
    RunLoop::after(0.02, &context, [&] { calls << "second"; });
    RunLoop::after(0, &context, [&] { calls << "first"; });
    RunLoop::after(0, gone.get(), [&] { calls << "never"; });
    gone.reset();
    EXPECT_TRUE(calls.isEmpty());
    // A delay of 0 is due at once, yet nothing runs until the loop turns.
    EXPECT_TRUE(RunLoop::hasDueCalls());
    EXPECT_TRUE(waitUntil([&] { return !RunLoop::hasDueCalls(); }));
    EXPECT_EQ(calls.value(0), "first");
    EXPECT_TRUE(waitUntil([&] { return calls.size() == 2; }));
    EXPECT_EQ(calls, QStringList({"first", "second"}));
}

TEST(RunLoop, ARepeatingCallStopsItselfAndNeverRunsInsideItself)
{
    QObject context;
    int runs = 0, depth = 0, deepest = 0;
    QObject *timer = nullptr;
    // The callback captures the variable by reference because it gets its value only after every()
    // has returned.
    timer = RunLoop::every(0.001, &context, [&] {
        deepest = std::max(deepest, ++depth);
        // This lasts ten times the interval, so the timer falls due again while its own callback
        // is running. If it were let in, depth would reach 2.
        RunLoop::runFor(0.01);
        --depth;
        // The timer is deleted from inside its own callback, which the run loop has to survive.
        if (++runs == 3)
            delete timer;
    });
    EXPECT_TRUE(waitUntil([&] { return runs == 3; }));
    RunLoop::runFor(0.01);
    EXPECT_EQ(runs, 3);
    EXPECT_EQ(deepest, 1);
}

struct Opened {
    const char *name;
    std::function<void(int milliseconds)> run; // opens the window and returns when it has closed
};

static const Opened everythingModal[] = {
    {"dialog",
        [](int milliseconds) {
            QDialog dialog;
            // A plain Qt timer still fires while the dialog holds back the run loop's own calls.
            QTimer::singleShot(milliseconds, &dialog, &QDialog::accept);
            dialog.exec();
        }},
    {"menu",
        [](int milliseconds) {
            QMenu menu;
            menu.addAction("Item");
            QTimer::singleShot(milliseconds, &menu, &QMenu::close);
            menu.exec(QPoint(10, 10));
        }},
    {"panel over a working loop",
        [](int milliseconds) {
            // Shown without exec(), so the working loop below has to handle the events itself.
            QDialog panel;
            panel.setModal(true);
            panel.show();
            for (int i = 0; i < milliseconds; ++i) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                RunLoop::runFor(0);
            }
        }},
    {"alert without a window",
        [](int milliseconds) {
            RunLoop::ModalScope scope;
            RunLoop::runFor(milliseconds / 1000.0);
        }},
};

// Calls it from an event loop, like the application does.
static void callFromEventLoop(const std::function<void()> &call)
{
    QEventLoop loop;
    // quit() has no effect before exec(), so the call is put off until the loop is running.
    QTimer::singleShot(0, &loop, [&] {
        call();
        loop.quit();
    });
    loop.exec();
}

TEST(RunLoop, TimersWaitWhileAModalWindowIsOpen)
{
    for (const Opened &opened : everythingModal) {
        SCOPED_TRACE(opened.name);
        QObject context;
        QStringList calls;
        int ticks = 0, urgent = 0;
        RunLoop::every(0.005, &context, [&] { ++ticks; });
        RunLoop::after(0.03, &context, [&] { calls << "second"; });
        RunLoop::after(0.01, &context, [&] { calls << "first"; });
        RunLoop::after(
            0.01, &context, [&] { ++urgent; }, RunLoop::During::Always);
        callFromEventLoop([&] {
            // 60 ms is longer than each delay above, so the calls fall due while the window is
            // open. The checks follow before control returns to the outer loop, where the held
            // calls can run.
            opened.run(60);
            EXPECT_FALSE(RunLoop::isModal());
            EXPECT_EQ(ticks, 0);
            EXPECT_EQ(urgent, 1);
            EXPECT_TRUE(calls.isEmpty());
        });
        EXPECT_TRUE(waitUntil([&] { return calls.size() == 2 && ticks > 1; }));
        EXPECT_EQ(calls, QStringList({"first", "second"}));
    }
}

// The dialog closes in the same turn of the event loop in which the call becomes due.
TEST(RunLoop, AClosingDialogReturnsBeforeADelayedCallRuns)
{
    for (int round = 0; round < 10; ++round) {
        QObject context;
        bool returned = false, early = false, ran = false;
        const auto check = [&] {
            early = !returned;
            ran = true;
        };
        QTimer::singleShot(0, &context, [&] { // like in the application's own event loop
            QDialog dialog;
            // Accepts at 15 ms and then blocks until about 25 ms. The delays of 0, 5, 10, 15 and
            // 20 ms thus fall before, at and after the moment of closing, and the last comes due
            // while the dialog is closing.
            QTimer::singleShot(15, Qt::PreciseTimer, &dialog, [&] {
                dialog.accept();
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
            });
            RunLoop::after(0.005 * (round % 5), &context, check);
            dialog.exec();
            returned = true;
        });
        EXPECT_TRUE(waitUntil([&] { return ran; }));
        EXPECT_FALSE(early);
    }
}

TEST(RunLoop, ThreadsCanCallTheMainThreadEvenDuringADialog)
{
    constexpr int threadCount = 6, calls = 200;
    int sum = 0; // used only on the main thread
    std::atomic<int> finished = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i) {
        threads.emplace_back([&] {
            for (int n = 0; n < calls; ++n) {
                int answer = 0;
                // The thread waits here, so its local answer still exists when the main thread
                // writes to it.
                const bool ran = RunLoop::onMain([&] { answer = ++sum; }, true);
                EXPECT_TRUE(ran && answer > 0 && !RunLoop::isMainThread());
                RunLoop::onMain([&] { ++sum; }, false);
            }
            ++finished;
        });
    }
    QDialog dialog;
    RunLoop::every(
        0.001, &dialog,
        [&] {
            if (finished == threadCount)
                dialog.accept();
        },
        RunLoop::During::Always);
    dialog.exec();
    for (std::thread &thread : threads)
        thread.join();
    // Handles calls nobody waited for that were still queued when the dialog closed.
    RunLoop::runFor(0);
    EXPECT_EQ(sum, threadCount * calls * 2);
}

TEST(RunLoop, QuittingReleasesWaitingThreads)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a stopped run loop can't be started again
    const auto quitWhileWaiting = [] {
        std::atomic<bool> waits = false;
        bool touched = false;
        std::thread worker([&] {
            waits = true;
            const bool ran = RunLoop::onMain([&] { touched = true; }, true);
            // Made after the stop, so it has to return false instead of waiting for a loop that
            // has ended.
            const bool later = RunLoop::onMain([&] { touched = true; }, true);
            if (ran || later)
                _exit(1);
        });
        while (!waits)
            std::this_thread::yield();
        // The flag is set just before the call, so this gives the worker time to be really
        // waiting.
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        RunLoop::stopWaiting();
        worker.join();
        RunLoop::runFor(0.01);
        // Exit code 1 means that a call was reported as run, 2 that a block ran after all, and 0
        // that neither happened.
        _exit(touched ? 2 : 0);
    };
    EXPECT_EXIT(quitWhileWaiting(), testing::ExitedWithCode(0), "");
}
