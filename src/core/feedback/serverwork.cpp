#include "core/feedback/serverwork.h"

#include "core/base/results.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/serverwork.texts.h"
#include "core/files/fileengine.h"
#include "platform/hangingservers.h"
#include "platform/patientquestions.h"

#include <atomic>
#include <future>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

namespace {
// Outlives the progress that people see.
class RelayedProgress : public Progress {
public:
    bool isCancelled() const override { return m_isCancelled; }
    void cancel() override { m_isCancelled = true; }
    void setCaption(const QString &caption) override
    {
        const std::lock_guard lock(m_mutex);
        m_caption = caption;
    }

    void passOn(Progress &progress)
    {
        std::unique_lock lock(m_mutex);
        const QString caption = std::exchange(m_caption, QString()), name = std::exchange(m_name, QString());
        lock.unlock();
        if (!caption.isNull())
            progress.setCaption(caption);
        if (!name.isNull())
            progress.setItemName(name);
    }

private:
    void showItemName(const QString &name, Shown) override
    {
        const std::lock_guard lock(m_mutex);
        m_name = name;
    }

    std::atomic<bool> m_isCancelled = false;
    std::mutex m_mutex;
    QString m_caption, m_name; // null if they haven't changed since
};

struct AbandonableRun {
    JobWork work;
    RelayedProgress progress;
    std::promise<int> result;
};
}

int runAbandonable(Progress &progress, JobWork work)
{
    using namespace std::chrono_literals;
    const auto run = std::make_shared<AbandonableRun>();
    run->work = std::move(work);
    std::future<int> result = run->result.get_future();
    std::thread([run] { run->result.set_value(run->work(run->progress)); }).detach();
    while (result.wait_for(50ms) != std::future_status::ready && !progress.isCancelled())
        run->progress.passOn(progress);
    if (!progress.isCancelled())
        return result.get();
    run->progress.cancel();
    result.wait_for(200ms); // usually, it ends by itself
    return Result::Cancelled;
}

bool awaitServer(const QString &folder, std::chrono::milliseconds patience)
{
    constexpr auto moment = std::chrono::milliseconds(200);
    const QByteArray path = fileSystemPath(folder);
    if (path.isNull() || platform::isAnswering(path, moment))
        return true;
    PanelProgress progress({.title = Text::WaitingForServer(folder)});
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
    if (runJob(progress, work, {.undisturbed = moment}) != Result::Ok)
        return false;
    platform::hasAnswered(path);
    return true;
}

bool awaitHangingServer(const QString &folder)
{
    return platform::mayAskFor(fileSystemPath(folder)) || awaitServer(folder, patienceForSleepingDisk);
}
