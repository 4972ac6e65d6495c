#include "controls/dialogs/toolwindowlist.h"

#include "controls/commands/commands.h"

#include <QAction>

ToolWindowList::ToolWindowList(std::vector<Row> rows)
    : m_rows(std::move(rows))
    , m_windows(m_rows.size())
{
    for (size_t index = 0; index < m_rows.size(); ++index)
        Commands::offer(this, m_rows[index].command, [this, index] { open(index); });
}

void ToolWindowList::addTo(QMenu *menu) const
{
    for (const Row &row : m_rows) {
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
    if (!m_windows[index])
        m_windows[index] = m_rows[index].make();
    m_windows[index]->showGUI();
}
