/*
 * Runs work that may hang, such as file access on a server, so that people can give up on it. The
 * work gets a detached thread and reports to a RelayedProgress, while runAbandonable() polls for
 * the result and passes the news on to the progress that people see. After a cancellation the
 * caller goes on, and the thread ends whenever its work does. awaitServer() uses this to find out
 * whether a folder's server answers.
 */
#include "core/feedback/serverwork.h"

#include "core/base/results.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/serverwork.texts.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"
#include "platform/files/patientquestions.h"

#include <atomic>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

namespace {
// Outlives the progress that people see.
class RelayedProgress : public Progress {
public:
    bool isCancelled() const override { return m_isCancelled; }
    void cancel() override { m_isCancelled = true; }
    void setDone(quint64 done) override { report(&News::done, done); }
    void setTotal(quint64 total) override { report(&News::total, total); }
    void setIndeterminate(bool indeterminate) override { report(&News::isIndeterminate, indeterminate); }
    void setCaption(const QString &caption) override { report(&News::caption, caption); }

    void passOn(Progress &progress)
    {
        std::unique_lock lock(m_mutex);
        const News news = std::exchange(m_news, {});
        // Unlocked before the calls below, because setDone() can handle events or wait during a
        // pause, and the worker would be stuck in report() meanwhile.
        lock.unlock();
        if (news.caption)
            progress.setCaption(*news.caption);
        if (news.itemName)
            progress.setItemName(*news.itemName);
        if (news.isIndeterminate)
            progress.setIndeterminate(*news.isIndeterminate);
        if (news.total)
            progress.setTotal(*news.total);
        if (news.done)
            progress.setDone(*news.done);
    }

private:
    struct News {
        std::optional<quint64> done, total;
        std::optional<bool> isIndeterminate;
        std::optional<QString> caption, itemName;
    };

    template <typename T>
    void report(std::optional<T> News::*what, const T &value)
    {
        const std::lock_guard lock(m_mutex);
        m_news.*what = value;
    }
    void showItemName(const QString &name, Shown) override { report(&News::itemName, name); }

    std::atomic<bool> m_isCancelled = false;
    std::mutex m_mutex;
    News m_news; // since the last passOn()
};

// Owned by both the caller and the thread, so it lasts until the later of them is finished.
// Whatever the thread touches belongs in here.
struct AbandonableRun {
    JobWork work;
    RelayedProgress progress;
    std::promise<int> result;
};
}

// The work can still be running after this has returned, so it must not refer to the caller's
// local variables.
int runAbandonable(Progress &progress, JobWork work)
{
    using namespace std::chrono_literals;
    const auto run = std::make_shared<AbandonableRun>();
    run->work = std::move(work);
    std::future<int> result = run->result.get_future();
    std::thread([run] { run->result.set_value(run->work(run->progress)); }).detach();
    bool isDone = false;
    while (!isDone && !progress.isCancelled()) {
        // Wakes at least every 50 ms or so to look for a cancellation. The news is also passed on
        // after the last wait, so final reports aren't lost.
        isDone = result.wait_for(50ms) == std::future_status::ready;
        run->progress.passOn(progress);
    }
    // Without a cancellation, the loop has ended because the result is ready, so get() doesn't
    // block.
    if (!progress.isCancelled())
        return result.get();
    run->progress.cancel();
    result.wait_for(200ms); // usually, it ends by itself
    // Leaving is possible because a future from a promise, unlike one from std::async, doesn't
    // wait in its destructor.
    return Result::Cancelled;
}

int lookBehindPanel(const ProgressLook &look, const JobWork &work)
{
    constexpr auto moment = std::chrono::milliseconds(500);
    PanelProgress panel(look);
    const auto run = [&](Progress &progress) { return runAbandonable(progress, work); };
    return runJob(panel, run, {moment, [&] { panel.openNow(); }});
}

static std::atomic<bool> isEnding = false;

void stopAwaitingServers()
{
    isEnding = true;
}

bool awaitServer(const QString &folder, std::chrono::milliseconds patience)
{
    constexpr auto moment = std::chrono::milliseconds(200);
    const QByteArray path = fileSystemPath(folder);
    if (path.isNull() || platform::isAnswering(path, moment))
        return true;
    // Comes after the quick question, so folders that answer within 200 ms stay usable even while
    // the program is ending.
    if (isEnding)
        return false;
    PanelProgress progress({.title = Text::WaitingForServer(folder)});
    // Captures copies, because the question may outlast this function.
    const auto ask = [=](Progress &) {
        if (!platform::isAnswering(path, patience))
            return int(Result::Missing);
        // The answers that others have been waiting for arrive at the same moment.
        std::this_thread::sleep_for(moment);
        return int(Result::Ok);
    };
    const auto work = [&](Progress &seen) {
        seen.setIndeterminate(true);
        return runAbandonable(seen, ask);
    };
    // Stop makes the result Cancelled, which counts as no answer, just like Missing.
    const bool answers = runJob(progress, work, {.undisturbed = moment}) == Result::Ok;
    if (answers)
        platform::askAgain(path);
    return answers;
}

bool awaitHangingServer(const QString &folder)
{
    return platform::mayAskFor(fileSystemPath(folder)) || awaitServer(folder, patienceForSleepingDisk);
}
