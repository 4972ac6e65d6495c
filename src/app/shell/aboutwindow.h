#pragma once

#include "controls/dialogs/toolwindow.h"

#include <QTimer>

class DocumentView;
class QLabel;

// The program's icon, over which a gleam passes now and then, its version, and credits that roll by. Nothing
// moves while it is hidden.
class QSRAboutController : public ToolWindow {
public:
    static constexpr Keys keys = {};
    static constexpr int ticksOfPause = 80; // at the top and at the end of the credits

    QSRAboutController();

    void textScroller(); // one tick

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
