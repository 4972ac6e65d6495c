#include "core/base/undo.h"

#include <gtest/gtest.h>

namespace {
struct Number : QObject {
    explicit Number(UndoManager &undo)
        : history(undo)
    {
    }
    void set(int newValue)
    {
        history.registerUndo(this, "Value", [this, old = value] { set(old); });
        value = newValue;
    }
    UndoManager &history;
    int value = 0;
};
}

TEST(Undo, WhatAStepRegistersBecomesItsRedoUntilSomethingNewIsDone)
{
    UndoManager history;
    Number number(history);
    number.set(1);
    number.set(2);
    history.undo();
    history.undo();
    EXPECT_EQ(number.value, 0);
    EXPECT_FALSE(history.canUndo());
    history.redo();
    EXPECT_EQ(number.value, 1);
    EXPECT_TRUE(history.canRedo());
    number.set(7);
    EXPECT_FALSE(history.canRedo());
    history.undo();
    EXPECT_EQ(number.value, 1);
}

TEST(Undo, StepsGoWithTheirContextAndWithAge)
{
    UndoManager history;
    Number number(history);
    for (size_t i = 1; i <= UndoManager::depth + 10; ++i)
        number.set(int(i));
    Number(history).set(1);
    while (history.canUndo())
        history.undo();
    EXPECT_EQ(number.value, 11);
    history.removeAllActions(&number);
    EXPECT_FALSE(history.canRedo());
}
