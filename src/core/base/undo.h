#pragma once

#include <QObject>
#include <QPointer>
#include <deque>
#include <functional>
#include <vector>

// The one history of everything that people can take back. Whoever changes something registers the call that
// reverses it; what that call registers in turn becomes the redo. An UndoScope makes one step of many calls.
// Main thread only.
class UndoManager {
public:
    // Older steps are dropped beyond these limits, but never the latest.
    static constexpr size_t depth = 50;
    static constexpr qint64 mostMemory = 100'000'000;

    static UndoManager &singleton();

    // The step goes with its context. Its name completes "Undo" and "Redo" in the menu. `memory` is roughly
    // what `reverse` holds, in bytes.
    void registerUndo(
        QObject *context, const QString &name, std::function<void()> reverse, qint64 memory = 0);
    // Selections have a limit of their own. One that changes because of an edit is no step: after an edit,
    // Undo always means the edit.
    void registerSelection(QObject *context, const QString &name, std::function<void()> reverse);
    // What a step that is being undone or redone has not come to, because people stopped it: it stays a step.
    void registerRest(
        QObject *context, const QString &name, std::function<void()> reverse, qint64 memory = 0);
    void removeAllActions(const QObject *context);

    bool canUndo() const { return lastOf(m_undo); }
    bool canRedo() const { return lastOf(m_redo); }
    QString undoName() const { return canUndo() ? lastOf(m_undo)->name : QString(); }
    QString redoName() const { return canRedo() ? lastOf(m_redo)->name : QString(); }
    void undo() { runLast(m_undo, m_redo); }
    void redo() { runLast(m_redo, m_undo); }
    bool isUndoingOrRedoing() const;
    bool isRemembering() const; // false for scripts: what their edits replace needn't be kept

private:
    friend class UndoScope;

    struct Call {
        QPointer<QObject> context;
        std::function<void()> reverse;
    };
    struct Step {
        QString name;
        std::vector<Call> calls = {}; // in the order of the changes
        qint64 memory = 0;
        bool isSelection = false;

        bool isAlive() const;
    };
    using Steps = std::deque<Step>;
    struct Scope {
        Steps *receiver = nullptr; // null: nothing is remembered
        bool isReversal = false;
        Step step = {};
        Step rest = {};
    };

    static const Step *lastOf(const Steps &steps); // whose context lives; null: none
    void add(Step step);
    void store(Step step, Steps &receiver, bool isReversal);
    static void trim(Steps &steps);
    void runLast(Steps &from, Steps &receiver);

    Steps m_undo;
    Steps m_redo;
    std::vector<Scope *> m_scopes; // the innermost one last
    bool m_selectionFollowsEdit = false; // until people click or press a key again
};

// Everything registered while it lives is one step, named after the first call. The program holds one while
// it handles a click or a key, so commands need none of their own, however long they run: what people do
// meanwhile is another step. What scripts do can't be undone.
class UndoScope {
public:
    enum class Of { People, Script };

    explicit UndoScope(Of whose = Of::People, UndoManager &history = UndoManager::singleton());
    ~UndoScope();
    UndoScope(const UndoScope &) = delete;

private:
    UndoManager &m_history;
    UndoManager::Scope m_scope;
};
