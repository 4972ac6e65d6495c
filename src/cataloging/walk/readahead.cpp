/*
 * Worker threads take the first folder in tree order from m_waiting, read it without holding the
 * lock, put its subfolders into m_waiting and note the folder itself in m_ready. waitFor() moves
 * m_wanted forward, drops what lies before it and sleeps until the wanted place is in m_ready. A
 * place lists the subfolder numbers on the way from the top, so the maps sort parents before
 * children: {2} < {2, 0} < {2, 1} < {3}. m_mutex guards both maps, m_weight and m_wanted.
 */
#include "cataloging/walk/readahead.h"

#include <cerrno>

using namespace std::chrono_literals;

static constexpr size_t usualWeight = 30'000;
// Makes empty folders count as well: 3,750 of them use up the usual 30,000.
static constexpr size_t weightOfFolder = 8;

ReadAhead::ReadAhead(std::shared_ptr<FoundFolder> top, unsigned threads, Examine examine)
    : m_examine(std::move(examine))
{
    m_waiting.emplace(Place(), std::move(top));
    // Outside the try block, because without at least one thread nothing would ever be read.
    m_threads.emplace_back([this] { work(); });
    try {
        while (m_threads.size() < threads)
            m_threads.emplace_back([this] { work(); });
    } catch (const std::system_error &) { // fewer threads will do
    }
}

ReadAhead::~ReadAhead()
{
    {
        const std::lock_guard lock(m_mutex);
        m_stop = true;
    }
    m_mayWork.notify_all();
    for (std::thread &thread : m_threads)
        thread.join();
}

// While a slow folder is being read, the folders after it can use up all the room. So its subfolders get some
// extra room.
bool ReadAhead::mayTakeNext() const
{
    if (m_waiting.empty())
        return false;
    const Place &next = m_waiting.begin()->first;
    // The wanted folder is taken at any weight, or waitFor() could wait forever. Once the usual
    // weight is reached, m_ready can't be empty, so rbegin() is valid.
    return m_weight < usualWeight || next == m_wanted
        || (m_weight < 4 * usualWeight && next < m_ready.rbegin()->first);
}

void ReadAhead::work()
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_mayWork.wait(lock, [this] { return m_stop || mayTakeNext(); });
        if (m_stop)
            return;
        const std::shared_ptr<FoundFolder> folder = std::move(m_waiting.extract(m_waiting.begin()).mapped());
        // waitFor() wakes only one worker, so a worker that takes a folder wakes the next one if
        // there is more to take.
        if (mayTakeNext())
            m_mayWork.notify_one();
        lock.unlock();
        examine(*folder);
        lock.lock();
        // The walker may have moved past this folder while it was being read; then nobody will ask
        // for it.
        if (folder->place >= m_wanted)
            offer(*folder);
    }
}

void ReadAhead::examine(FoundFolder &folder)
{
    try {
        m_examine(folder, m_stop);
        quint32 number = 0;
        for (const FoundEntry &entry : folder.entries) {
            if (!entry.contents)
                continue;
            entry.contents->place = folder.place;
            entry.contents->place.push_back(number++);
        }
    } catch (const std::bad_alloc &) {
        folder.entries.clear();
        folder.error = ENOMEM;
    }
}

void ReadAhead::offer(FoundFolder &folder)
{
    for (const FoundEntry &entry : folder.entries) {
        if (entry.contents)
            m_waiting.emplace(entry.contents->place, entry.contents);
    }
    const size_t weight = weightOfFolder + folder.entries.size();
    m_ready.emplace(folder.place, weight);
    m_weight += weight;
    if (folder.place == m_wanted)
        m_isReady.notify_one();
}

bool ReadAhead::waitFor(const FoundFolder &folder, const std::function<bool()> &givesUp)
{
    std::unique_lock lock(m_mutex);
    m_wanted = folder.place;
    m_waiting.erase(m_waiting.begin(), m_waiting.lower_bound(m_wanted));
    while (!m_ready.empty() && m_ready.begin()->first < m_wanted)
        m_weight -= m_ready.extract(m_ready.begin()).mapped();
    if (mayTakeNext())
        m_mayWork.notify_one();
    // Wakes up every 50 ms, so that givesUp() is asked even if no folder becomes ready.
    while (!m_isReady.wait_for(lock, 50ms, [this] { return m_ready.contains(m_wanted); })) {
        if (givesUp())
            return false;
    }
    return true;
}
