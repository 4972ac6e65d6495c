#pragma once

#include "controls/dialogs/toolwindow.h"

// Shows what's new in this version: automatically once, and whenever people ask for it.
class VXWhatsNewWindowController : public ToolWindow {
public:
    static constexpr Keys keys = {};
    static constexpr char command[] = "openWhatsNewWindow";

    VXWhatsNewWindowController();

    static void appDidLaunch(); // opens the window unless people have already seen this text
};
