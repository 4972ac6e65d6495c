#include "core/base/runloop.h"

#include "platform/files/hangingservers.h"

#include <QBasicTimer>
#include <QEventLoop>
#include <QGuiApplication>
#include <QPointer>
#include <QThread>
#include <QTimer>
#include <QTimerEvent>
#include <QWindow>
#include <algorithm>
#include <atomic>
#include <climits>

namespace {
constexpr int lookAgainMs = 20; // how soon after the end of a dialog a postponed call runs
constexpr int pendingWorkMs = 10; // how long runFor(0) handles events at most

std::atomic<int> modalScopes = 0;
int dueCalls = 0;

int milliseconds(double seconds)
{
    return seconds > 0 ? int(std::min(seconds * 1000, double(INT_MAX))) : 0;
}

// A call of after() or every(). It is a child of its context.
class Timer final : public QObject {
public:
    Timer(QObject *context, std::function<void()> call, bool repeats, RunLoop::During during)
        : QObject(context)
        , m_call(std::move(call))
        , m_repeats(repeats)
        , m_during(during)
    {
    }
    ~Timer() override { noLongerDue(); }
    void start(double seconds);
    void run();

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    void noLongerDue() { dueCalls -= std::exchange(m_isDue, false); }

    QBasicTimer m_timer;
    std::function<void()> m_call;
    const bool m_repeats;
    const RunLoop::During m_during;
    bool m_busy = false; // postponed or running
    bool m_isDue = false; // counted in dueCalls
};

// Timers that were due while a dialog was open.
class HeldTimers final : public QObject {
public:
    static HeldTimers &instance()
    {
        static auto *held = new HeldTimers;
        return *held;
    }
    bool mustWait() const { return !m_timers.isEmpty() || RunLoop::isModal() || isNested(); }
    void add(Timer *timer)
    {
        m_timers.append(timer);
        if (!m_look.isActive())
            m_look.start(lookAgainMs, this);
    }

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    // True if this may still be the event loop of a dialog that has just closed.
    static bool isNested() { return QThread::currentThread()->loopLevel() > 1; }

    QBasicTimer m_look;
    QList<QPointer<Timer>> m_timers;
    bool m_dialogIsOver = false;
};

void Timer::start(double seconds)
{
    m_isDue = !m_repeats && seconds <= 0;
    dueCalls += m_isDue;
    m_timer.start(milliseconds(seconds), Qt::PreciseTimer, this);
}

void Timer::timerEvent(QTimerEvent *)
{
    if (!m_repeats)
        m_timer.stop();
    if (m_busy)
        return;
    m_busy = true;
    if (m_during == RunLoop::During::Idle && HeldTimers::instance().mustWait())
        HeldTimers::instance().add(this);
    else
        run();
}

void Timer::run()
{
    const QPointer<Timer> self(this);
    const std::function<void()> call = m_call; // the call may delete this timer
    platform::beginEvent();
    noLongerDue();
    call();
    if (!self)
        return;
    m_busy = false;
    if (!m_repeats)
        deleteLater();
}

void HeldTimers::timerEvent(QTimerEvent *)
{
    // When a dialog closes, its event loop still has to return to the code that opened the dialog, which
    // isn't finished yet. So wait for another tick.
    const bool wasOver = std::exchange(m_dialogIsOver, !RunLoop::isModal());
    if (!m_dialogIsOver || !wasOver)
        return;
    while (!m_timers.isEmpty() && !RunLoop::isModal()) {
        if (const QPointer<Timer> timer = m_timers.takeFirst())
            timer->run();
    }
    if (m_timers.isEmpty()) {
        m_look.stop();
        m_dialogIsOver = false;
    }
}

bool popupIsOpen()
{
    const QWindowList windows = QGuiApplication::topLevelWindows();
    return std::any_of(windows.begin(), windows.end(),
        [](const QWindow *window) { return window->isVisible() && window->type() == Qt::Popup; });
}

Timer *startTimer(
    double seconds, QObject *context, std::function<void()> call, bool repeats, RunLoop::During during)
{
    auto *timer = new Timer(context, std::move(call), repeats, during);
    timer->start(seconds);
    return timer;
}
}

void RunLoop::after(double seconds, QObject *context, std::function<void()> call, During during)
{
    const auto start = [=, context = QPointer<QObject>(context)] {
        if (context)
            startTimer(seconds, context, call, false, during);
    };
    onMain(start, false);
}

QObject *RunLoop::every(double seconds, QObject *context, std::function<void()> call, During during)
{
    QObject *timer = nullptr;
    onMain([&] { timer = startTimer(seconds, context, std::move(call), true, during); }, true);
    return timer;
}

bool RunLoop::hasDueCalls()
{
    return dueCalls > 0;
}

void RunLoop::runFor(double seconds)
{
    if (seconds <= 0) {
        QCoreApplication::processEvents(QEventLoop::AllEvents, pendingWorkMs);
        return;
    }
    QEventLoop loop;
    QTimer::singleShot(milliseconds(seconds), Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec();
}

bool RunLoop::isModal()
{
    if (modalScopes > 0)
        return true;
    if (!qobject_cast<QGuiApplication *>(QCoreApplication::instance()))
        return false; // the program has no windows
    return QGuiApplication::modalWindow() || popupIsOpen();
}

RunLoop::ModalScope::ModalScope()
{
    ++modalScopes;
}

RunLoop::ModalScope::~ModalScope()
{
    --modalScopes;
}
