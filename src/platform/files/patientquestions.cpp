/*
 * Asks questions that may block on detached threads, and waits for them only for a limited time.
 * While a question runs, its path stays in m_waiting, which keeps a second one for that path from
 * starting. isAnswering() builds on this to probe a folder.
 */
#include "platform/files/patientquestions.h"

#include "platform/files/files.h"
#include "platform/files/hangingservers.h"
#include "platform/files/unfinished.h"

#include <thread>

namespace platform {

namespace {
struct Answer {
    bool isThere = false, isAwaited = true;
};
}

bool PatientQuestions::ask(const QByteArray &path, std::function<void()> question,
    std::chrono::milliseconds patience, std::function<void()> whenLate)
{
    std::unique_lock lock(m_mutex);
    // The patience counts from the start of the earlier question: if that was 3 of 5 seconds ago,
    // this waits 2 more. It searches again after each wakeup, because another waiter may have
    // asked meanwhile.
    for (auto earlier = m_waiting.find(path); earlier != m_waiting.end(); earlier = m_waiting.find(path)) {
        if (m_answered.wait_until(lock, earlier->second + patience) == std::cv_status::timeout)
            return false;
    }
    const auto answer = std::make_shared<Answer>();
    m_waiting.emplace(path, Clock::now());
    std::thread([this, path, answer, question = std::move(question), whenLate = std::move(whenLate)] {
        question();
        std::unique_lock lock(m_mutex);
        answer->isThere = true;
        m_waiting.erase(path);
        m_answered.notify_all();
        const bool isLate = !answer->isAwaited;
        lock.unlock();
        if (isLate && whenLate)
            whenLate();
    }).detach();
    // The new thread can't report before this wait releases the mutex, so no answer is missed.
    // `isAwaited` changes under the same mutex, so `whenLate` runs only if this returns false.
    answer->isAwaited = m_answered.wait_for(lock, patience, [&] { return answer->isThere; });
    return answer->isAwaited;
}

// Shares cache their answers, so this looks for a file name that nobody has asked for yet.
void awaitAnswerOf(const QByteArray &folder)
{
    FileId file;
    [[maybe_unused]] const int missing = fileId(hiddenNameBeside(folder + '/'), &file);
}

bool isAnswering(const QByteArray &folder, std::chrono::milliseconds patience)
{
    static auto &questions = *new PatientQuestions;
    const bool answers = questions.ask(
        folder, [folder] { awaitAnswerOf(folder); }, patience);
    if (answers)
        askAgain(folder);
    return answers;
}
}
