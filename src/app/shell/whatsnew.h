#pragma once

#include "controls/dialogs/toolwindow.h"

// Tells what this version brings: once by itself, and whenever people ask.
class VXWhatsNewWindowController : public ToolWindow {
public:
    static constexpr Keys keys = {};
    static constexpr char command[] = "openWhatsNewWindow";

    VXWhatsNewWindowController();

    static void appDidLaunch(); // runs the command unless people have seen this text
};
