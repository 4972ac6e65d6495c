#pragma once

#include <QObject>
#include <functional>

// Timers and "later". Qt fires every timer in every nested event loop, so a periodic save could run in the
// middle of a loop that waits behind a progress panel. Calls made here are postponed while a dialog, menu or
// alert is open (unless you ask otherwise). They run after it has closed, in the order in which they were
// due.
namespace RunLoop {
enum class During { Idle, Always };

// Both run `call` on the main thread until their context object is deleted. The context must live on that
// thread. A repeating call is not started again while it is still running or postponed.
void after(double seconds, QObject *context, std::function<void()> call, During during = During::Idle);
QObject *every(double seconds, QObject *context, std::function<void()> call,
    During during = During::Idle); // delete to stop
// True while a call of after(0, ...) hasn't begun. Windows use these to show what people have just done. Main
// thread only.
bool hasDueCalls();

// Runs the call on the main thread, even while a dialog is open. With `wait`, returns after the call has run;
// on the main thread itself, the call runs at once. After stopWaiting(), nobody waits any longer: calls that
// someone is still waiting for are dropped, and onMain() returns false.
bool onMain(std::function<void()> call, bool wait);
void stopWaiting();

// Handles pending events and returns. With a duration, it keeps handling events for that long.
void runFor(double seconds);

bool isMainThread();
bool isModal(); // whether a dialog, menu or alert is open; main thread only

// For alerts without a window: isModal() is true while one of these exists.
class ModalScope {
public:
    ModalScope();
    ~ModalScope();
    ModalScope(const ModalScope &) = delete;
    ModalScope &operator=(const ModalScope &) = delete;
};
}
