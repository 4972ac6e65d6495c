#pragma once

#include <QByteArray>
#include <QObject>
#include <functional>

// While the server of a share hangs, every call for its files blocks, often for minutes. The thread with the
// windows must not wait for it: after neverWait(), its calls for such files fail with ETIMEDOUT until the
// server answers again. fileLayer() and the functions of platform/ take care of that. All other threads wait.
//
// A server can hang or recover between two calls. If only some calls of a command failed, the sidecar of a photo
// could count as missing while the photo is renamed. So after the first failure, all calls for the share fail
// until the thread's next event, and after the first change, they all wait.
namespace platform {

void neverWait(bool never = true); // for this thread

// While this exists, the thread waits like all others. Whoever has begun to save or move a file needs it: an
// answer that comes too late must not count as a missing or empty file.
class PatientThread {
public:
    PatientThread();
    ~PatientThread();
    PatientThread(const PatientThread &) = delete;

private:
    const bool m_neverWaited;
};

// Returns false and sets errno if this thread doesn't wait and the server of this file hangs. Call it before
// anything else that asks for a file, such as QFileInfo. Costs nothing for local files.
bool mayAskFor(const char *path);
inline bool mayAskFor(const QByteArray &path)
{
    return mayAskFor(path.constData());
}
bool mayAskFor(int openFile);
// The same, for calls that create, change, move or remove a file.
bool mayChange(const QByteArray &path);
// For whoever has waited for the server: calls for this share no longer have to fail in the current event.
void hasAnswered(const QByteArray &path);

// Calls `answersAgain` when a server answers too late for somebody, as long as `context` exists and on its
// thread.
void watchServers(QObject *context, std::function<void()> answersAgain);
void tellServerAnswersAgain(); // any thread
}
