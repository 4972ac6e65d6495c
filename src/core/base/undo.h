#pragma once

#include "core/base/hook.h"

#include <QObject>
#include <QPointer>
#include <deque>
#include <functional>
#include <vector>

// Edits that people have made but that are still being written, so they aren't steps yet. Main thread.
class UnwrittenEdits : public Hook<UnwrittenEdits> {
public:
    virtual bool exist() { return false; }
    virtual bool write() { return true; } // false: not possible yet
};

// The history of everything that people can undo. Code that changes something registers the call that
// reverses the change. What that call registers in turn becomes the redo. An UndoScope combines many calls
// into one step. Main thread only.
//
// If the reverse call moves files, it begins with bringMediaOrKeepStep() and keepStepIfNothingChanges(). What
// fails because a disk is full or write-protected stays in the step: ItemJob::failedForNow finds such items,
// and tellAndKeepStep() keeps a step for a single thing.
//
// People can press Undo and Redo again while a step is still being undone. Each press waits for its turn. It
// never affects what people did after it.
class UndoManager {
public:
    // Beyond these limits, the oldest steps are dropped, but never the latest one.
    static constexpr size_t depth = 50;
    static constexpr qint64 mostMemory = 100'000'000;

    static UndoManager &singleton();

    // The step disappears with its context. Its name completes "Undo" and "Redo" in the menu. `memory` is
    // roughly how many bytes `reverse` keeps alive.
    void registerUndo(
        QObject *context, const QString &name, std::function<void()> reverse, qint64 memory = 0);
    // Selections have their own limit. A selection that changes because of an edit isn't a step: after an
    // edit, Undo always undoes the edit.
    void registerSelection(QObject *context, const QString &name, std::function<void()> reverse);
    // For the part of an undo or redo that wasn't carried out because people stopped it. It stays a step of
    // its own.
    void registerRest(
        QObject *context, const QString &name, std::function<void()> reverse, qint64 memory = 0);
    // For an undo or redo that couldn't begin, or that people stopped before it changed anything. Its call
    // stays a step, together with the calls that should have followed, because their order matters.
    void keepStep();
    // For an undo or redo that may find a copy of the right disk. If it changes nothing, its call stays a
    // step, so that people can try again. If that changes nothing either, they can go on to earlier steps.
    void keepStepIfNothingChanges();
    void removeAllActions(const QObject *context);
    void removeAllActions(); // when another database opens, since steps know items by their IDs

    bool canUndo() const { return lastOf(m_undo); }
    bool canRedo() const { return lastOf(m_redo); }
    QString undoName() const { return canUndo() ? lastOf(m_undo)->name : QString(); }
    QString redoName() const { return canRedo() ? lastOf(m_redo)->name : QString(); }
    void undo() { press(m_undo, m_redo); }
    void redo() { press(m_redo, m_undo); }
    // True if undo() or redo() would wait, so there may be something to undo or redo in the end.
    bool isBusy() const { return !m_presses.empty() || ask<UnwrittenEdits>()->exist(); }
    // Numbers what people do, so that steps stay in that order even if some are written later.
    quint64 nextMoment() { return ++m_moment; }
    bool isUndoingOrRedoing() const;
    bool isRemembering() const; // false for scripts: old values needn't be kept

private:
    friend class UndoScope;

    struct Call {
        QPointer<QObject> context;
        std::function<void()> reverse;
        bool isSecondTry = false;
    };
    struct Step {
        QString name;
        std::vector<Call> calls = {}; // in the order in which the changes were made
        qint64 memory = 0;
        bool isSelection = false;
        quint64 moment = 0; // when people began it
        bool isLate = false; // it was written after what they did next

        bool isAlive() const;
    };
    using Steps = std::deque<Step>;
    struct Press {
        Steps &from, &receiver;
        quint64 moment;
    };
    struct Scope {
        Steps *receiver = nullptr; // null: nothing is recorded
        quint64 moment = 0;
        bool isReversal = false;
        Step step = {};
        Step rest = {};
        const Step *reversed = nullptr; // the step that is being undone or redone
        const Call *running = nullptr; // of that step
        bool isKept = false; // by keepStep()
        bool mustChange = false; // or else the running call is tried again
        bool isLate = false;
    };

    static const Step *lastOf(const Steps &steps); // the last step whose context still exists; null: none
    void add(Step step);
    void store(Step step, Steps &receiver, bool isReversal);
    static void trim(Steps &steps);
    void press(Steps &from, Steps &receiver);
    void carryOutNextPress();
    bool runLast(const Press &press);
    void run(const Call &call, Scope &scope);

    Steps m_undo;
    Steps m_redo;
    std::deque<Press> m_presses; // the first is being carried out; the others wait
    quint64 m_moment = 0;
    std::vector<Scope *> m_scopes; // the innermost scope is last
    bool m_selectionFollowsEdit = false; // until the next click or key press
};

// Everything registered during its lifetime is one step, named after the first call. The program creates one
// for each click and key press, so commands don't need their own, no matter how long they run: what people do
// in the meantime is a separate step. Changes made by scripts can't be undone.
class UndoScope {
public:
    enum class Of { People, Script };

    explicit UndoScope(Of whose = Of::People, UndoManager &history = UndoManager::singleton());
    explicit UndoScope(quint64 moment); // for what people did earlier and what is written only now
    ~UndoScope();
    UndoScope(const UndoScope &) = delete;

private:
    UndoManager &m_history;
    UndoManager::Scope m_scope;
};
