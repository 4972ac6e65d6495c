/*
 * Tests hooks, through which installed objects replace a default answer. An Installed object holds
 * its hook in place for its own lifetime, and ask() hands out the newest one that is left.
 */
#include "core/base/hook.h"

#include <future>
#include <gtest/gtest.h>
#include <optional>

namespace {
struct Oracle : Hook<Oracle> {
    virtual int answer() { return 0; }
};

struct FixedOracle : Oracle {
    explicit FixedOracle(int number)
        : number(number)
    {
    }
    int answer() override { return number; }
    int number;
};
}

TEST(Hook, TheNewestOneAnswersWhicheverScopeEndsFirst)
{
    EXPECT_EQ(ask<Oracle>()->answer(), 0);
    std::optional<Installed<FixedOracle>> first(1), second(2), third(3);
    EXPECT_EQ(ask<Oracle>()->answer(), 3);
    // Leaves from the middle, so removal must not rely on reverse order.
    second.reset();
    EXPECT_EQ(ask<Oracle>()->answer(), 3);
    third.reset();
    EXPECT_EQ(ask<Oracle>()->answer(), 1);
    first.reset();
    EXPECT_EQ(ask<Oracle>()->answer(), 0);
}

TEST(Hook, AnInstalledObjectLivesUntilOtherThreadsHaveTheirAnswers)
{
    struct SlowOracle : Oracle {
        int answer() override
        {
            isAsked.set_value();
            mayAnswer.get_future().wait();
            return 7;
        }
        std::promise<void> isAsked, mayAnswer;
    };
    std::optional<Installed<SlowOracle>> scope(std::in_place);
    std::future<void> isAsked = (*scope)->isAsked.get_future();
    std::promise<void> &mayAnswer = (*scope)->mayAnswer;
    // Watches the object without keeping it alive.
    const std::weak_ptr<Oracle> answerer = ask<Oracle>();
    auto answer = std::async(std::launch::async, [] { return ask<Oracle>()->answer(); });
    // Without this wait the thread might ask after the reset and get 0.
    isAsked.wait();
    scope.reset();
    EXPECT_FALSE(answerer.expired());
    EXPECT_EQ(ask<Oracle>()->answer(), 0);
    mayAnswer.set_value();
    // Once the answer is there, the thread no longer holds the object, and the last owner is gone.
    EXPECT_EQ(answer.get(), 7);
    EXPECT_TRUE(answerer.expired());
}
