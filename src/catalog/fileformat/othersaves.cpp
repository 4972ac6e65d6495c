/*
 * Repeats a read while it finds a catalog busy, and remembers for each path since when that has
 * been so. readOnceSaved() asks hasTakenTooLong() before each try and hands the result to note().
 * All threads share the table, and its mutex isn't held while reading or sleeping.
 */
#include "catalog/fileformat/othersaves.h"

#include "core/base/results.h"
#include "core/base/runloop.h"

#include <QHash>
#include <chrono>
#include <mutex>
#include <thread>

using namespace std::chrono_literals;

namespace {
class OtherSaves {
public:
    void note(const QString &catalog, bool isSaving)
    {
        constexpr auto longestPause = 10s; // after that, it's probably a different save
        const std::lock_guard lock(m_mutex);
        if (!isSaving) {
            m_saves.remove(catalog);
            return;
        }
        const Clock::time_point now = Clock::now();
        const auto known = m_saves.constFind(catalog);
        const bool isSame = known != m_saves.cend() && now - known->lastSeen < longestPause;
        m_saves.insert(catalog, {isSame ? known->since : now, now});
    }

    bool hasTakenTooLong(const QString &catalog, std::chrono::milliseconds patience)
    {
        constexpr auto betweenLooks = 1s;
        const std::lock_guard lock(m_mutex);
        const auto save = m_saves.constFind(catalog);
        // Counts from the first to the last Busy, not until now. With a patience of 500 ms, Busy
        // at 0 and 505 ms ends the waiting. A call 2 s later reads once more and, if that is Busy
        // too, gives up at once.
        return save != m_saves.cend() && save->lastSeen - save->since >= patience
            && Clock::now() - save->lastSeen < betweenLooks;
    }

private:
    using Clock = std::chrono::steady_clock;
    struct Save {
        Clock::time_point since, lastSeen;
    };
    std::mutex m_mutex;
    QHash<QString, Save> m_saves; // by the catalog's path
};
}

int readOnceSaved(const QString &catalog, const std::function<int()> &read)
{
    static auto *saves =
        new OtherSaves; // never deleted, because threads may still read while the program quits
    const auto patience = RunLoop::isMainThread() ? 500ms : 10'000ms;
    // This can return Busy without having called `read` at all.
    while (!saves->hasTakenTooLong(catalog, patience)) {
        const int result = read();
        saves->note(catalog, result == Result::Busy);
        if (result != Result::Busy)
            return result;
        std::this_thread::sleep_for(10ms);
    }
    return Result::Busy;
}
