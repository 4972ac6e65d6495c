#pragma once

#include "controls/dialogs/toolwindow.h"

// A window that people use together with the items in the active window, so it stays in front of that window.
class FloatingPanel : public ToolWindow {
protected:
    explicit FloatingPanel(Keys keys);

    bool event(QEvent *event) override;

private:
    void followActiveWindow();
};
