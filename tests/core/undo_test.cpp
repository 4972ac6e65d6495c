/*
 * Drives an UndoManager with small objects whose setters register their own reversal. Undoing
 * calls the setter again, and what it registers then becomes the step for redo. UndoScope joins
 * the changes of one command into a step, and the later tests cover selections, memory limits,
 * steps that stop halfway and presses that arrive while a step is still running. Most tests make
 * their own manager first, since the numbers keep a reference to it.
 */
#include "core/base/undo.h"

#include "core/base/runloop.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

namespace {
struct Number : QObject {
    explicit Number(UndoManager &undo)
        : history(undo)
    {
    }
    void set(int newValue)
    {
        // The old value is copied before the assignment below. The reversal goes through set()
        // too, so it registers the way back.
        history.registerUndo(this, "Value", [this, old = value] { set(old); });
        value = newValue;
    }
    UndoManager &history;
    int value = 0;
};
}

TEST(Undo, AStepCanBeRedoneUntilSomethingNewIsDone)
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
    // One step could still be redone here, from 1 to 2, but a new change drops it.
    number.set(7);
    EXPECT_FALSE(history.canRedo());
    history.undo();
    EXPECT_EQ(number.value, 1);
}

TEST(Undo, StepsDisappearWithTheirContextAndWhenTheyAreOld)
{
    UndoManager history;
    Number number(history);
    for (size_t i = 1; i <= UndoManager::depth + 10; ++i)
        number.set(int(i));
    // This step counts towards the depth before its object is gone. With the 10 extra ones it
    // pushes out the 11 oldest, so undoing everything ends at 11 and not at 0.
    Number(history).set(1);
    while (history.canUndo())
        history.undo();
    EXPECT_EQ(number.value, 11);
    history.removeAllActions(&number);
    EXPECT_FALSE(history.canRedo());
}

TEST(Undo, OneCommandIsOneStepAndScriptsAddNone)
{
    UndoManager history;
    Number first(history), second(history);
    {
        const UndoScope command(UndoScope::Of::People, history);
        first.set(1);
        second.set(2);
        {
            // Both commands are open at once, yet their changes stay apart: the outer one holds 1,
            // 2 and 4, this one holds 3.
            const UndoScope meanwhile(UndoScope::Of::People, history); // while the first command still runs
            second.set(3);
        }
        first.set(4);
    }
    {
        const UndoScope script(UndoScope::Of::Script, history);
        // Changes the value without adding a step, so two presses of undo empty the history below.
        second.set(5);
    }
    history.undo();
    EXPECT_EQ(first.value, 0);
    history.redo();
    EXPECT_EQ(first.value, 4);
    history.undo();
    EXPECT_TRUE(history.canUndo()); // the other command is a step of its own
    history.undo();
    EXPECT_FALSE(history.canUndo());
}

TEST(Undo, AfterAnEditUndoAffectsTheEditAndNotTheSelectionItChanged)
{
    UndoManager history;
    Number value(history);
    const auto select = [&] { history.registerSelection(&value, "Selection", [] {}); };
    {
        // An empty command adds no step itself, but the selection that is reported after it counts
        // as made by people and becomes one.
        const UndoScope click(UndoScope::Of::People, history);
    }
    select();
    EXPECT_EQ(history.undoName(), "Selection");
    {
        const UndoScope key(UndoScope::Of::People, history);
        // Belongs to the same command as the edit, so it gets no step of its own and undo is named
        // after the edit.
        select();
        value.set(1);
    }
    {
        const UndoScope script(UndoScope::Of::Script, history); // it only asks something
    }
    select(); // views report their selection a moment later
    EXPECT_EQ(history.undoName(), "Value");
    history.undo();
    EXPECT_EQ(history.undoName(), "Selection");
}

TEST(Undo, LargeStepsPushOldOnesOutButNeverTheLatest)
{
    UndoManager history;
    const auto add = [&](const QString &name, qint64 memory) {
        history.registerUndo(
            qApp, name, [] {}, memory);
    };
    add("Small", 1);
    // Together with "Small" this is exactly the limit, so both stay.
    add("Large", UndoManager::mostMemory - 1);
    history.undo();
    EXPECT_EQ(history.undoName(), "Small");
    // Is over the limit on its own. Everything older goes, but the latest step stays, or the last
    // thing done could not be undone.
    add("Huge", UndoManager::mostMemory + 1);
    EXPECT_EQ(history.undoName(), "Huge");
    history.undo();
    EXPECT_FALSE(history.canUndo());
}

TEST(Undo, TheLatestEditCanBeUndoneAfterAnyNumberOfSelections)
{
    UndoManager history;
    history.registerUndo(
        qApp, "Huge", [] {}, UndoManager::mostMemory + 1);
    {
        const UndoScope click(UndoScope::Of::People, history);
    }
    // The selection is now the latest step. The edit before it must survive although it is over
    // the limit, because selections don't count as edits.
    history.registerSelection(qApp, "Selection", [] {});
    history.undo();
    EXPECT_EQ(history.undoName(), "Huge");
}

TEST(Undo, SelectingDoesNotPreventRedo)
{
    UndoManager history;
    Number value(history);
    value.set(1);
    history.undo();
    {
        const UndoScope click(UndoScope::Of::People, history);
    }
    // An edit at this point would drop the step for redo, as in the first test.
    history.registerSelection(&value, "Selection", [] {});
    history.redo();
    EXPECT_EQ(value.value, 1);
}

