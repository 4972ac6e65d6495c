#pragma once

#include <QObject>
#include <functional>

// Timers and "later". Qt fires every timer in every nested event loop, so a periodic save could run in
// the middle of a loop that waits behind a progress panel. Calls made here hold back while a dialog, a
// menu or an alert is open (unless asked otherwise) and run once it has closed, in the order in which
// they were due.
namespace RunLoop {
enum class During { Idle, Always };

// Both run on the main thread and end with their context object, which must live there. A repeating call
// that is still running, or held back, is not started a second time.
void after(double seconds, QObject *context, std::function<void()> call, During during = During::Idle);
QObject *every(double seconds, QObject *context, std::function<void()> call,
    During during = During::Idle); // delete to stop

// Runs the call on the main thread, also while a dialog is open. Waiting callers return when it has run;
// on the main thread itself it runs at once. After stopWaiting() nobody waits any more: what somebody
// still waited for is dropped, and the answer is false.
bool onMain(std::function<void()> call, bool wait);
void stopWaiting();

// Handles what is pending and returns; with a duration, goes on for that long.
void runFor(double seconds);

bool isMainThread();
bool isModal(); // a dialog, menu or alert is open; ask on the main thread

// For alerts without a window: while one of these lives, isModal() is true.
class ModalScope {
public:
    ModalScope();
    ~ModalScope();
    ModalScope(const ModalScope &) = delete;
    ModalScope &operator=(const ModalScope &) = delete;
};
}
