/*
 * Keeps the state of the panel that people wait for. initProgress() starts the work, openPanel()
 * follows at once or after a delay, and removeProgress() ends both. Changes are announced to
 * watchers, which fetch a copy with state(). setProgress() also handles pending events, and that
 * is how a click on Stop gets through while the main thread is working.
 */
#include "core/feedback/modalprogress.h"

#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

#include <QGuiApplication>

static constexpr quint32 firstEveryNthItem = 32;

static void tellWatchers()
{
    Notifications::center().post(Notify::ModalProgressChanged);
}

VXModalProgress &VXModalProgress::sharedProgress()
{
    static auto *progress = new VXModalProgress; // never freed: threads may ask during exit
    return *progress;
}

void VXModalProgress::initProgress(
    const QString &title, TextID prompt, quint64 maxVal, TextID buttonText, double secondsUntilOpen)
{
    m_state = {};
    m_state.title = title;
    if (prompt)
        m_state.prompt = prompt();
    if (buttonText) // otherwise, the work can't be stopped
        m_state.buttonText = buttonText();
    m_state.maximum = maxVal;
    m_value = 0;
    m_everyNthItem = firstEveryNthItem;
    m_holdsInput = m_givesInputBack = false;
    m_isCancelled = false;
    m_isRunning = true;
    // The delayed opening is tied to this object. Replacing or deleting it calls off an opening
    // that is still pending.
    m_delay = std::make_unique<QObject>();
    if (secondsUntilOpen > 0)
        RunLoop::after(
            secondsUntilOpen, m_delay.get(), [this] { openPanel(); }, RunLoop::During::Always);
    else
        openPanel();
}

void VXModalProgress::holdInput(bool givesItBack)
{
    m_holdsInput = true;
    m_givesInputBack = givesItBack;
    tellWatchers();
}

void VXModalProgress::openPanel()
{
    // The timer and a direct call may both get here; the second one must not open the panel again.
    if (m_modal)
        return;
    // Set before the watchers are told, so that they find isPanelOpen() true.
    m_modal.emplace();
    tellWatchers();
    m_awake.emplace(m_state.title);
}

void VXModalProgress::removeProgress()
{
    // Goes first, so that no delayed opening can follow the end of the work.
    m_delay.reset();
    m_modal.reset();
    m_awake.reset();
    m_isRunning = false;
    tellWatchers();
}

bool VXModalProgress::setProgress(quint64 value, bool force)
{
    m_value = value;
    // With 32, the value 64 is shown, while 65 is just remembered and no events are handled. With
    // 0, all values are shown. The flag is returned in either case.
    if (!force && m_everyNthItem > 0 && value % m_everyNthItem != 0)
        return m_isCancelled;
    showAmount(value);
    if (m_isRunning)
        RunLoop::runFor(0);
    return m_isCancelled;
}

void VXModalProgress::showAmount(quint64 value)
{
    m_state.showAmount(value);
    tellWatchers();
}

void VXModalProgress::showPartOfNext(double part)
{
    if (m_state.maximum == 0)
        return;
    // The number may count down. With a maximum of 10 and 4 left, 6 are done; a part of 0.5 then
    // puts the bar at 65% of its length.
    const quint64 done = m_state.isNumberRest ? m_state.maximum - m_state.number : m_state.number;
    m_state.barPosition = int((double(done) + part) * ProgressState::fullBar / double(m_state.maximum));
    tellWatchers();
}

bool VXModalProgress::increaseProgressValue()
{
    return setProgress(m_value + 1);
}

void VXModalProgress::setMax(quint64 maximum)
{
    m_state.maximum = maximum;
    // Starts as if nothing were done: the whole amount is left. With an unknown maximum, the
    // number can't be a rest.
    m_state.number = maximum;
    m_state.isNumberRest = maximum > 0;
    tellWatchers();
}

void VXModalProgress::setIndeterminate(bool indeterminate)
{
    m_state.isIndeterminate = indeterminate;
    tellWatchers();
}

void VXModalProgress::setEveryNthItem(quint32 n)
{
    m_everyNthItem = n;
}

void VXModalProgress::setStatusString(const QString &text)
{
    m_state.subPrompt = text;
    tellWatchers();
}

void VXModalProgress::setTheCaption(const QString &text)
{
    m_state.prompt = text;
    tellWatchers();
}

QEventLoop::ProcessEventsFlags VXModalProgress::handledEvents(bool holdsInput) const
{
    const bool hasWindows = qobject_cast<QGuiApplication *>(QCoreApplication::instance());
    // Input may pass if the panel's window holds it back itself, or if the panel is open and a
    // modal window blocks the others. Without a GUI, an open panel is enough.
    const bool isInFront =
        m_inputIsHeld || (isPanelOpen() && (!hasWindows || QGuiApplication::modalWindow()));
    // Qt keeps the excluded keys and clicks in the queue and delivers them once a later call
    // allows them.
    return holdsInput && !isInFront ? QEventLoop::ExcludeUserInputEvents : QEventLoop::AllEvents;
}

void VXModalProgress::runEventLoopOnce(bool holdsInput) const
{
    constexpr int mostMilliseconds = 10;
    QCoreApplication::processEvents(handledEvents(holdsInput), mostMilliseconds);
}

ProgressState VXModalProgress::state() const
{
    ProgressState state = m_state;
    // The flag is kept apart from `m_state` because other threads read it, so the copy has to be
    // completed here.
    state.isCancelled = m_isCancelled;
    return state;
}

void VXModalProgress::cancelTheProgress()
{
    m_isCancelled = true;
    tellWatchers();
}
