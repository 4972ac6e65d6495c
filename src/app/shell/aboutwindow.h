#pragma once

#include "controls/dialogs/toolwindow.h"

#include <QTimer>

class DocumentView;
class QLabel;

// Shows the program's icon with an occasional gleam, its version, and scrolling credits. Nothing moves while
// the window is hidden.
class QSRAboutController : public ToolWindow {
public:
    static constexpr Keys keys = {};
    static constexpr int ticksOfPause = 80; // how long the credits pause at the top and at the end

    QSRAboutController();

    void textScroller(); // moves the credits by one step

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void iconAnimator();

    QLabel *m_icon;
    DocumentView *m_credits;
    QTimer m_textScrollTimer;
    QTimer m_iconAnimationTimer;
    int m_pause = ticksOfPause;
    int m_currentIcon = 0;
};
