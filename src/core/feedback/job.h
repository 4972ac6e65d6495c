#pragma once

#include "core/feedback/progress.h"

#include <chrono>
#include <functional>

using JobWork = std::function<int(Progress &)>; // returns a result code

struct JobWaiting {
    // For work that is usually done in a moment: how long to just wait before handling events and calling
    // `watch`.
    std::chrono::milliseconds undisturbed = {};
    // Called on the main thread before each round of events, about twenty times a second.
    std::function<void()> watch = {};
    // Keys and clicks wait until the work is done or the panel opens. Then they act on what people see.
    bool holdsInput = false;
};

// Runs the work on its own thread and returns its result. Call it on the main thread, which meanwhile handles
// events: windows are redrawn, Stop works, and calls of RunLoop::onMain() are served. Timers of the RunLoop
// are postponed, but an update of a catalog can finish and find items gone, so use runOnItems() for work
// on items.
[[nodiscard]] int runJob(Progress &progress, const JobWork &work, const JobWaiting &waiting = {});
[[nodiscard]] int runJob(const ProgressLook &look, const JobWork &work); // shows the progress panel
