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
    // Whether the question was answered in time. Its thread may go on after that, even after main(): the
    // question must own what it uses, and this object is never deleted.
    bool ask(const QByteArray &path, std::function<void()> question, std::chrono::milliseconds patience);

private:
    using Clock = std::chrono::steady_clock;

    std::mutex m_mutex;
    std::condition_variable m_answered;
    std::map<QByteArray, Clock::time_point> m_waiting; // since when
};

void awaitAnswerOf(const QByteArray &folder); // from its file system, however long that takes
bool isAnswering(const QByteArray &folder, std::chrono::milliseconds patience);
}
