#include "controls/dialogs/heldinput.h"

#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>

// Qt exports this for its test library. Without it, a key that the program sends can't run a shortcut.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject *receiver, ulong timestamp, int key,
    Qt::KeyboardModifiers modifiers, const QString &text, bool isAutoRepeat, ushort count);

HeldInput::HeldInput(QDialog *panel)
    : QObject(panel)
    , m_panel(panel)
{
}

void HeldInput::begin()
{
    if (!m_isGivingBack)
        qApp->installEventFilter(this);
    if (QWindow *front = QGuiApplication::focusWindow(); front && front != m_panel->windowHandle())
        m_window = front;
    m_panel->winId(); // creates its window
    m_panel->windowHandle()->setTransientParent(m_window); // or a click on that window would hide the panel
    m_isPanelOpen = true;
    VXModalProgress::sharedProgress().setInputIsHeld(true);
}

void HeldInput::end()
{
    if (!std::exchange(m_isPanelOpen, false))
        return;
    VXModalProgress::sharedProgress().setInputIsHeld(false);
    constexpr std::chrono::seconds untilFocusReturns(1); // or people have gone to another program
    m_focusReturns.setRemainingTime(untilFocusReturns);
    if (!m_isGivingBack)
        giveBackSoon(0);
}

void HeldInput::giveBackSoon(double seconds)
{
    m_isGivingBack = true;
    RunLoop::after(
        seconds, this, [this] { giveBackNext(); }, RunLoop::During::Always);
}

// One at a time, because each can start work for which the others have to wait.
void HeldInput::giveBackNext()
{
    constexpr double moment = 0.02;
    const QWindow *front = QGuiApplication::focusWindow();
    const bool isFocusAway = !front || front == m_panel->windowHandle();
    const bool mustWait =
        VXModalProgress::sharedProgress().isVisible() || (isFocusAway && !m_focusReturns.hasExpired());
    if (!m_events.empty() && mustWait)
        return giveBackSoon(moment);
    if (!m_events.empty()) {
        const Input next = std::move(m_events.front());
        m_events.pop_front();
        send(next);
        return giveBackSoon(0);
    }
    m_isGivingBack = false;
    qApp->removeEventFilter(this);
}

void HeldInput::send(const Input &input)
{
    if (!input.window)
        return;
    if (input.event->type() == QEvent::KeyPress) {
        const auto &key = static_cast<const QKeyEvent &>(*input.event);
        if (qt_sendShortcutOverrideEvent(input.window, key.timestamp(), key.key(), key.modifiers(),
                key.text(), key.isAutoRepeat(), ushort(key.count())))
            return;
    }
    if (input.window)
        QCoreApplication::sendEvent(input.window, input.event.get());
}

// True for the keys with which people can use the panel.
static bool isForPanel(int key)
{
    static constexpr int keys[] = {
        Qt::Key_Escape, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Space, Qt::Key_Return, Qt::Key_Enter};
    return std::ranges::find(keys, key) != std::end(keys);
}

// True if the event comes from people and not from the program.
static bool isInput(const QEvent &event)
{
    const QEvent::Type kind = event.type(); // Qt doesn't mark those of drags
    return event.spontaneous() || kind == QEvent::DragEnter || kind == QEvent::DragMove
        || kind == QEvent::Drop;
}

bool HeldInput::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWindowType() || !isInput(*event))
        return false;
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget()) {
        drop();
        return false;
    }
    return hold(static_cast<QWindow *>(watched), event);
}

// Returns false for events that `window` may have now.
bool HeldInput::hold(QWindow *window, QEvent *event)
{
    const bool isPanel = window == m_panel->windowHandle();
    switch (event->type()) {
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::KeyRelease: {
        const int key = static_cast<const QKeyEvent *>(event)->key();
        if (isPanel && isForPanel(key))
            return false;
        event->accept(); // then the key of a shortcut arrives, too
        if (event->type() == QEvent::ShortcutOverride)
            return true;
        if (m_isPanelOpen && key == Qt::Key_Escape) {
            m_panel->reject();
            return true;
        }
        break;
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
        if (isPanel)
            return false;
        break;
    case QEvent::MouseMove:
    case QEvent::Wheel:
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::TabletMove:
    case QEvent::TabletPress:
    case QEvent::TabletRelease:
    case QEvent::NativeGesture:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
    case QEvent::Close:
        if (!isPanel)
            event->ignore();
        return !isPanel;
    default:
        return false;
    }
    m_events.push_back({isPanel ? m_window.data() : window, std::unique_ptr<QEvent>(event->clone())});
    return true;
}
