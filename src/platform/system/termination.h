#pragma once

#include <functional>

class QObject;

namespace platform {
// Calls `end` on the main thread if the program gets a signal to quit, the login session ends, or the display
// is gone. In that last case, the window system ends the program at once. `end` must not return. Call this
// only once, on the main thread.
void watchTermination(QObject *context, std::function<void()> end);

// After this, writing to a closed pipe returns an error instead of ending the program.
void ignoreSIGPIPE();
}
