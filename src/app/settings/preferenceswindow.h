#pragma once

#include "controls/dialogs/toolwindow.h"

#include <vector>

class QAbstractButton;
class QVBoxLayout;

// A row of buttons, and below it the pane of the chosen one, to which the window fits itself. A pane is made
// when it is first shown.
class VXPreferencesWindowContoller : public ToolWindow {
public:
    static constexpr Keys keys = {"prefWinPos"};

    VXPreferencesWindowContoller();

    // "openOnlineServices", for windows that need a service and lack its setting.
    static void offerPaneCommands(QObject *owner);

protected:
    void hideEvent(QHideEvent *event) override;
    void appWillTerminate() override;

private:
    QWidget *makeToolbar();
    void selectPreferences(size_t index);

    QVBoxLayout *const m_column;
    std::vector<QAbstractButton *> m_buttons; // one for each pane
    std::vector<QWidget *> m_pages; // null until made
};
