/*
 * Collects reversing calls into steps and keeps these in two lists, one for undo and one for redo.
 * While a scope is open, add() gathers calls in the innermost one, and the end of the scope stores
 * them as one step. press() queues a request, and runLast() later takes a step from one list and
 * runs it in a scope that stores into the other, so what the calls register becomes the opposite
 * step. Moments, which number steps and presses, decide the order and which steps a press may
 * take.
 */
#include "core/base/undo.h"

#include "core/base/runloop.h"

#include <QCoreApplication>
#include <QScopeGuard>
#include <algorithm>
#include <numeric>
#include <ranges>

UndoManager &UndoManager::singleton()
{
    static UndoManager *manager = new UndoManager;
    return *manager;
}

bool UndoManager::Step::isAlive() const
{
    return std::ranges::any_of(calls, [](const Call &call) { return !call.context.isNull(); });
}

void UndoManager::registerUndo(
    QObject *context, const QString &name, std::function<void()> reverse, qint64 memory)
{
    m_selectionFollowsEdit = true;
    add({name, {{context, std::move(reverse)}}, memory});
}

void UndoManager::registerSelection(QObject *context, const QString &name, std::function<void()> reverse)
{
    // During a reversal, a selection counts only if the step being reversed is itself a selection.
    // Otherwise it counts until an edit is registered, and again once a new scope of Of::People
    // begins.
    const bool counts = isUndoingOrRedoing() ? m_scopes.back()->step.isSelection : !m_selectionFollowsEdit;
    if (counts)
        add({name, {{context, std::move(reverse)}}, 0, true});
}

void UndoManager::registerRest(
    QObject *context, const QString &name, std::function<void()> reverse, qint64 memory)
{
    if (!isUndoingOrRedoing())
        return;
    // Goes back to the list the running step came from, while `step` goes to the opposite one.
    Step &rest = m_scopes.back()->rest;
    rest.name = name;
    rest.calls.push_back({context, std::move(reverse)});
    rest.memory += memory;
}

void UndoManager::keepStep()
{
    if (!isUndoingOrRedoing())
        return;
    Scope &scope = *m_scopes.back();
    scope.isKept = true;
    // Registers the running call itself for another try. Because of isKept, runLast() then moves
    // the remaining calls to the rest without running them.
    registerRest(
        scope.running->context, scope.reversed->name, scope.running->reverse, scope.reversed->memory);
}

void UndoManager::keepStepIfNothingChanges()
{
    if (isUndoingOrRedoing())
        m_scopes.back()->mustChange = true;
}

void UndoManager::add(Step step)
{
    if (m_scopes.empty()) {
        step.moment = nextMoment();
        return store(std::move(step), m_undo, false);
    }
    Step &whole = m_scopes.back()->step;
    // The first call, or an edit that follows mere selections, replaces what was collected. A
    // selection that follows an edit fits neither branch and is dropped.
    if (whole.calls.empty() || (whole.isSelection && !step.isSelection)) {
        // A reversal keeps the name of the step it reverses, whatever its calls register.
        const QString name = m_scopes.back()->isReversal ? whole.name : step.name;
        whole = std::move(step);
        whole.name = name;
    } else if (whole.isSelection || !step.isSelection) {
        whole.calls.push_back(std::move(step.calls.front()));
        whole.memory += step.memory;
    }
}

void UndoManager::store(Step step, Steps &receiver, bool isReversal)
{
    // People can still redo an edit after they have selected something else. What they do after pressing Redo
    // must not remove the steps that are still waiting to be redone.
    const auto isEarlier = [&step](const auto &other) { return other.moment < step.moment; };
    if (!isReversal && std::ranges::none_of(m_presses, isEarlier))
        std::erase_if(m_redo, [&](const Step &undone) {
            return isEarlier(undone) && (!step.isSelection || undone.isSelection);
        });
    // If this step was written late, undone or redone, what people have done since they began it is the first
    // to undo.
    const auto isLater = [&](const Step &other) {
        return (isReversal || step.isLate) && other.moment > step.moment;
    };
    // With steps of moments 3 and 7, a late step of moment 5 stops the search at 3, and base()
    // then points to 7, so the new step goes between them.
    const auto last = std::find_if_not(receiver.rbegin(), receiver.rend(), isLater);
    receiver.insert(last.base(), std::move(step));
    trim(receiver);
}

void UndoManager::trim(Steps &steps)
{
    // Edits and selections are counted separately, so many selections can't push out an edit.
    // Counting starts at the newest step, and erasing one doesn't shift the indexes still to come.
    for (const bool selections : {false, true}) {
        size_t count = 0;
        for (size_t i = steps.size(); i-- > 0;) {
            if (steps[i].isSelection == selections && ++count > depth)
                steps.erase(steps.begin() + qsizetype(i));
        }
    }
    const auto memory = [&steps] {
        return std::accumulate(steps.begin(), steps.end(), qint64(0),
            [](qint64 sum, const Step &step) { return sum + step.memory; });
    };
    const auto isEdit = [](const Step &step) { return !step.isSelection; };
    // Drops the oldest edit together with the selections before it. The last edit stays, even if
    // it alone exceeds the limit.
    while (memory() > mostMemory && std::ranges::count_if(steps, isEdit) > 1)
        steps.erase(steps.begin(), std::next(std::ranges::find_if(steps, isEdit)));
}

