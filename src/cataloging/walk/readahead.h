#pragma once

#include "cataloging/update/foundfolder.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

// Examines the folders of a tree on several threads, a little ahead of the one thread that walks it. That one
// asks for them in the order of the tree, each before those in it, and may pass some over.
class ReadAhead {
public:
    using Examine = std::function<void(FoundFolder &, const std::atomic<bool> &stop)>;

    ReadAhead(std::shared_ptr<FoundFolder> top, unsigned threads, Examine examine);
    ~ReadAhead();
    ReadAhead(const ReadAhead &) = delete;

    // From then on the folder is the caller's. False when it gives up, which it is asked now and then.
    bool waitFor(const FoundFolder &folder, const std::function<bool()> &givesUp);

private:
    using Place = std::vector<quint32>;

    void work();
    bool mayTakeNext() const;
    void examine(FoundFolder &folder);
    void offer(FoundFolder &folder);

    const Examine m_examine;
    std::atomic<bool> m_stop = false;
    std::mutex m_mutex;
    std::condition_variable m_mayWork;
    std::condition_variable m_isReady;
    std::map<Place, std::shared_ptr<FoundFolder>> m_waiting;
    std::map<Place, size_t> m_ready; // with their weights
    size_t m_weight = 0; // of all that are ready, in entries
    Place m_wanted; // what lies before it is done with
    std::vector<std::thread> m_threads;
};
