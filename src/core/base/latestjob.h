#pragma once

#include <QThreadPool>
#include <atomic>
#include <functional>

// Runs work in the background where only the latest start() counts. Answers of earlier starts are dropped,
// even if they are already on their way to the main thread. The destructor waits for running work.
class LatestJob : public QObject {
public:
    using IsWanted = std::function<bool()>; // long work should ask this now and then
    using Answer = std::function<void()>; // runs on the main thread
    using Work = std::function<Answer(const IsWanted &)>; // runs on a background thread

    LatestJob();
    ~LatestJob() override;

    void start(Work work);
    void stop();

private:
    std::atomic<quint64> m_number = 0;
    QThreadPool m_thread;
};
