/*
 * Checks the list of tasks that run side by side, each with its own row of title, texts, number,
 * bar and preview. Work is known by an id: it reports amounts under it and learns through a flag
 * whether it was stopped, while the tests read copies of the rows through multiProgressStates.
 * Updates that come too quickly are skipped, so tests either wait between reports or use the
 * forced variants. Pausing blocks the reporting thread itself, and the last test lets four workers
 * report while the main thread watches and stops them.
 */
#include "cataloging/cataloging.texts.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/multiprogress.h"
#include "core/text/common.texts.h"

#include <QBuffer>
#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;

static constexpr auto untilNextUpdate = 200ms; // how often numbers and texts are updated

// One task that reports from its own thread, like most tasks.
class MultiProgress : public testing::Test {
protected:
    quint32 begin(quint64 maximum)
    {
        // Creating returns 0 and hands the id out through the pointer; the fixture keeps it for
        // the other helpers and for the removal at the end.
        EXPECT_EQ(multiProgressCreate("Photos", Text::Cataloging, Text::Cancel, maximum, &id), 0);
        return id;
    }
    ~MultiProgress() override { multiProgressRemoveProgress(id); }

    // Looks the row up afresh at each call. Once it has been removed, a default state comes back.
    ProgressState state() const
    {
        for (const ProgressState &state : multiProgressStates()) {
            if (state.id == id)
                return state;
        }
        return {};
    }
    void report(quint64 amount)
    {
        // An amount reported sooner after the previous one could be skipped, and the checks that
        // follow would see the old number.
        std::this_thread::sleep_for(untilNextUpdate);
        EXPECT_EQ(multiProgressSetProgressAmount(id, &stopped, amount), 0);
    }

    quint32 id = 0;
    bool stopped = false;
};

TEST_F(MultiProgress, ShowsTheTitleOfTheWork)
{
    const quint32 first = begin(10);
    EXPECT_GE(first, 138u);
    EXPECT_EQ(state().title, "Photos");
    EXPECT_EQ(state().prompt, "Cataloging");
    EXPECT_EQ(state().buttonText, "Cancel");
    quint32 second = 0;
    // A maximum of 0 means that the amount of work is unknown, so the bar is indeterminate.
    multiProgressCreate("Music", {}, Text::Stop, 0, &second);
    EXPECT_EQ(second, first + 1);
    EXPECT_EQ(multiProgressStates().last().prompt, "");
    EXPECT_TRUE(multiProgressStates().last().isIndeterminate);
    EXPECT_EQ(multiProgressGetProcessCount(), 2);
    EXPECT_EQ(multiProgressRemoveProgress(second), 0);
    EXPECT_EQ(multiProgressRemoveProgress(second), -1);
}

TEST_F(MultiProgress, CountsDownToTheMaximumAndThenUp)
{
    begin(100);
    report(40);
    EXPECT_EQ(state().number, 60u);
    EXPECT_TRUE(state().isNumberRest);
    // The full bar is 256 wide: 40 of 100 gives 102.4, which is cut to 102.
    EXPECT_EQ(state().barPosition, 102);
    report(100);
    // Once the maximum is reached there is no rest to show, so the number becomes the amount
    // itself.
    EXPECT_TRUE(state().isIndeterminate);
    EXPECT_EQ(state().number, 100u);
    EXPECT_FALSE(state().isNumberRest);
    report(50);
    EXPECT_EQ(state().number, 50u);
}

TEST_F(MultiProgress, CountsBeyond32Bits)
{
    // Half of 2^60 times the 256 steps of the bar would be 2^67, more than 64 bits hold, so the
    // position cannot be computed by multiplying first.
    const quint64 size = quint64(1) << 60;
    begin(size);
    report(size / 2);
    EXPECT_EQ(state().number, size / 2);
    EXPECT_EQ(state().barPosition, 128);
    // These calls set the bar apart from the number: 2^61 of 2^63 is a quarter, or 64 of 256,
    // while the number shows the 7 set on its own.
    multiProgressSetBarOnlyMax(id, size * 8);
    multiProgressSetBarOnlyValue(id, size * 2);
    multiProgressSetBarOnlyNumberString(id, 7);
    EXPECT_EQ(state().barPosition, 64);
    EXPECT_EQ(state().number, 7u);
}

TEST_F(MultiProgress, SkipsTextsThatWouldBeReplacedTooSoonToRead)
{
    begin(0);
    multiProgressSetPrompt(id, "one");
    // Comes right after "one" and is dropped, not kept for later.
    multiProgressSetPrompt(id, "two");
    EXPECT_EQ(state().prompt, "one");
    multiProgressSetPromptForce(id, "three");
    EXPECT_EQ(state().prompt, "three");
    // Dropped as well, although no sub prompt has been shown yet.
    multiProgressSetSubPrompt(id, "four");
    EXPECT_EQ(state().subPrompt, "");
    multiProgressSetSubPromptForce(id, "five");
    // An ordinary text gets through directly after a forced sub prompt.
    multiProgressSetSubPrompt(id, "six");
    EXPECT_EQ(state().subPrompt, "six");
    multiProgressClearSubPrompt(id);
    EXPECT_EQ(state().subPrompt, "");
}

