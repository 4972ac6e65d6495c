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

    // The step goes with its context. Its name completes "Undo" and "Redo" in the menu.
    void registerUndo(QObject *context, const QString &name, std::function<void()> reverse);
    void removeAllActions(const QObject *context);

    bool canUndo() const { return lastOf(m_undo); }
    bool canRedo() const { return lastOf(m_redo); }
    QString undoName() const { return canUndo() ? lastOf(m_undo)->name : QString(); }
    QString redoName() const { return canRedo() ? lastOf(m_redo)->name : QString(); }
    void undo() { runLast(m_undo, m_redo); }
    void redo() { runLast(m_redo, m_undo); }
    bool isUndoingOrRedoing() const { return m_receiver; }

private:
    struct Step {
        QPointer<QObject> context;
        QString name;
        std::function<void()> reverse;
    };
    using Steps = std::deque<Step>;

    static const Step *lastOf(const Steps &steps); // whose context lives; null: none
    void runLast(Steps &from, Steps &receiver);

    Steps m_undo;
    Steps m_redo;
    Steps *m_receiver = nullptr; // of what is registered while a step runs
};
