#pragma once

#include "controls/commands/itemcommands.h"
#include "controls/dialogs/toolwindowlist.h"

#include <list>

// The tools, which know neither each other nor the windows that show items. It is made before the first of
// those windows and the menu bar, which take their commands from it.
class Tools {
public:
    Tools();

    ToolWindowList &windows() { return m_windows; }

private:
    std::list<ItemCommandRows> m_commands;
    ToolWindowList m_windows;
};
