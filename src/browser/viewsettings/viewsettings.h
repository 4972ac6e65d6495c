#pragma once

#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/toolwindow.h"

class QVBoxLayout;

// The small panel with the settings of the view style that people look at. There is one; it stays in front of
// the window that has opened it, and follows that window's style.
class VXViewSettings : public ToolWindow {
public:
    static void showHideViewSettingsForStyle(VXViewStyle style, QWidget *window);
    static void viewShowViewSettings(VXViewStyle style, QWidget *window); // never closes it
    static void showViewSettingsForStyle(VXViewStyle style, const QWidget *window); // while it is open there
    static bool isShown();

private:
    explicit VXViewSettings(QWidget *window);
    void selectViewSettingsPane(VXViewStyle style);

    QVBoxLayout *const m_column;
    QWidget *m_pane = nullptr;
};
