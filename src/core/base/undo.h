#pragma once

#include <QObject>
#include <QPointer>
#include <deque>
#include <functional>

// The one history of everything that people can take back. Whoever changes something registers the call that
// reverses it; what that call registers in its turn becomes the redo. Main thread only.
class UndoManager {
public:
    static constexpr size_t depth = 50; // older steps are forgotten

    static UndoManager &singleton();

    // The step goes with its context.
    void registerUndo(QObject *context, std::function<void()> reverse);
    void removeAllActions(const QObject *context);

    bool canUndo() const { return holdsStep(m_undo); }
    bool canRedo() const { return holdsStep(m_redo); }
    void undo() { runLast(m_undo, m_redo); }
    void redo() { runLast(m_redo, m_undo); }
    bool isUndoingOrRedoing() const { return m_receiver; }

private:
    struct Step {
        QPointer<QObject> context;
        std::function<void()> reverse;
    };
    using Steps = std::deque<Step>;

    static bool holdsStep(const Steps &steps);
    void runLast(Steps &from, Steps &receiver);

    Steps m_undo;
    Steps m_redo;
    Steps *m_receiver = nullptr; // of what is registered while a step runs
};
