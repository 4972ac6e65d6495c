#include "app/requestqueue.h"

#include "catalog/database/database.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/modalprogress.h"
#include "search/findengine.h"

#include <QScopeGuard>

void RequestQueue::add(std::function<void()> request)
{
    m_waiting.push_back(std::move(request));
    if (m_waiting.size() == 1)
        RunLoop::after(0, this, [this] { runNext(); });
}

static bool isAtWork()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    return !database || !database->doneLoading() || findIsRunning()
        || VXModalProgress::sharedProgress().isVisible(); // true even before the panel opens
}

bool RequestQueue::isBusy() const
{
    return !m_waiting.empty() || RunLoop::isModal() || isAtWork();
}

void RequestQueue::runNext()
{
    constexpr double secondsBetweenLooks = 0.01;
    if (isAtWork()) {
        RunLoop::after(secondsBetweenLooks, this, [this] { runNext(); });
        return;
    }
    const auto goOn = qScopeGuard([this] {
        m_waiting.pop_front();
        if (!m_waiting.empty())
            RunLoop::after(0, this, [this] { runNext(); });
    });
    const UndoScope script(UndoScope::Of::Script);
    m_waiting.front()();
}
