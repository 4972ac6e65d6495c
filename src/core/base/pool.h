#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

// Tools that are slow to make and serve one thread at a time: as many are made as threads ever work at once.
// A thread gets the one that it had before when that is idle, for tools may be prepared for what came last.
template <typename Tool>
class Pool {
public:
    explicit Pool(std::function<std::unique_ptr<Tool>()> make)
        : m_make(std::move(make))
    {
    }

    // A tool whose use throws is not used again.
    template <typename Use>
    auto with(const Use &use)
    {
        std::unique_ptr<Tool> tool = takeIdle();
        if (!tool)
            tool = m_make();
        auto answer = use(*tool);
        const std::lock_guard lock(m_mutex);
        m_idle.emplace_back(std::this_thread::get_id(), std::move(tool));
        return answer;
    }

    void clear() // of those that nobody uses just now
    {
        std::vector<Idle> idle;
        const std::lock_guard lock(m_mutex);
        idle.swap(m_idle);
    }

private:
    using Idle = std::pair<std::thread::id, std::unique_ptr<Tool>>; // and who used it last

    std::unique_ptr<Tool> takeIdle()
    {
        const std::lock_guard lock(m_mutex);
        if (m_idle.empty())
            return {};
        const auto own = std::ranges::find(m_idle, std::this_thread::get_id(), &Idle::first);
        const auto taken = own == m_idle.end() ? m_idle.begin() : own; // idle for longest
        std::unique_ptr<Tool> tool = std::move(taken->second);
        m_idle.erase(taken);
        return tool;
    }

    const std::function<std::unique_ptr<Tool>()> m_make;
    std::mutex m_mutex;
    std::vector<Idle> m_idle;
};
