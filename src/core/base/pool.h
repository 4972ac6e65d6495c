#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

// Keeps tools that are slow to create and can serve only one thread at a time. It creates as many as there
// are threads working at once. A thread gets the tool it used last if that is idle, because the tool may
// still be prepared for the same work.
template <typename Tool>
class Pool {
public:
    explicit Pool(std::function<std::unique_ptr<Tool>()> make)
        : m_make(std::move(make))
    {
    }

    // A tool is thrown away if its use throws.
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

    void clear() // only idle tools
    {
        std::vector<Idle> idle;
        const std::lock_guard lock(m_mutex);
        idle.swap(m_idle);
    }

private:
    using Idle = std::pair<std::thread::id, std::unique_ptr<Tool>>; // with its last user

    std::unique_ptr<Tool> takeIdle()
    {
        const std::lock_guard lock(m_mutex);
        if (m_idle.empty())
            return {};
        const auto own = std::ranges::find(m_idle, std::this_thread::get_id(), &Idle::first);
        const auto taken = own == m_idle.end() ? m_idle.begin() : own; // the one that has been idle longest
        std::unique_ptr<Tool> tool = std::move(taken->second);
        m_idle.erase(taken);
        return tool;
    }

    const std::function<std::unique_ptr<Tool>()> m_make;
    std::mutex m_mutex;
    std::vector<Idle> m_idle;
};
