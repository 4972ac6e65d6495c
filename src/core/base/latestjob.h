#pragma once

#include <QThreadPool>
#include <atomic>
#include <functional>

// Work in the background of which only the newest counts. Each start has a number, and the answer of another
// number is dropped, also when it is on its way to the main thread already. Its end waits for the work.
class LatestJob : public QObject {
public:
    using IsWanted = std::function<bool()>; // long work asks now and then
    using Answer = std::function<void()>; // runs on the main thread
    using Work = std::function<Answer(const IsWanted &)>; // runs on another one

    LatestJob();
    ~LatestJob() override;

    void start(Work work);
    void stop();

private:
    std::atomic<quint64> m_number = 0;
    QThreadPool m_thread;
};
