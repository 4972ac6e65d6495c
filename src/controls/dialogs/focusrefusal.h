#pragma once

#include <QAbstractNativeEventFilter>
#include <QTimer>

class QWidget;

// Whether people are using another program. Qt knows this only 0.1 seconds after they have left, or later if
// the program is busy. False if no window has the focus, and always false on Wayland.
bool otherProgramHasFocus();

// Lets a dialog open without taking the keys that people type in another program. Make one just before the
// dialog opens. It deletes itself when the dialog has the focus or closes.
//
// Qt asks the desktop to activate every modal window that it shows, even with WA_ShowWithoutActivating. So
// the dialog can't have the focus until it is on the screen. Only X11 needs this: on Wayland, programs can't
// take the focus from each other.
class FocusRefusal final : public QObject, QAbstractNativeEventFilter {
public:
    explicit FocusRefusal(QWidget *dialog);

protected:
    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *) override;

private:
    void look();

    QWidget *const m_dialog;
    QTimer m_look;
};
