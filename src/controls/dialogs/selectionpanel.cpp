#include "controls/dialogs/selectionpanel.h"

#include "controls/commands/itemwindows.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"

#include <QWindow>

SelectionPanel::SelectionPanel(Keys keys, double rest)
    : ToolWindow(keys)
    , m_rest(rest)
{
    setWindowFlags(Qt::Dialog); // a dialog can stay in front of another window
    Notifications::center().observe(Notify::SelectionChanged, this, [this] { showSelectionLater(); });
}

void SelectionPanel::showEvent(QShowEvent *)
{
    if (const QWidget *front = ask<ItemWindows>()->frontmostWindow())
        windowHandle()->setTransientParent(front->windowHandle());
    showSelectionLater();
}

void SelectionPanel::showSelectionLater()
{
    if (!isVisible())
        return;
    RunLoop::after(m_rest, this, [this, number = ++m_newest] {
        if (number != m_newest || !isVisible())
            return;
        stayInFront();
        showSelection(ask<ItemWindows>()->frontmostSelection());
    });
}

// Stays in front of the window that shows the items. Window managers only notice a new parent when the panel
// is shown again.
void SelectionPanel::stayInFront()
{
    QWidget *front = ask<ItemWindows>()->frontmostWindow();
    if (!front || isActiveWindow() || front->windowHandle() == windowHandle()->transientParent())
        return;
    hide();
    show();
    front->activateWindow();
}