void UndoManager::removeAllActions(const QObject *context)
{
    for (Steps *steps : {&m_undo, &m_redo}) {
        for (Step &step : *steps)
            std::erase_if(step.calls, [&](const Call &call) { return call.context == context; });
        std::erase_if(*steps, [](const Step &step) { return step.calls.empty(); });
    }
}

void UndoManager::removeAllActions()
{
    m_undo.clear();
    m_redo.clear();
    m_selectionFollowsEdit = false;
    for (Scope *scope : m_scopes) // the command that opens the database may have ended an edit
        scope->step.calls.clear();
}

bool UndoManager::isUndoingOrRedoing() const
{
    return !m_scopes.empty() && m_scopes.back()->isReversal;
}

bool UndoManager::isRemembering() const
{
    return m_scopes.empty() || m_scopes.back()->receiver;
}

const UndoManager::Step *UndoManager::lastOf(const Steps &steps)
{
    const auto last = std::ranges::find_if(steps.rbegin(), steps.rend(), &Step::isAlive);
    return last == steps.rend() ? nullptr : &*last;
}

void UndoManager::press(Steps &from, Steps &receiver)
{
    m_presses.push_back({from, receiver, nextMoment()});
    // Only the first press starts the chain. Later ones wait in the queue until
    // carryOutNextPress() reaches them.
    if (m_presses.size() == 1)
        carryOutNextPress();
}

void UndoManager::carryOutNextPress()
{
    constexpr double secondsBetweenLooks = 0.05;
    // If people stop an undo, the waiting ones would go on with what is left of it.
    auto forgetAll = qScopeGuard([this] { m_presses.clear(); });
    const bool canBegin = ask<UnwrittenEdits>()->write();
    if (canBegin) {
        // Returning here leaves the guard active, which empties the queue.
        if (!runLast(m_presses.front()))
            return;
        m_presses.pop_front();
    }
    forgetAll.dismiss();
    // If the edits couldn't be written yet, the press is still in front and is tried again after
    // the pause.
    if (!m_presses.empty())
        RunLoop::after(canBegin ? 0 : secondsBetweenLooks, qApp, [this] { carryOutNextPress(); });
}

// Returns false if something is left, because people stopped the undo or a medium is missing.
bool UndoManager::runLast(const Press &press)
{
    removeAllActions(nullptr); // removes steps whose context is gone
    Steps &from = press.from;
    // What was done after the press is not its target: with steps 4 and 9, a press of moment 7
    // takes 4.
    const auto isEarlier = [&press](const Step &step) { return step.moment < press.moment; };
    const auto last = std::find_if(from.rbegin(), from.rend(), isEarlier);
    if (last == from.rend())
        return true;
    // Taken out of the list before its calls run, because they may change the lists.
    const Step step = std::move(*last);
    from.erase(std::next(last).base());

    Scope scope = {&press.receiver, press.moment, true, {step.name, {}, 0, step.isSelection}};
    scope.reversed = &step;
    m_scopes.push_back(&scope);
    const auto end = qScopeGuard([&] {
        m_scopes.pop_back();
        // With the moment of this press, both parts count as earlier for the next press and can be
        // taken by it.
        scope.rest.moment = scope.step.moment = press.moment;
        if (!scope.rest.calls.empty()) {
            // The rest was collected in running order, but steps run backwards. If C of A, B, C is
            // done and B is kept, the rest is B, A. Reversed to A, B, it starts with B next time.
            std::ranges::reverse(scope.rest.calls);
            store(std::move(scope.rest), from, true);
        }
        if (!scope.step.calls.empty())
            store(std::move(scope.step), press.receiver, true);
    });
    // The last change is reversed first, since it may build on those before it.
    for (const Call &call : step.calls | std::views::reverse) {
        if (scope.isKept)
            scope.rest.calls.push_back(call);
        else if (call.context)
            run(call, scope);
    }
    // Evaluated before the guard above moves the rest away.
    return scope.rest.calls.empty();
}

void UndoManager::run(const Call &call, Scope &scope)
{
    const auto registered = [&scope] { return scope.step.calls.size() + scope.rest.calls.size(); };
    const size_t before = registered();
    scope.running = &call;
    scope.mustChange = false;
    call.reverse();
    // No new registration means that the call changed nothing. It is then kept once. If the second
    // try changes nothing either, the call is given up, so it can't block the steps below it.
    if (!scope.mustChange || call.isSecondTry || registered() > before)
        return;
    keepStep();
    scope.rest.calls.back().isSecondTry = true;
}

UndoScope::UndoScope(Of whose, UndoManager &history)
    : m_history(history)
    , m_scope{whose == Of::People ? &history.m_undo : nullptr, history.nextMoment()}
{
    if (whose == Of::People)
        m_history.m_selectionFollowsEdit = false;
    m_history.m_scopes.push_back(&m_scope);
}

UndoScope::UndoScope(quint64 moment)
    : UndoScope()
{
    m_scope.moment = moment;
    // Lets store() place the step by its moment, below steps that were made since.
    m_scope.isLate = true;
}

UndoScope::~UndoScope()
{
    // Removes the innermost scope, so scopes must end in the reverse order of their creation.
    m_history.m_scopes.pop_back();
    m_scope.step.moment = m_scope.moment;
    m_scope.step.isLate = m_scope.isLate;
    // Without a receiver, the collected calls are discarded.
    if (m_scope.receiver && !m_scope.step.calls.empty())
        m_history.store(std::move(m_scope.step), *m_scope.receiver, false);
}
