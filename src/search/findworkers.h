#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// The threads that search. They sleep until there is work, and all take part in the same.
class FindWorkers {
public:
    explicit FindWorkers(int count);
    ~FindWorkers();
    FindWorkers(const FindWorkers &) = delete;

    // Every thread calls `work` once. Not while others work.
    void start(std::function<void()> work);
    bool waitFor(std::chrono::milliseconds longest) const; // whether they are done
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
