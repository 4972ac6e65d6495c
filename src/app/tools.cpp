#include "app/tools.h"

Tools::Tools()
{
    // The rows of each tool, in the order in which the menus show them.
    const std::vector<std::span<const ItemCommand>> commands = {};

    for (const std::span<const ItemCommand> rows : commands)
        m_commands.emplace_back(rows);
}
