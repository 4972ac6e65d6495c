#pragma once

#include <functional>

class QObject;

namespace platform {
// Calls `end` on the main thread when the program is told to end or its login session does: at a signal, and
// when the display goes away, upon which the window system leaves the program at once. `end` must not return.
// Once, on the main thread.
void watchTermination(QObject *context, std::function<void()> end);

// Writing to a closed pipe then fails, instead of ending the program.
void ignoreSIGPIPE();
}
