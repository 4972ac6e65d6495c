#pragma once

#include <QPointer>
#include <QWidget>
#include <functional>

class QBoxLayout;
class QPushButton;

// A short message that points at a control. It lies inside the control's window and is no Qt::Popup, so
// typing and RunLoop go on. Escape closes it; it deletes itself, at the latest with the control.
class KVPopoverNotification : public QWidget {
public:
    // Closes by OK, by a click elsewhere, and after the seconds unless they are 0. Another button may offer
    // what people are likely to do next.
    static KVPopoverNotification *showMessage(const QString &text, QWidget *control, double autoFade = 4,
        const QString &otherButton = {}, const std::function<void()> &action = {});
    // Stays until it is answered, and has the focus meanwhile. The action runs once it has closed.
    static KVPopoverNotification *showMessageWithCancel(
        const QString &text, const QString &actionButton, QWidget *control, std::function<void()> action);

    std::function<void()> cancelled, closed;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    KVPopoverNotification(const QString &text, QWidget *control);
    QPushButton *addButton(const QString &title);
    void place();
    void closeAndRun(const std::function<void()> &action);

    QPointer<QWidget> m_control, m_focusBefore;
    QBoxLayout *m_buttons;
    bool m_isTransient = false, m_isAbove = true;
};
