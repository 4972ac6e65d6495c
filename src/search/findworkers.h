#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// The threads that search. They sleep until there is work, and then all work on the same search.
class FindWorkers {
public:
    explicit FindWorkers(int count);
    ~FindWorkers();
    FindWorkers(const FindWorkers &) = delete;

    // Every thread calls `work` once. Don't call this while they are working.
    void start(std::function<void()> work);
    bool waitFor(std::chrono::milliseconds longest) const; // returns whether they are done
    void wait() const;

private:
    void run();

    const int m_count;
    mutable std::mutex m_mutex;
    mutable std::condition_variable m_changed;
    std::function<void()> m_work;
    int m_round = 0;
    int m_busy = 0;
    bool m_ending = false;
    std::vector<std::thread> m_threads;
};
