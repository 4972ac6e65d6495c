#pragma once

#include "controls/dialogs/toolwindow.h"

#include <vector>

class QVBoxLayout;

// A row of buttons, and below it the pane of the chosen one, to which the window fits itself. A pane is made
// when it is first shown.
class VXPreferencesWindowContoller : public ToolWindow {
public:
    static constexpr Keys keys = {"prefWinPos"};

    VXPreferencesWindowContoller();

protected:
    void hideEvent(QHideEvent *event) override;

private:
    QWidget *makeToolbar();
    void selectPreferences(size_t index);

    QVBoxLayout *const m_column;
    std::vector<QWidget *> m_pages; // null until made
};