TEST(Undo, TheRestOfAStoppedUndoStaysAStep)
{
    UndoManager history;
    Number done(history), left(history);
    history.registerUndo(qApp, "Both", [&] {
        done.set(1);
        // While a step is being undone, a plain registration would go to redo. The rest goes back
        // to undo instead, so the next press continues where this one stopped.
        history.registerRest(qApp, "Rest", [&] { left.set(2); });
    });
    history.undo();
    EXPECT_EQ(history.undoName(), "Rest");
    history.undo();
    EXPECT_EQ(left.value, 2);
    EXPECT_FALSE(history.canUndo());
    // Redo runs in the opposite order: first left returns to 0, then done.
    history.redo();
    history.redo();
    EXPECT_EQ(done.value, 0);
}

TEST(Undo, WhatCannotBeginKeepsEarlierChangesOfItsStepWaiting)
{
    UndoManager history;
    Number first(history), last(history);
    bool canBegin = false;
    {
        const UndoScope click(UndoScope::Of::People, history);
        first.set(1);
        // The changes of a step are undone from last to first. This one lies in the middle, so the
        // first press has already reset `last` when it finds that it can't begin. It and `first`
        // then wait for the next press.
        history.registerUndo(qApp, "Needs a disk", [&] {
            if (!canBegin)
                history.keepStep();
        });
        last.set(1);
    }
    history.undo();
    EXPECT_EQ(last.value, 0);
    EXPECT_EQ(first.value, 1);
    canBegin = true;
    history.undo();
    EXPECT_EQ(first.value, 0);
    EXPECT_FALSE(history.canUndo());
}

TEST(Undo, WhatChangesNothingCanBeTriedOnceMore)
{
    UndoManager history;
    Number earlier(history), value(history);
    bool isRightDisk = false;
    const auto takeBack = [&] {
        // A first try without effect keeps the step, a second one uses it up. What counts as an
        // effect is a registered change: value.set(0) leaves the value at 0 but still makes redo
        // possible.
        history.keepStepIfNothingChanges();
        if (isRightDisk)
            value.set(0);
    };
    for (const bool isFoundLater : {true, false}) {
        earlier.set(1);
        history.registerUndo(qApp, "Move", takeBack);
        isRightDisk = false;
        history.undo();
        EXPECT_EQ(history.undoName(), "Move");
        isRightDisk = isFoundLater;
        history.undo();
        EXPECT_EQ(history.canRedo(), isFoundLater);
        // The move is gone in both rounds, so this press reaches the change before it.
        history.undo();
        EXPECT_EQ(earlier.value, 0);
    }
}

namespace {
// Calls `meanwhile` while a change is being undone or redone, like a job that handles events.
struct SlowNumber : Number {
    using Number::Number;
    // Hides the set() of Number, so that undo and redo come through here as well and can call
    // `meanwhile`.
    void set(int newValue)
    {
        history.registerUndo(this, "Value", [this, old = value] { set(old); });
        value = newValue;
        // Empties the member before the call, so it runs once and not again when the same setter
        // is called by a waiting press.
        if (const auto call = std::exchange(meanwhile, {}))
            call();
    }
    std::function<void()> meanwhile;
};

void letWaitingPressesRun(const UndoManager &history)
{
    // Waiting presses need the event loop to run. This doesn't return until the history is no
    // longer busy.
    while (history.isBusy())
        RunLoop::runFor(0.01);
}
}

TEST(Undo, EachPressCountsAlthoughAnotherStepIsStillBeingUndone)
{
    UndoManager history;
    SlowNumber number(history);
    for (int value = 1; value <= 5; ++value)
        number.set(value);
    number.meanwhile = [&] {
        history.undo();
        history.undo();
        history.redo();
        EXPECT_EQ(number.value, 4); // they wait
    };
    // Goes to 4, and the three waiting presses then lead to 3, 2 and back to 3.
    history.undo();
    letWaitingPressesRun(history);
    EXPECT_EQ(number.value, 3);

    number.meanwhile = [&] { history.redo(); };
    history.redo();
    letWaitingPressesRun(history);
    EXPECT_EQ(number.value, 5);
    EXPECT_FALSE(history.canRedo());
}

TEST(Undo, WaitingPressesLeaveLaterEditsAlone)
{
    UndoManager history;
    SlowNumber number(history);
    Number other(history);
    for (int value = 1; value <= 4; ++value)
        number.set(value);
    history.undo();
    history.undo();
    number.meanwhile = [&] {
        history.undo();
        history.redo();
        history.redo();
        // This edit is made after the three presses, which were meant for the number. They take it
        // from 1 to 0, 1 and 2 and must not undo the 7.
        const UndoScope click(UndoScope::Of::People, history);
        other.set(7);
    };
    history.undo();
    letWaitingPressesRun(history);
    EXPECT_EQ(number.value, 2);
    EXPECT_EQ(other.value, 7);
    history.undo(); // a new press
    // A sum of 2 means that the new press took back the 7 and left the number alone; undoing the
    // number would give 8.
    EXPECT_EQ(number.value + other.value, 2);
}

TEST(Undo, AStoppedUndoTakesTheWaitingOnesWithIt)
{
    UndoManager history;
    Number number(history);
    number.set(1);
    history.registerUndo(qApp, "Stopped", [&] {
        // Waits, because its own step is still running. The rest registered next marks that step
        // as stopped, so the waiting press is dropped and the number stays 1.
        history.undo();
        history.registerRest(qApp, "Rest", [] {});
    });
    history.undo();
    letWaitingPressesRun(history);
    EXPECT_EQ(history.undoName(), "Rest");
    EXPECT_EQ(number.value, 1);
}
