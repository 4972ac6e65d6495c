/*
 * Turns a table of rows into commands, menu items and windows. A row and its window share an
 * index, and commands and reOpen() both go through open(), which creates the window if there is
 * none yet.
 */
#include "controls/dialogs/toolwindowlist.h"

#include "controls/commands/commands.h"

#include <QMenu>

// m_windows takes its size from m_rows, because `rows` has been moved from by then.
ToolWindowList::ToolWindowList(std::vector<Row> rows)
    : m_rows(std::move(rows))
    , m_windows(m_rows.size())
{
    for (size_t index = 0; index < m_rows.size(); ++index) {
        const bool toggles = m_rows[index].toggles;
        const auto run = [=, this](int tag) {
            // With staysOpen, a toggling command brings a visible window to the front instead of
            // closing it.
            if (toggles && tag != staysOpen && isOpen(index))
                m_windows[index]->close();
            else
                open(index);
        };
        const auto state = [=, this](int) { return CommandState{.checked = toggles && isOpen(index)}; };
        Commands::offer(this, m_rows[index].command, run, state);
    }
}

bool ToolWindowList::isOpen(size_t index) const
{
    return m_windows[index] && m_windows[index]->isVisible();
}

void ToolWindowList::addTo(QMenu *menu) const
{
    for (const Row &row : m_rows) {
        if (row.beginsGroup)
            menu->addSeparator();
        if (row.title)
            Commands::addTo(menu, row.title(), row.command)->setShortcut(QKeySequence(row.shortcut));
    }
}

void ToolWindowList::reOpen()
{
    for (size_t index = 0; index < m_rows.size(); ++index) {
        if (ToolWindow::wasOpenAtQuit(m_rows[index].keys))
            open(index);
    }
}

void ToolWindowList::open(size_t index)
{
    // Closing a window only hides it, so it is made once and keeps its state.
    if (!m_windows[index])
        m_windows[index] = m_rows[index].make();
    m_windows[index]->showGUI();
}
