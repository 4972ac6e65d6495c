#pragma once

#include "controls/commands/itemcommands.h"
#include "controls/dialogs/toolwindowlist.h"

#include <list>

// Connects the tools, which know neither each other nor the windows that show items. Create it before the
// first of those windows and before the menu bar, because both take their commands from it.
class Tools {
public:
    Tools();

    ToolWindowList &windows() { return m_windows; }

private:
    std::list<ItemCommandRows> m_commands;
    ToolWindowList m_windows;
};
