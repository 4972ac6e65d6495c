#include "core/base/undo.h"

#include <QScopedValueRollback>
#include <algorithm>

UndoManager &UndoManager::singleton()
{
    static UndoManager *manager = new UndoManager;
    return *manager;
}

void UndoManager::registerUndo(QObject *context, const QString &name, std::function<void()> reverse)
{
    if (!m_receiver)
        m_redo.clear();
    Steps &steps = m_receiver ? *m_receiver : m_undo;
    steps.push_back({context, name, std::move(reverse)});
    if (steps.size() > depth)
        steps.pop_front();
}

void UndoManager::removeAllActions(const QObject *context)
{
    for (Steps *steps : {&m_undo, &m_redo})
        std::erase_if(*steps, [&](const Step &step) { return step.context == context; });
}

const UndoManager::Step *UndoManager::lastOf(const Steps &steps)
{
    const auto last =
        std::find_if(steps.rbegin(), steps.rend(), [](const Step &step) { return !step.context.isNull(); });
    return last == steps.rend() ? nullptr : &*last;
}

void UndoManager::runLast(Steps &from, Steps &receiver)
{
    if (isUndoingOrRedoing())
        return;
    removeAllActions(nullptr); // of contexts that are gone
    if (from.empty())
        return;
    const Step step = std::move(from.back());
    from.pop_back();
    const QScopedValueRollback running(m_receiver, &receiver);
    step.reverse();
}
