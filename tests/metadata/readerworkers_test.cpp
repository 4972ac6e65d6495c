#include "metadata/readers/readerworkers.h"

#include <atomic>
#include <gtest/gtest.h>
#include <random>
#include <thread>

using namespace std::chrono_literals;

namespace {
struct Scan : ReaderContext {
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
            std::this_thread::sleep_for(reading.record.id % 5 * 1ms);
            reading.result.documentSize = reading.record.id * 7;
            --atOnce;
            return ReaderAnswer::Taken;
        });
    constexpr quint32 count = 500;
    for (quint32 id = 1; id <= count; ++id) {
        ReaderResult known;
        known.documentSize = id * 7;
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
            return scan.cancelled ? ReaderAnswer::Cancelled : ReaderAnswer::Taken;
        });
    for (quint32 id = 1; id <= 100; ++id)
        workers.add(fileWithID(id), ReaderSettings());
    EXPECT_FALSE(workers.finish());
    EXPECT_LT(committed, 20);
}
