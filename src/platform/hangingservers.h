#pragma once

#include <QByteArray>
#include <QObject>
#include <functional>

// While the server of a share hangs, every call for its files blocks, often for minutes. The thread with the
// windows must not wait for it: after neverWait(), its calls for such files fail with ETIMEDOUT until the
// server answers again. fileLayer() and the functions of platform/ take care of that. All other threads wait.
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

// Calls `answersAgain` when a server answers too late for somebody, as long as `context` exists and on its
// thread.
void watchServers(QObject *context, std::function<void()> answersAgain);
void tellServerAnswersAgain(); // any thread
}
