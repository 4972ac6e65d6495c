#pragma once

#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/toolwindow.h"

class QVBoxLayout;

// The small panel with the settings of the current view style. There is only one. It stays in front of the
// window that opened it and changes with that window's style.
class VXViewSettings : public ToolWindow {
public:
    static void showHideViewSettingsForStyle(VXViewStyle style, QWidget *window);
    // Opens the panel, but never closes it.
    static void viewShowViewSettings(VXViewStyle style, QWidget *window);
    // Changes the panel only if it's open for this window.
    static void showViewSettingsForStyle(VXViewStyle style, const QWidget *window);
    static bool isShown();

private:
    explicit VXViewSettings(QWidget *window);
    void selectViewSettingsPane(VXViewStyle style);

    QVBoxLayout *const m_column;
    QWidget *m_pane = nullptr;
};
