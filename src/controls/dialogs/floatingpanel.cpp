/*
 * Makes the frontmost item window the panel's transient parent whenever the panel is shown. A
 * change of selection can bring another window forward, so followActiveWindow() then hides and
 * shows the panel, which sends it through event() again to get its new parent.
 */
#include "controls/dialogs/floatingpanel.h"

#include "controls/commands/itemwindows.h"
#include "controls/dialogs/typing.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/waitingpeople.h"

#include <QGuiApplication>
#include <QWindow>

FloatingPanel::FloatingPanel(Keys keys)
    : ToolWindow(keys)
{
    setWindowFlags(Qt::Dialog); // a dialog can stay in front of another window
    Notifications::center().observe(Notify::SelectionChanged, this,
        [this] { RunLoop::after(0, this, [this] { followActiveWindow(); }); });
}

bool FloatingPanel::changesItems() const
{
    return !Typing::isInField();
}

bool FloatingPanel::event(QEvent *event)
{
    if (event->type() == QEvent::Show) {
        WaitingPeople::watchForPresses(windowHandle());
        if (const QWidget *front = ask<ItemWindows>()->frontmostWindow())
            windowHandle()->setTransientParent(front->windowHandle());
    }
    return ToolWindow::event(event);
}

// Window managers only notice a new parent when the panel is shown again.
void FloatingPanel::followActiveWindow()
{
    QWidget *front = isVisible() ? ask<ItemWindows>()->frontmostWindow() : nullptr;
    // Without these checks, each change of selection would make the panel flicker. They also leave
    // it alone while it has the focus itself.
    if (!front || front->windowHandle() != QGuiApplication::focusWindow()
        || front->windowHandle() == windowHandle()->transientParent())
        return;
    hide();
    show();
    // Showing the panel again can give it the focus, which belongs to the window where people are
    // working.
    front->activateWindow();
}
