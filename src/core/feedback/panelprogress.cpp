/*
 * Shows progress in the one shared modal panel, whichever thread reports it. The setters put their
 * values into a mailbox behind a mutex, and showNews() empties it on the main thread: at once if
 * that thread reports, otherwise from a repeating timer. Only the outermost object sets up the
 * panel and removes it, so nested ones have to go before it does.
 */
#include "core/feedback/panelprogress.h"

#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "core/feedback/modalprogress.h"

static VXModalProgress &thePanel()
{
    return VXModalProgress::sharedProgress();
}

PanelProgress::PanelProgress(const ProgressLook &look, double secondsUntilOpen)
    : m_isOutermost(!thePanel().isVisible())
{
    constexpr double secondsBetweenLooks = 0.05;
    if (m_isOutermost)
        thePanel().initProgress(look.title, look.caption, look.total, look.stopButton, secondsUntilOpen);
    else if (secondsUntilOpen <= 0)
        openNow();
    RunLoop::every(
        secondsBetweenLooks, &m_context, [this] { showNews(); }, RunLoop::During::Always);
}

PanelProgress::~PanelProgress()
{
    if (m_isOutermost)
        thePanel().removeProgress();
}

void PanelProgress::openNow()
{
    thePanel().openPanel();
}

void PanelProgress::holdInput(bool givesItBack)
{
    m_holdsInput = true;
    if (m_isOutermost)
        thePanel().holdInput(givesItBack);
}

bool PanelProgress::isCancelled() const
{
    return thePanel().userDidCancel();
}

void PanelProgress::cancel()
{
    RunLoop::onMain([] { thePanel().cancelTheProgress(); }, true);
}

// A newer value replaces one that hasn't been shown: if a worker calls setDone(5) and setDone(9)
// between two looks, the panel only gets 9.
template <typename T>
void PanelProgress::report(std::optional<T> News::*what, const T &value)
{
    {
        const std::lock_guard lock(m_mutex);
        m_news.*what = value;
    }
    // The block above has to end first, because showNews() locks the same mutex, which isn't
    // recursive.
    if (RunLoop::isMainThread())
        showNews();
}

void PanelProgress::setDone(quint64 done)
{
    report(&News::done, done);
    if (RunLoop::isMainThread())
        thePanel().runEventLoopOnce(m_holdsInput);
}

void PanelProgress::setPartOfNext(double part)
{
    report(&News::partOfNext, part);
}

void PanelProgress::setTotal(quint64 total)
{
    report(&News::total, total);
}

void PanelProgress::setIndeterminate(bool indeterminate)
{
    report(&News::isIndeterminate, indeterminate);
}

void PanelProgress::setCaption(const QString &caption)
{
    report(&News::caption, caption);
}

void PanelProgress::showItemName(const QString &name, Shown)
{
    report(&News::itemName, name);
}

void PanelProgress::showNews()
{
    std::unique_lock lock(m_mutex);
    // Taking everything empties the mailbox, so a value is shown once. The lock is gone before the
    // panel is called, so workers don't wait for it.
    const News news = std::exchange(m_news, {});
    lock.unlock();
    if (news.itemName)
        thePanel().setStatusString(*news.itemName);
    if (!m_isOutermost)
        return;
    if (news.caption)
        thePanel().setTheCaption(*news.caption);
    if (news.isIndeterminate)
        thePanel().setIndeterminate(*news.isIndeterminate);
    // The maximum goes first, so that the amount meets the total reported with it.
    if (news.total)
        thePanel().setMax(*news.total);
    if (news.done)
        thePanel().showAmount(*news.done);
    if (news.partOfNext)
        thePanel().showPartOfNext(*news.partOfNext);
}

int runBehindPanel(TextID what, const std::function<int()> &work)
{
    constexpr std::chrono::milliseconds undisturbed(500); // people notice a longer wait
    PanelProgress panel({.title = what(), .caption = what, .stopButton = {}});
    panel.setIndeterminate(true);
    return runJob(panel, [&](Progress &) { return work(); }, {undisturbed, [&] { panel.openNow(); }});
}
