#include "controls/dialogs/heldinput.h"

#include "controls/dialogs/windowposition.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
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

static constexpr std::chrono::seconds untilFocusReturns(1); // or people have gone to another program

void HeldInput::begin()
{
    if (const QWidget *front = windowToCover())
        m_window = front->windowHandle();
    m_panel->winId(); // creates its window
    m_panel->windowHandle()->setTransientParent(m_window); // or a click on that window would hide the panel
    m_isPanelOpen = true;
    qApp->installEventFilter(this);
    VXModalProgress::sharedProgress().setInputIsHeld(true);
}

void HeldInput::end()
{
    if (!std::exchange(m_isPanelOpen, false))
        return;
    VXModalProgress::sharedProgress().setInputIsHeld(false);
    m_dropsRest = false;
    m_asked = nullptr;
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

void HeldInput::drop()
{
    // The program asks only once for a window to close.
    std::erase_if(m_events, [](const Input &one) { return one.event->type() != QEvent::Close; });
}

// True while a question or menu is open. People have to look at it, and what they pressed before wasn't meant
// for it. A list of suggestions doesn't count, because people continue typing.
static bool mustLook()
{
    const QWidget *popup = QApplication::activePopupWidget();
    return QApplication::activeModalWidget() || (popup && !popup->focusProxy());
}

// Qt runs the shortcuts of the active window, so the window for the next event has to be in front first.
bool HeldInput::awaitsFocus()
{
    const QWindow *front = QGuiApplication::focusWindow();
    QWindow *next = m_events.front().window;
    if (!next || !next->isVisible())
        return false; // send() skips it
    const bool canAsk = front && front != next && front != m_panel->windowHandle();
    if (canAsk && std::exchange(m_asked, next) != next) {
        m_focusReturns.setRemainingTime(untilFocusReturns);
        next->requestActivate();
    }
    return front != next && !m_focusReturns.hasExpired();
}

void HeldInput::giveBackNext()
{
    constexpr double moment = 0.02;
    if (mustLook()) {
        drop();
        if (!m_events.empty())
            return giveBackSoon(moment);
    }
    if (m_events.empty()) {
        m_isGivingBack = false;
        if (!m_isPanelOpen)
            qApp->removeEventFilter(this);
        return;
    }
    if (VXModalProgress::sharedProgress().holdsInput() || awaitsFocus())
        return giveBackSoon(moment);
    const Input next = std::move(m_events.front());
    m_events.pop_front();
    giveBackSoon(0); // before sending it, because it can start work during which people may continue
    send(next);
}

void HeldInput::send(const Input &input)
{
    const auto canTakeIt = [&] { return input.window && input.window->isVisible(); };
    const UndoScope step;
    if (canTakeIt() && input.event->type() == QEvent::Close) {
        input.window->close();
        return;
    }
    if (canTakeIt() && input.event->type() == QEvent::KeyPress) {
        const auto &key = static_cast<const QKeyEvent &>(*input.event);
        if (qt_sendShortcutOverrideEvent(input.window, key.timestamp(), key.key(), key.modifiers(),
                key.text(), key.isAutoRepeat(), ushort(key.count())))
            return;
    }
    if (canTakeIt())
        QCoreApplication::sendEvent(input.window, input.event.get());
}

bool HeldInput::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWindowType())
        return false;
    const bool isPanel = watched == m_panel->windowHandle();
    switch (event->type()) {
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        return event->spontaneous()
            && hold(isPanel ? m_window.data() : static_cast<QWindow *>(watched), event);
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::ContextMenu: // the menu key
        return event->spontaneous() && !isPanel && hold(static_cast<QWindow *>(watched), event);
    case QEvent::Close: // Qt marks it as spontaneous even if the program closes the window
        return m_isPanelOpen && !isPanel && hold(static_cast<QWindow *>(watched), event);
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
        if (isPanel || mustLook())
            return false;
        event->ignore();
        return true;
    default:
        return false;
    }
}

// Returns false if the window may have it now.
bool HeldInput::hold(QWindow *window, QEvent *event)
{
    if (mustLook()) {
        drop();
        return false;
    }
    if (event->type() == QEvent::Close)
        event->ignore();
    else
        event->accept(); // then the key of a shortcut arrives, too
    const bool isEscape = m_isPanelOpen && event->type() == QEvent::KeyPress
        && static_cast<const QKeyEvent *>(event)->key() == Qt::Key_Escape;
    if (isEscape)
        m_panel->reject();
    m_dropsRest = m_dropsRest || (m_isPanelOpen && event->type() == QEvent::MouseButtonPress);
    const bool isDropped = m_dropsRest && event->type() != QEvent::Close;
    if (!isDropped && !isEscape && event->type() != QEvent::ShortcutOverride)
        m_events.push_back({window, std::unique_ptr<QEvent>(event->clone())});
    return true;
}
