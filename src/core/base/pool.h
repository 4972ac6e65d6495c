#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

// Tools that are slow to make and serve one thread at a time: as many are made as threads ever work at once.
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
        m_idle.push_back(std::move(tool));
        return answer;
    }

private:
    std::unique_ptr<Tool> takeIdle()
    {
        const std::lock_guard lock(m_mutex);
        if (m_idle.empty())
            return {};
        std::unique_ptr<Tool> tool = std::move(m_idle.back());
        m_idle.pop_back();
        return tool;
    }

    const std::function<std::unique_ptr<Tool>()> m_make;
    std::mutex m_mutex;
    std::vector<std::unique_ptr<Tool>> m_idle;
};
