#pragma once

#include <QElapsedTimer>
#include <algorithm>
#include <ctime>
#include <functional>

struct Time {
    double seconds = 1e9;
    double processor = 1e9; // total seconds of all threads, which a busy machine hardly changes
};

// Returns the best of a few runs. `prepare` runs before each and isn't counted.
inline Time bestTime(const std::function<void()> &prepare, const std::function<void()> &work, int runs = 7)
{
    Time time;
    for (int run = 0; run < runs; ++run) {
        prepare();
        QElapsedTimer timer;
        timer.start();
        const std::clock_t start = std::clock();
        work();
        time.seconds = std::min(time.seconds, double(timer.nsecsElapsed()) / 1e9);
        time.processor = std::min(time.processor, double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    return time;
}

// The processor time of this thread.
inline double threadMilliseconds()
{
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}
