#pragma once

#include "core/feedback/job.h"

#include <QString>

// For work that reads from a disk or server that may be slow or hang. Call it inside a job. When people press
// Stop, it returns Result::Cancelled at once and abandons the work, which then ends on its own thread. So the
// work must own everything it uses, and change nothing.
[[nodiscard]] int runAbandonable(Progress &progress, JobWork work);

// For work that only looks at files before a command begins, but takes long for many files on a server. The
// program just waits for a moment; then a panel opens and people can press Stop. The rules of
// runAbandonable() apply. Main thread.
[[nodiscard]] int lookBehindPanel(const ProgressLook &look, const JobWork &work);

// People can stop waiting earlier.
constexpr std::chrono::milliseconds patienceForSleepingDisk = std::chrono::seconds(30);

// Waits until the server with this folder answers, behind a panel if that takes longer. Returns false if
// people press Stop, or if there is no answer within `patience`. Main thread.
bool awaitServer(const QString &folder, std::chrono::milliseconds patience = std::chrono::hours(24));
// Call this when the program ends. From then on, awaitServer() waits only for a moment, and without a panel.
void stopAwaitingServers();

// For a command that needs files in this folder: like awaitServer(), but costs nothing unless the main thread
// can't ask for them now (platform/files/hangingservers.h). Any thread; the others wait for files anyway.
bool awaitHangingServer(const QString &folder);
