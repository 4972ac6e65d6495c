#pragma once

#include "core/feedback/progress.h"

#include <chrono>
#include <functional>

using JobWork = std::function<int(Progress &)>; // answers a result code

struct JobWaiting {
    // For work that is mostly over in a moment: this long nothing else happens, and then `watch` begins.
    std::chrono::milliseconds undisturbed = {};
    // Called on the main thread before it handles events, and again some twenty times a second.
    std::function<void()> watch = {};
};

// Runs the work on a thread of its own and answers its result. Meanwhile the main thread, which calls this,
// handles events: windows are drawn, Stop works, and RunLoop::onMain() is served. Timers of the RunLoop hold
// back, but an update may end: work on items goes through runOnItems().
[[nodiscard]] int runJob(Progress &progress, const JobWork &work, const JobWaiting &waiting = {});
[[nodiscard]] int runJob(const ProgressLook &look, const JobWork &work); // behind the panel
