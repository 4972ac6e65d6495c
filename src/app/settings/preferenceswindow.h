#pragma once

#include "controls/dialogs/toolwindow.h"

#include <vector>

class QAbstractButton;
class QVBoxLayout;

// Shows a row of buttons and below it the selected pane. The window resizes to fit the pane. Panes are
// created when first shown.
class VXPreferencesWindowContoller : public ToolWindow {
public:
    static constexpr Keys keys = {"prefWinPos"};

    VXPreferencesWindowContoller();

    // Offers "openOnlineServices", for windows that need an online service that isn't set up yet.
    static void offerPaneCommands(QObject *owner);

protected:
    void hideEvent(QHideEvent *event) override;
    void appWillTerminate() override;

private:
    QWidget *makeToolbar();
    void selectPreferences(size_t index);

    QVBoxLayout *const m_column;
    std::vector<QAbstractButton *> m_buttons; // one for each pane
    std::vector<QWidget *> m_pages; // null until first shown
};
