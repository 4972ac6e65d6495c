#pragma once

#include "controls/displays/roundview.h"

// A few words over the middle of a view, which fade away. There is one for the whole program: a new one
// replaces it, wherever it was, and it ends with its view. Clicks go through it.
class TavTransparentNotification : public TavColorRoundView {
public:
    // With 0 seconds it stays. Null without a text.
    static TavTransparentNotification *showTransparentNotification(
        const QString &text, QWidget *centeredAbove, double fadeOutAfter = 2);
    static void hideTransparentNotificationNow();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    TavTransparentNotification(const QString &text, QWidget *view);
    void center();
    void fadeOut();
};
