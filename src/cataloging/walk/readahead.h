#pragma once

#include "cataloging/update/foundfolder.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

// Reads the folders of a tree on several threads, a little ahead of the thread that walks through the tree.
// That thread must ask for folders in the order of the tree, parents first, but can skip some.
class ReadAhead {
public:
    using Examine = std::function<void(FoundFolder &, const std::atomic<bool> &stop)>;

    ReadAhead(std::shared_ptr<FoundFolder> top, unsigned threads, Examine examine);
    ~ReadAhead();
    ReadAhead(const ReadAhead &) = delete;

    // Waits until the folder has been read. From then on, only the caller may use it. `givesUp` is called now
    // and then; if it returns true, the result is false.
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
    std::map<Place, size_t> m_ready; // with the number of their entries
    size_t m_weight = 0; // the number of entries in all ready folders
    Place m_wanted; // folders before this place are no longer needed
    std::vector<std::thread> m_threads;
};
