#pragma once

#include "controls/dialogs/backgroundwindow.h"
#include "controls/dialogs/clickedplace.h"

#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>
#include <QWindow>
#include <deque>
#include <memory>

class QDialog;

// Keeps what people press and click during work that takes a moment, such as the arrow key and the next
// rating, and gives it back after the work. Each key and click waits until the windows show what the one
// before led to. A click then goes to the photo or field that was under the pointer. If that is gone, the
// click and everything after it are dropped, because they were meant for it. If people get a question, they
// have to look, and everything pressed before is dropped. If they go to another program, text for fields and
// ratings are still saved. The first key or click that could open something there waits until they return to
// its window, and so does everything after it. If they go on in another window, all of that is dropped.
//
// Behind a modal panel, Qt would drop all input. So the progress panel isn't modal then, and this keeps the
// input from the other windows. People can still scroll. While the panel is open, Escape stops the work at
// once.
class HeldInput final : public QObject {
public:
    explicit HeldInput(QDialog *panel);
    // Call this when the work begins. Does nothing while people are answering a question or choosing from a
    // menu.
    void begin();
    void end();
    bool isHolding() const { return m_isWorking; }
    void panelOpens(); // call this just before
    void drop();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Input {
        QPointer<QWindow> window;
        std::unique_ptr<QEvent> event;
        std::optional<ClickedPlace> place = {}; // for the buttons of the mouse
    };

    bool continuesLastInput(const QEvent &event) const;
    QWindow *windowForKeys(QWindow *receiver) const;
    bool hold(QWindow *window, QEvent *event);
    void noteClickOnPanel(const QMouseEvent &click);
    void giveBackSoon(double seconds);
    void giveBackNext();
    bool windowsAreReady() const;
    static bool needsPeople(const Input &input);
    bool awaitsPeople();
    QWidget *windowToActivate() const;
    void activate(QWidget *window);
    void closeLeftMenus();
    void send(const Input &input);
    void continueInWindowBefore(const QWindow *closed);
    void sendClick(const Input &input);
    void sendText(const Input &input);
    void takeText(bool take);

    QDialog *const m_panel;
    QPointer<QWindow> m_window; // the one that people used before the panel opened
    QPointer<QObject> m_call; // exists until the call that began the work has returned
    std::optional<BackgroundWindow> m_background; // the active window if people are using another one
    std::deque<Input> m_events;
    QDeadlineTimer m_focusReturns, m_isShown; // at the latest
    bool m_isWorking = false, m_isGivingBack = false;
    bool m_hadFocus = false; // when people last pressed something, or since then
    bool m_awaitsPeople = false; // until they return to the window of the next input
    bool m_takesText = false, m_isSendingText = false; // from input methods
};
