#pragma once

#include <QPointer>
#include <QWidget>
#include <functional>

class QBoxLayout;
class QPushButton;

// A short message that points at a control. It is a child of the control's window and not a Qt::Popup, so
// people can keep typing and RunLoop keeps running. Escape closes it. It deletes itself, at the latest when
// the control is deleted.
class KVPopoverNotification : public QWidget {
public:
    // OK, a click elsewhere, or `autoFade` seconds close it; with 0 it stays open. It can have another button
    // with what people are likely to do next.
    static KVPopoverNotification *showMessage(const QString &text, QWidget *control, double autoFade = 4,
        const QString &otherButton = {}, const std::function<void()> &action = {});
    // Stays open and keeps the focus until people answer. The action runs after it has closed.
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
