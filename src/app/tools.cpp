#include "app/tools.h"

// The rows of each tool, in the order in which the menus show them.
static std::vector<std::span<const ItemCommand>> commandsOfTools()
{
    return {};
}

// In the order of the Window menu, in which they also come back at start.
static std::vector<ToolWindowList::Row> windowsOfTools()
{
    return {};
}

Tools::Tools()
    : m_windows(windowsOfTools())
{
    for (const std::span<const ItemCommand> rows : commandsOfTools())
        m_commands.emplace_back(rows);
}
