#pragma once

#include "core/feedback/job.h"

// For work that reads from a disk or server that may be slow or hang. Call it inside a job. When people press
// Stop, it returns Result::Cancelled at once and abandons the work, which then ends on its own thread. So the
// work must own everything it uses, and change nothing.
[[nodiscard]] int runAbandonable(Progress &progress, JobWork work);
