#pragma once

#include "core/feedback/alerts.h"

#include <functional>
#include <optional>

// Answers alerts by clicking the button that a test's function returns.
struct AlertAnswers : AlertPresenter {
    explicit AlertAnswers(std::function<int(const Alert &)> answer)
        : answer(std::move(answer))
    {
    }
    int present(const Alert &alert) override { return answer(alert); }

    const std::function<int(const Alert &)> answer;
};
