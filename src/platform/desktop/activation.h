#pragma once

#include <QString>

class QProcess;

// On Wayland, a program can bring a window to the front only with a token from the program that people have
// just used. A token works for one window. It is passed on in XDG_ACTIVATION_TOKEN or over the session bus.
// Main thread.
namespace platform {
// Returns the token that this program was given if it hasn't been used yet, otherwise a new one. Empty if
// tokens aren't available.
QString takeActivationToken();
void passActivationToken(QProcess &process); // for a program that is about to start
// Uses the token for the next window that is activated. Without a token, the desktop may only mark the window
// instead of bringing it to the front.
void useActivationToken(const QString &token);
}
