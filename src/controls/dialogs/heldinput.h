#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>
#include <QWindow>
#include <deque>
#include <memory>

class QDialog;

// Keeps what people press while the progress panel is open, such as the arrow key and the next rating, and
// gives it back after the work. Behind a modal panel, Qt would drop it, and the next digit would rate the
// wrong photo. So the panel isn't modal then, and this keeps all input from the other windows. Only Escape
// acts at once: it stops the work. After a click, everything is dropped until the panel closes, because
// another photo may be in that place by then. If people get a question, they have to look, and everything
// pressed before is dropped.
class HeldInput final : public QObject {
public:
    explicit HeldInput(QDialog *panel);
    void begin(); // just before the panel opens
    void end(); // when it has closed
    void drop();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Input {
        QPointer<QWindow> window;
        std::unique_ptr<QEvent> event;
    };

    bool hold(QWindow *window, QEvent *event);
    void giveBackSoon(double seconds);
    void giveBackNext();
    bool awaitsFocus();
    static void send(const Input &input);

    QDialog *const m_panel;
    QPointer<QWindow> m_window; // the one that people used before the panel opened
    QPointer<QWindow> m_asked; // to come to the front for its events
    std::deque<Input> m_events;
    QDeadlineTimer m_focusReturns;
    bool m_isPanelOpen = false, m_isGivingBack = false;
    bool m_dropsRest = false; // after a click, until the panel closes
};
