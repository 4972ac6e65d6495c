#pragma once

#include <QByteArray>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>

namespace platform {

// A server that is gone blocks every call on its files, often forever. So it's asked on a thread of its own,
// which is left behind when no answer comes. Until that thread returns, nobody asks the same server again.
class PatientQuestions {
public:
    // Whether the question was over in time. It must own what it uses. Threads may outlive main(), so these
    // objects are never deleted.
    bool ask(const QByteArray &path, std::function<void()> question, std::chrono::milliseconds patience);

private:
    using Clock = std::chrono::steady_clock;

    std::mutex m_mutex;
    std::condition_variable m_answered;
    std::map<QByteArray, Clock::time_point> m_waiting; // since when
};

// Whether the file system of a folder answers at all. The first waits as long as that takes.
void awaitAnswerOf(const QByteArray &folder);
bool isAnswering(const QByteArray &folder, std::chrono::milliseconds patience);
}