TEST_F(MultiProgress, DecodesOnePicturePerSecond)
{
    const auto picture = [](Qt::GlobalColor color) {
        QImage image(600, 300, QImage::Format_RGB32);
        image.fill(color);
        QBuffer buffer;
        image.save(&buffer, "PNG");
        return buffer.data();
    };
    begin(0);
    EXPECT_EQ(multiProgressSetImageFromData(id, picture(Qt::red)), 0);
    // A skipped picture is no error: 0 is returned, but the red one stays.
    EXPECT_EQ(multiProgressSetImageFromData(id, picture(Qt::blue)), 0);
    EXPECT_EQ(state().preview.pixelColor(0, 0), QColor(Qt::red));
    // The preview is scaled to fit a width of 256 and keeps its proportions: 300 * 256 / 600 =
    // 128.
    EXPECT_EQ(state().preview.size(), QSize(256, 128));
}

TEST_F(MultiProgress, StoppedWorkIsToldAndItsRowNoLongerChanges)
{
    begin(100);
    EXPECT_FALSE(multiProgressUserDidCancel(id));
    multiProgressStopProgress(id);
    EXPECT_TRUE(multiProgressUserDidCancel(id));
    // After the stop the row is frozen, so the maximum stays at 100.
    multiProgressSetProgressMax(id, 5);
    EXPECT_EQ(state().maximum, 100u);
    // The report still succeeds with 0; the stop arrives only through the flag.
    report(7);
    EXPECT_TRUE(stopped);
    EXPECT_EQ(multiProgressRemoveProgress(id), 0);

    EXPECT_TRUE(multiProgressUserDidCancel(id)) << "work without a row must stop";
    bool untouched = false;
    // For a removed row the call fails and leaves the flag alone. Work that looks only at the flag
    // would not notice that its row is gone.
    EXPECT_EQ(multiProgressSetProgressAmount(id, &untouched, 8), -1);
    EXPECT_FALSE(untouched);
}

TEST_F(MultiProgress, PausedWorkWaitsUntilItIsResumedOrStopped)
{
    // Three ways to end a pause. Only stopping may set the worker's flag; after a removal the
    // waiting call returns 0 without it.
    static const struct {
        const char *what;
        void (*end)(quint32 id);
        bool stops;
    } ends[] = {
        {"continue", [](quint32 id) { multiProgressSetPaused(id, false); }, false},
        {"stop", [](quint32 id) { multiProgressStopProgress(id); }, true},
        {"removed", [](quint32 id) { multiProgressRemoveProgress(id); }, false},
    };
    for (const auto &end : ends) {
        begin(100);
        // Ignored, because pausing has not been allowed for this row yet.
        multiProgressSetPaused(id, true);
        EXPECT_FALSE(state().isPaused) << "only work that can be paused";
        multiProgressSetCanPause(id, true);
        multiProgressSetPaused(id, true);
        std::atomic<bool> isBack = false;
        bool cancelled = false;
        // The report blocks while the row is paused, so it needs a thread of its own.
        std::thread worker([&] {
            EXPECT_EQ(multiProgressSetProgressAmount(id, &cancelled, 1), 0);
            isBack = true;
        });
        std::this_thread::sleep_for(50ms);
        EXPECT_FALSE(isBack) << end.what;
        end.end(id);
        // If the pause were not ended, this would wait forever.
        worker.join();
        EXPECT_EQ(cancelled, end.stops) << end.what;
        // In the third case the row is already gone and this only returns an error; the other two
        // need it before the next begin replaces the id.
        multiProgressRemoveProgress(id);
    }
}

TEST_F(MultiProgress, NotifiesTheMainThreadWhicheverThreadReports)
{
    QObject watcher;
    int told = 0;
    Notifications::center().observe(Notify::ProgressChanged, &watcher, [&] {
        EXPECT_TRUE(RunLoop::isMainThread());
        // Asks for the states from inside the observer, which would hang if the notification were
        // delivered under a lock that this call needs.
        multiProgressStates();
        ++told;
    });
    std::atomic<int> running = 4;
    std::vector<std::thread> workers;
    for (int n = 0; n < 4; ++n)
        workers.emplace_back([&] {
            quint32 own = 0;
            bool cancelled = false;
            multiProgressCreate("Work", Text::Cataloging, Text::Cancel, 500, &own);
            // The worker ends only when it is stopped, even long after passing its maximum of 500.
            for (int i = 0; !cancelled; ++i) {
                multiProgressSetProgressAmount(own, &cancelled, quint64(i));
                multiProgressSetSubPromptForce(own, QString::number(i));
            }
            EXPECT_EQ(multiProgressRemoveProgress(own), 0);
            --running;
        });
    while (running > 0) {
        for (const ProgressState &state : multiProgressStates()) {
            // A sub prompt shows that the worker has reported at least once, so none is stopped
            // before it has done anything.
            if (!state.subPrompt.isEmpty())
                multiProgressStopProgress(state.id);
        }
        // Lets the main thread deliver notifications while the workers are still busy.
        RunLoop::runFor(0.001);
    }
    for (std::thread &worker : workers)
        worker.join();
    // Handles what is still queued while the watcher and its counter exist.
    RunLoop::runFor(0);
    EXPECT_GT(told, 0);
    EXPECT_EQ(multiProgressGetProcessCount(), 0);
}
