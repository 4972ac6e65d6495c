/*
 * Runs a rename after the double-click time unless some event comes first. The same filter serves
 * the view for good and the application while m_waiting exists, which is also the context object
 * of the timer.
 */
#include "controls/widgets/delayedrename.h"

#include "core/base/runloop.h"

#include <QApplication>
#include <QEvent>

DelayedRename::DelayedRename(QWidget *view)
{
    view->installEventFilter(this);
}

void DelayedRename::selectedByPeople()
{
    m_isSelectedByPeople = true;
}

void DelayedRename::selectionChanged()
{
    m_isSelectedByPeople = false;
    cancel();
}

void DelayedRename::start(std::function<void()> rename)
{
    if (!m_isSelectedByPeople)
        return;
    m_waiting = std::make_unique<QObject>();
    qApp->installEventFilter(this);
    RunLoop::after(
        QApplication::doubleClickInterval() / 1000.0, m_waiting.get(), [this, rename = std::move(rename)] {
            // Stops watching the application first, as renaming may itself move the focus.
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
    case QEvent::FocusIn:
    case QEvent::FocusOut:
    case QEvent::WindowDeactivate:
        // A change of focus also takes back the permission to rename, whereas the keys and clicks
        // below only stop the wait.
        selectionChanged();
        break;
    case QEvent::ShortcutOverride: // sent before a key press, and before the command of a shortcut
    case QEvent::KeyPress:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        cancel();
        break;
    default:
        break;
    }
    // The event that cancels still does its normal work.
    return false;
}
