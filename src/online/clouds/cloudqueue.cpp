#include "online/clouds/cloudqueue.h"

#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"

#include <thread>

struct CloudQueue::Running {
    explicit Running(CloudAction &&next)
        : action(std::move(next))
        , progress(action.look, ListedProgress::Pause::Impossible)
    {
        progress.setIndeterminate(true);
    }

    CloudAction action;
    ListedProgress progress;
    std::promise<void> worked;
    std::future<void> isWorked = worked.get_future();
    bool isFinishing = false; // also true if nobody is waiting for the result any more
};

CloudQueue::CloudQueue()
{
    Notifications::center().observe(Notify::Quitting, &m_observer, [this] { quit(); });
}

CloudQueue::~CloudQueue()
{
    m_waiting.clear();
    if (m_running) {
        m_running->isFinishing = true;
        m_running->progress.cancel();
        m_running->isWorked.wait();
    }
}

quint32 CloudQueue::progressID() const
{
    return m_running ? m_running->progress.id() : 0;
}

void CloudQueue::add(CloudAction action)
{
    m_waiting.push_back(std::move(action));
    startNext();
}

void CloudQueue::startNext()
{
    if (m_running || m_waiting.empty())
        return;
    m_running = std::make_shared<Running>(std::move(m_waiting.front()));
    m_waiting.pop_front();
    std::thread([this, run = m_running] {
        run->action.work(run->progress);
        run->worked.set_value();
        const auto finishIt = [this, run] {
            if (!run->isFinishing)
                finish();
        };
        RunLoop::onMain(finishIt, false);
    }).detach();
    changed();
}

void CloudQueue::finish()
{
    const std::shared_ptr<Running> run = m_running;
    run->isFinishing = true;
    run->progress.remove();
    run->action.done(false);
    if (m_running == run) // otherwise, the next action has already started, or the program is quitting
        letNextBegin();
}

void CloudQueue::letNextBegin()
{
    if (!m_running || !m_running->isFinishing)
        return;
    m_running.reset();
    startNext();
    if (!m_running)
        changed();
}

void CloudQueue::quit()
{
    constexpr std::chrono::seconds longestWait(5); // a server may answer slowly
    const std::deque<CloudAction> waiting = std::exchange(m_waiting, {});
    const std::shared_ptr<Running> run = std::exchange(m_running, nullptr);
    if (run && !std::exchange(run->isFinishing, true)) {
        run->progress.cancel();
        const bool hasEnded = run->isWorked.wait_for(longestWait) == std::future_status::ready;
        run->progress.remove();
        if (hasEnded)
            run->action.done(true);
    }
    for (const CloudAction &action : waiting)
        action.done(true);
}
