#include "core/base/runloop.h"

#include <QCoreApplication>
#include <QEvent>
#include <QThread>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>

// Calls from other threads to the main thread. They are in a queue of our own, because the thread sanitizer
// can't follow them through Qt's events. The events only say that a call is waiting, and reach every event
// loop, even that of an open dialog.

namespace {
const std::thread::id mainThread = std::this_thread::get_id(); // set before main()

struct MainCall {
    enum State { Queued, Over, Dropped };
    std::function<void()> run;
    bool awaited = false;
    State state = Queued;
};

class MainQueue final : public QObject {
public:
    static MainQueue &instance();

    bool add(std::function<void()> call, bool wait);
    void stopWaiting();

protected:
    void customEvent(QEvent *event) override; // runs one call for each event

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<std::shared_ptr<MainCall>> m_calls;
    bool m_stopped = false;
};

MainQueue &MainQueue::instance()
{
    static MainQueue *queue = [] {
        auto *made = new MainQueue;
        if (const QCoreApplication *application = QCoreApplication::instance())
            made->moveToThread(application->thread());
        qAddPostRoutine(RunLoop::stopWaiting);
        return made;
    }();
    return *queue;
}

bool MainQueue::add(std::function<void()> call, bool wait)
{
    const auto item = std::make_shared<MainCall>();
    item->run = std::move(call);
    item->awaited = wait;
    {
        std::lock_guard lock(m_mutex);
        if (wait && m_stopped)
            return false;
        m_calls.push_back(item);
    }
    QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    if (!wait)
        return true;
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [&] { return item->state != MainCall::Queued; });
    return item->state == MainCall::Over;
}

void MainQueue::customEvent(QEvent *)
{
    std::shared_ptr<MainCall> item;
    {
        std::lock_guard lock(m_mutex);
        if (m_calls.empty())
            return; // the call was dropped
        item = m_calls.front();
        m_calls.pop_front();
    }
    item->run();
    item->run = nullptr; // release what the call owns on this thread
    std::lock_guard lock(m_mutex);
    item->state = MainCall::Over;
    m_changed.notify_all();
}

void MainQueue::stopWaiting()
{
    std::lock_guard lock(m_mutex);
    m_stopped = true;
    // A dropped call must never run, because it uses variables of the caller that is waiting for it.
    std::erase_if(m_calls, [](const std::shared_ptr<MainCall> &item) {
        if (item->awaited)
            item->state = MainCall::Dropped;
        return item->awaited;
    });
    m_changed.notify_all();
}
}

bool RunLoop::isMainThread()
{
    return std::this_thread::get_id() == mainThread;
}

bool RunLoop::onMain(std::function<void()> call, bool wait)
{
    if (!isMainThread())
        return MainQueue::instance().add(std::move(call), wait);
    call();
    return true;
}

void RunLoop::stopWaiting()
{
    MainQueue::instance().stopWaiting();
}
