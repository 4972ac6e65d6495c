#pragma once

#include "controls/dialogs/toolwindow.h"

// A window that people use together with the items in the active window, so it stays in front of that window.
class FloatingPanel : public ToolWindow {
public:
    bool changesItems() const override; // except while people type, because its fields only filter a list

protected:
    explicit FloatingPanel(Keys keys);

    bool event(QEvent *event) override;

private:
    void followActiveWindow();
};
