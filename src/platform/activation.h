#pragma once

#include <QString>

class QProcess;

// On Wayland a window comes to the front only with a token from the program that people have just used. A
// token is good for one window, and travels in XDG_ACTIVATION_TOKEN or over the session bus. Main thread.
namespace platform {
// The one that this program was given and hasn't used, or a new one. Empty where there are none.
QString takeActivationToken();
void passActivationToken(QProcess &process); // to a program about to start
// For the next window that is activated. Without a token the desktop decides: it may only mark the window.
void useActivationToken(const QString &token);
}
