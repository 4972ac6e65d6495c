#pragma once

#include <QByteArray>
#include <QObject>
#include <cerrno>
#include <functional>

// While the server of a share hangs, every call for its files blocks, often for minutes. The thread with the
// windows must not wait for it: after neverWait(), its calls for such files fail with ETIMEDOUT until the
// server answers again. fileLayer() and the functions of platform/ take care of that. All other threads wait.
//
// A server can begin to hang, or answer again, between any two calls. So within one event, all calls for a
// share end alike. Once one has failed, all others fail, too: nothing is saved because a file seemed to be
// missing or empty. And once the event has begun to change a file there, it waits after all: nothing is saved
// or moved halfway. People then see a panel.
//
// The server can also begin to hang during a call. So this thread lets others make its calls for shares, with
// askServer() and callServer().
namespace platform {

void neverWait(bool never = true); // for this thread

// Called on this thread when it has waited for a moment. Handles events until `isOver` returns true. With
// `canStop`, nothing has been changed yet, so it can also return earlier.
using WaitBehindPanel =
    std::function<void(const QByteArray &share, const std::function<bool()> &isOver, bool canStop)>;
void setPanelForServers(WaitBehindPanel wait);

bool isOnServer(const QByteArray &path); // and this thread doesn't wait for it

// Returns false and sets errno if this thread doesn't wait and the server of this file hangs. Call it before
// anything else that asks for a file, such as QFileInfo. Costs nothing for local files.
bool mayAskFor(const char *path);
inline bool mayAskFor(const QByteArray &path)
{
    return mayAskFor(path.constData());
}
bool mayAskFor(int folder, const char *name); // `name` is in this open folder
// The same before a file is created, changed, moved or deleted. If what is saved depends on what is read
// first, call it before reading.
bool mayChange(const QByteArray &path);

// For system calls that only read, after mayAskFor(). Returns false and sets errno if the server hangs,
// this event has changed nothing there, and nobody wants to wait. `call` may then return at any time, so it
// must own everything it uses.
bool askServer(const QByteArray &path, const std::function<void()> &call);
// For all other system calls: returns when `call` does.
void waitForServer(const QByteArray &path, const std::function<void()> &call);
// Null if nothing exists there or the server hangs.
QByteArray withoutLinks(const QByteArray &path);
QByteArray pathOfFile(int file, const char *name = ""); // of an open file, or of one in an open folder

// The same for a call that returns a result and sets errno.
template <typename Call>
auto callServer(const QByteArray &path, const Call &call)
{
    decltype(call()) result{};
    int error = 0;
    waitForServer(path, [&] {
        result = call();
        error = errno;
    });
    errno = error;
    return result;
}
template <typename Call>
auto callServer(int file, const Call &call)
{
    return callServer(pathOfFile(file), call);
}

// Call this after waiting for the server, so that the same event can use its files again.
void askAgain(const QByteArray &path);
// The event loop may handle several events before this file hears of it. Timers call this, because many of
// them look again at what has failed.
void beginEvent();

// Calls `answersAgain` when a server answers too late for somebody, as long as `context` exists and on its
// thread.
void watchServers(QObject *context, std::function<void()> answersAgain);
void tellServerAnswersAgain(); // any thread
}
