#pragma once

#include "core/feedback/alerts.h"

#include <functional>
#include <optional>

// People who press the button that a test's function answers.
struct AlertAnswers : AlertPresenter {
    explicit AlertAnswers(std::function<int(const Alert &)> answer)
        : answer(std::move(answer))
    {
    }
    int present(const Alert &alert) override { return answer(alert); }

    const std::function<int(const Alert &)> answer;
};
