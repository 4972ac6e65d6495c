/*
 * Waits for a lock file by trying every 10 ms until it's taken, the patience ends or the user
 * cancels. Other threads just wait, while the main thread goes on in a job with a panel after 200
 * ms.
 */
#include "catalog/database/sharedturn.h"

#include "catalog/database/database.texts.h"
#include "core/base/runloop.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"

#include <QDeadlineTimer>
#include <cerrno>
#include <thread>

using namespace std::chrono_literals;

static Result tryToTake(platform::LockFile &lock, const QByteArray &path, std::chrono::milliseconds patience,
    const std::function<bool()> &isStopped)
{
    const QDeadlineTimer end(patience);
    int error;
    // The first try comes before the deadline is checked, so even no patience gives one try.
    // Errors other than EBUSY end the loop at once.
    while ((error = lock.take(path)) == EBUSY && !end.hasExpired() && !isStopped())
        std::this_thread::sleep_for(10ms);
    return fileResult(error);
}

Result SharedTurn::take(const QByteArray &lock, std::chrono::milliseconds patience)
{
    return tryToTake(m_lock, lock, patience, [] { return false; });
}

Result SharedTurn::await(const QByteArray &lock)
{
    if (!RunLoop::isMainThread())
        return take(lock, patienceForSleepingDisk);
    const Result soon = take(lock, 200ms);
    if (soon != Result::Busy)
        return soon;
    PanelProgress panel({.title = Text::AnotherComputerIsSaving()});
    return runJob(panel, [&](Progress &progress) {
        progress.setIndeterminate(true);
        // Cancelling leaves the last EBUSY, so callers get the same result as after a timeout.
        return int(tryToTake(m_lock, lock, patienceForSleepingDisk, [&] { return progress.isCancelled(); }));
    });
}
