#pragma once

#include <QByteArray>
#include <QObject>
#include <functional>

// While the server of a share hangs, every call for its files blocks, often for minutes. The thread with the
// windows must not wait for it: after neverWait(), its calls for such files fail with ETIMEDOUT until the
// server answers again. fileLayer() and the functions of platform/ take care of that. All other threads wait.
//
// A server can begin to hang, or answer again, between any two calls. So within one event, all calls for a
// share end alike. Once one has failed, all others fail, too: nothing is saved because a file seemed to be
// missing or empty. And once the event has begun to change a file there, it waits after all: nothing is saved
// or moved halfway.
//
// Catalogs on such a share count as unmounted, and Notify::MountsChanged tells when it answers again.
namespace platform {

void neverWait(bool never = true); // for this thread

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
