#pragma once

#include "controls/displays/roundview.h"

// A few words that appear over the middle of a view and fade away. The program shows only one at a time, so a
// new one replaces the last, even in another window. It disappears with its view. Clicks go through it.
class TavTransparentNotification : public TavColorRoundView {
public:
    // With 0 seconds it stays. Returns null if the text is empty.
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
