#pragma once

#include <QPointer>
#include <QWindow>

// While this exists, Qt doesn't ask the desktop to bring the window to the front. It does so whenever the
// focus moves to a field there, and when it handles a click long after people have left. People themselves
// can still bring the window to the front.
class BackgroundWindow {
public:
    explicit BackgroundWindow(QWindow *window);
    ~BackgroundWindow();
    BackgroundWindow(const BackgroundWindow &) = delete;
    BackgroundWindow &operator=(const BackgroundWindow &) = delete;

private:
    const QPointer<QWindow> m_window;
};
