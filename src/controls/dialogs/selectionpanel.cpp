/*
 * Passes the frontmost selection to the subclass once it has rested for m_rest seconds. Showing
 * the panel and each change of the selection start the wait anew.
 */
#include "controls/dialogs/selectionpanel.h"

#include "controls/commands/itemwindows.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"

SelectionPanel::SelectionPanel(Keys keys, double rest)
    : FloatingPanel(keys)
    , m_rest(rest)
{
    Notifications::center().observe(Notify::SelectionChanged, this, [this] { showSelectionLater(); });
}

void SelectionPanel::showEvent(QShowEvent *)
{
    showSelectionLater();
}

void SelectionPanel::showSelectionLater()
{
    if (!isVisible())
        return;
    RunLoop::after(m_rest, this, [this, number = ++m_newest] {
        // A later call or keepWhatIsShown() has raised m_newest in the meantime, so this result is
        // dropped.
        if (number == m_newest && isVisible())
            showSelection(ask<ItemWindows>()->frontmostSelection());
    });
}
