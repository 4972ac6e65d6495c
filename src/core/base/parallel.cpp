/*
 * Splits work between the calling thread and new ones, with runInParallel() underneath the other
 * two run functions.
 */
#include "core/base/parallel.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

size_t parallelParts(size_t pieces)
{
    constexpr size_t worthAThread = 2048, mostThreads = 16;
    static const size_t cores = std::clamp<size_t>(std::thread::hardware_concurrency(), 1, mostThreads);
    // Rounds down: 5000 pieces make 2 parts, 4095 make 1.
    return std::clamp<size_t>(pieces / worthAThread, 1, cores);
}

void runInParallel(size_t parts, const std::function<void(size_t)> &work)
{
    // Its destructor joins the threads, so `work` outlives them all.
    std::vector<std::jthread> threads;
    for (size_t part = 1; part < parts; ++part)
        threads.emplace_back([&work, part] { work(part); });
    if (parts > 0)
        work(0);
}

void runInStretches(size_t pieces, const std::function<void(size_t, size_t, size_t)> &work)
{
    const size_t parts = parallelParts(pieces);
    // Neighbors share a bound, so no piece is lost or repeated: 10 pieces in 3 parts give 0-3, 3-6
    // and 6-10.
    runInParallel(
        parts, [&](size_t part) { work(part, pieces * part / parts, pieces * (part + 1) / parts); });
}

void runForEach(size_t pieces, const std::function<void(size_t)> &work)
{
    std::atomic<size_t> next = 0;
    const size_t cores = std::max(1U, std::thread::hardware_concurrency());
    runInParallel(std::min(pieces, cores), [&](size_t) {
        for (size_t piece = next++; piece < pieces; piece = next++)
            work(piece);
    });
}
