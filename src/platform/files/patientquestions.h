#pragma once

#include <QByteArray>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>

namespace platform {

// If a server is gone, every call for its files blocks, often forever. So this asks on a separate thread, and
// abandons that thread if there is no answer. Until the thread returns, nobody asks the same server again.
class PatientQuestions {
public:
    // Returns whether `question` finished in time. Its thread may continue after that, even after main(), so
    // `question` must own everything it uses, and this object must never be deleted. If it finishes too late,
    // that thread then calls `whenLate`.
    bool ask(const QByteArray &path, std::function<void()> question, std::chrono::milliseconds patience,
        std::function<void()> whenLate = {});

private:
    using Clock = std::chrono::steady_clock;

    std::mutex m_mutex;
    std::condition_variable m_answered;
    std::map<QByteArray, Clock::time_point> m_waiting; // start time
};

// Waits until the folder's file system responds, however long that takes.
void awaitAnswerOf(const QByteArray &folder);
bool isAnswering(const QByteArray &folder, std::chrono::milliseconds patience);
}
