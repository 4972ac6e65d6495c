#pragma once

#include "core/base/runloop.h"
#include "core/feedback/progress.h"

#include <future>
#include <memory>
#include <optional>

// Asks the main thread a question during work on another thread. Returns nothing if the work is canceled:
// when the program quits, the main thread waits for the work and can't answer.
template <typename Question>
auto answerOfMainThread(const Question &question, const Progress &progress)
    -> std::optional<decltype(question())>
{
    constexpr std::chrono::milliseconds betweenLooks(50);
    const auto answer = std::make_shared<std::promise<decltype(question())>>();
    auto answered = answer->get_future();
    RunLoop::onMain([=] { answer->set_value(question()); }, false);
    while (answered.wait_for(betweenLooks) != std::future_status::ready) {
        if (progress.isCancelled())
            return {};
    }
    return answered.get();
}
