#include "controls/widgets/delayedrename.h"

#include "core/base/runloop.h"

#include <QApplication>
#include <QEvent>

void DelayedRename::start(std::function<void()> rename)
{
    m_waiting = std::make_unique<QObject>();
    qApp->installEventFilter(this);
    RunLoop::after(
        QApplication::doubleClickInterval() / 1000.0, m_waiting.get(), [this, rename = std::move(rename)] {
            cancel();
            rename();
        });
}

void DelayedRename::cancel()
{
    qApp->removeEventFilter(this);
    m_waiting.reset();
}

bool DelayedRename::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride: // sent before a key press, and before the command of a shortcut
    case QEvent::KeyPress:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::FocusOut:
    case QEvent::WindowDeactivate:
        cancel();
        break;
    default:
        break;
    }
    return false;
}
