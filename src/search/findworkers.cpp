/*
 * Keeps a fixed set of threads that sleep on one condition variable and run the same function
 * together. start() raises the round number, each thread runs its own copy of the work, and the
 * last to finish wakes the waiters.
 */
#include "search/findworkers.h"

FindWorkers::FindWorkers(int count)
    : m_count(count)
{
    for (int i = 0; i < count; ++i)
        m_threads.emplace_back([this] { run(); });
}

FindWorkers::~FindWorkers()
{
    {
        const std::lock_guard lock(m_mutex);
        m_ending = true;
        m_changed.notify_all();
    }
    for (std::thread &thread : m_threads)
        thread.join();
}

void FindWorkers::start(std::function<void()> work)
{
    const std::lock_guard lock(m_mutex);
    m_work = std::move(work);
    m_busy = m_count;
    ++m_round;
    m_changed.notify_all();
}

bool FindWorkers::waitFor(std::chrono::milliseconds longest) const
{
    std::unique_lock lock(m_mutex);
    return m_changed.wait_for(lock, longest, [this] { return m_busy == 0; });
}

void FindWorkers::wait() const
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_busy == 0; });
}

void FindWorkers::run()
{
    std::unique_lock lock(m_mutex);
    for (int round = 0;; ++round) {
        // A thread counts the rounds it has done, so it joins each round once and then sleeps
        // until the number moves on.
        m_changed.wait(lock, [&] { return m_ending || m_round != round; });
        if (m_ending)
            return;
        const std::function<void()> work = m_work;
        lock.unlock();
        work();
        lock.lock();
        if (--m_busy > 0)
            continue;
        m_changed.notify_all();
        // Frees what the work holds. The lock is still held, so waiters return after that.
        m_work = nullptr;
    }
}
