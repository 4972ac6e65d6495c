/*
 * Checks how ReaderWorkers spreads the reading of files over threads and hands the results back.
 * Each test passes in a function that reads and one that commits, adds files with ascending IDs
 * and calls finish(), which tells whether the run was completed. The reading functions only sleep,
 * count or cancel, so the order, the number of threads and the end of a run can be seen without
 * real files.
 */
#include "metadata/readers/readerworkers.h"

#include <atomic>
#include <gtest/gtest.h>
#include <mutex>
#include <random>
#include <set>
#include <thread>

using namespace std::chrono_literals;

namespace {
struct Scan : ReaderContext {
    // Atomic because a reading function sets it while other threads may ask for it.
    std::atomic<bool> cancelled = false;
    bool userDidCancel() const override { return cancelled; }
    void showFileName(const QString &) override { }
    void showPicture(const QByteArray &) override { }
    const ItemData *previousVersion() const override { return nullptr; }
};

MediaFile fileWithID(quint32 id)
{
    MediaFile file;
    file.record.id = id;
    return file;
}
}

TEST(ReaderWorkers, CommitInTheOrderOfTheRun)
{
    Scan scan;
    // Has no lock, so this test relies on commits that never overlap, unlike the readings below.
    std::vector<quint32> committed;
    std::atomic<int> atOnce = 0, most = 0;
    ReaderWorkers workers(
        scan,
        [&](const MediaFile &file, const ReaderResult &found) {
            committed.push_back(file.record.id);
            EXPECT_EQ(found.documentSize, file.record.id * 7);
        },
        [&](FileReading &reading) {
            most = std::max(most.load(), ++atOnce);
            // Readings take 0 to 4 ms, so later files can be done before earlier ones: file 5
            // doesn't wait at all, file 4 takes 4 ms.
            std::this_thread::sleep_for(reading.record.id % 5 * 1ms);
            reading.result.documentSize = reading.record.id * 7;
            --atOnce;
            return ReaderAnswer::Taken;
        });
    constexpr quint32 count = 500;
    for (quint32 id = 1; id <= count; ++id) {
        ReaderResult known;
        known.documentSize = id * 7;
        // Every tenth file comes with its result and needs no reading, but must still wait for its
        // turn.
        if (id % 10 == 0)
            workers.add(fileWithID(id), known);
        else
            workers.add(fileWithID(id), ReaderSettings());
    }
    EXPECT_TRUE(workers.finish());
    ASSERT_EQ(committed.size(), count);
    EXPECT_TRUE(std::is_sorted(committed.begin(), committed.end()));
    EXPECT_GT(most, 1);
}

TEST(ReaderWorkers, StopWhenPeopleCancel)
{
    Scan scan;
    int committed = 0;
    ReaderWorkers workers(
        scan, [&](const MediaFile &, const ReaderResult &) { ++committed; },
        [&](FileReading &reading) {
            if (reading.record.id == 20)
                scan.cancelled = true;
            // File 20 itself is already answered with Cancelled. As commits keep the order of the
            // run, nothing from 20 on may follow, which leaves at most 19.
            return scan.cancelled ? ReaderAnswer::Cancelled : ReaderAnswer::Taken;
        });
    for (quint32 id = 1; id <= 100; ++id)
        workers.add(fileWithID(id), ReaderSettings());
    EXPECT_FALSE(workers.finish());
    EXPECT_LT(committed, 20);
}

// Each worker starts a helper, which takes longer than reading a small file.
TEST(ReaderWorkers, StartOnlyForEnoughWork)
{
    constexpr quint64 small = 1000, large = 20 << 20;
    // Either reason is enough for more threads: 20 MiB per file, or small files that turn out to
    // be slow. Small and quick files stay on one thread.
    struct {
        quint64 size;
        std::chrono::milliseconds duration; // of reading one of the three files
        bool areSeveral;
    } const cases[] = {{small, 1ms, false}, {large, 100ms, true}, {small, 1500ms, true}};
    for (const auto &[size, duration, areSeveral] : cases) {
        SCOPED_TRACE(std::to_string(size) + " bytes, " + std::to_string(duration.count()) + " ms");
        Scan scan;
        std::mutex mutex;
        std::set<std::thread::id> threads;
        ReaderWorkers workers(
            scan, [](const MediaFile &, const ReaderResult &) {},
            [&, duration = duration](FileReading &) {
                std::this_thread::sleep_for(duration);
                // Taken after the sleep, because holding it earlier would make the readings wait
                // for each other.
                const std::lock_guard lock(mutex);
                threads.insert(std::this_thread::get_id());
                return ReaderAnswer::Taken;
            });
        for (quint32 id = 1; id <= 3; ++id) {
            MediaFile file = fileWithID(id);
            file.record.setSize(size);
            workers.add(file, ReaderSettings());
        }
        EXPECT_TRUE(workers.finish());
        EXPECT_EQ(threads.size() > 1, areSeveral);
    }
}
