/*
 * Runs work on a second thread while the main thread keeps handling events. The result travels
 * through a future; an event loop sleeps in between and is woken by the end of the work or by a
 * timer. If the program quits meanwhile, the work is canceled, but its end is still awaited,
 * because it uses objects of the caller.
 */
#include "core/feedback/job.h"

#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/panelprogress.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <future>
#include <thread>

int runJob(Progress &progress, const JobWork &work, const JobWaiting &waiting)
{
    using namespace std::chrono_literals;
    constexpr auto moment = 50ms;
    constexpr int wokenUp = 1; // with any other exit code, the program is quitting
    const auto loop = std::make_shared<QEventLoop>(); // `wake` may run after this function
    std::packaged_task<int()> task([&] { return work(progress); });
    std::future<int> result = task.get_future();
    const auto endsWithin = [&](auto time) { return result.wait_for(time) == std::future_status::ready; };
    // Declared after `task`, so that it is destroyed first: its destructor joins the thread while
    // `task` still exists.
    const std::jthread thread([&task, sleeper = std::weak_ptr(loop)] {
        task();
        const auto wake = [sleeper] {
            if (const auto loop = sleeper.lock())
                loop->exit(wokenUp);
        };
        RunLoop::onMain(wake, false);
    });
    if (endsWithin(waiting.undisturbed))
        return result.get();

    QTimer tick;
    tick.callOnTimeout([&] { loop->exit(wokenUp); });
    tick.start(moment);
    const auto handledEvents = [&] {
        return VXModalProgress::sharedProgress().handledEvents(waiting.holdsInput);
    };
    do {
        if (waiting.watch)
            waiting.watch();
        // `continue` jumps to the condition below, which ends the loop once the result is ready.
        if (endsWithin(0ms) || loop->exec(handledEvents()) == wokenUp)
            continue;
        progress.cancel();
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents); // event loops no longer run
    } while (!endsWithin(0ms));
    // Also rethrows an exception that the work has thrown.
    return result.get();
}

int runJob(const ProgressLook &look, const JobWork &work)
{
    PanelProgress progress(look);
    return runJob(progress, work);
}
