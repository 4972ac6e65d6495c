/*
 * Checks that wakeDiskOf opens and closes a file on another thread without making its caller wait.
 * SleepingDisk acts as a disk that is slow to start: open reports the path, then blocks until the
 * test sets awake, and close reports the end. Because awake is set only after both calls have
 * returned, a call that waited for the disk would hang the test.
 */
#include "catalog/fixtures/samplevolume.h"
#include "catalog/items/wakingdisks.h"
#include "platform/files/filelayer.h"

#include <future>
#include <gtest/gtest.h>

namespace {
struct SleepingDisk : platform::FileLayer {
    int open(const char *path, int flags, mode_t mode) override
    {
        opened.set_value(path);
        awake.get_future().wait();
        return FileLayer::open(path, flags, mode);
    }
    int close(int file) override
    {
        const int result = FileLayer::close(file);
        closed.set_value();
        return result;
    }
    std::promise<QByteArray> opened;
    std::promise<void> awake, closed;
};
}

TEST(WakingDisks, StartWhenPeopleBeginToEditAndNobodyWaitsForThem)
{
    constexpr std::chrono::seconds patience(20);
    SampleLibrary library;
    const SampleVolume volume(library, {{"a.jpg", 10}});
    // Never deleted, because the other thread may still be returning from it.
    static auto *const disk = new SleepingDisk;
    platform::setFileLayer(disk);
    wakeDiskOf(*volume.at("a.jpg"));
    wakeDiskOf(*volume.at("a.jpg")); // one thread is enough; a second one would break the promise
    std::future<QByteArray> opened = disk->opened.get_future();
    EXPECT_EQ(opened.wait_for(patience), std::future_status::ready);
    EXPECT_EQ(opened.get(), volume.path("a.jpg").toUtf8());
    disk->awake.set_value();
    // Until close has been seen, the other thread still uses this layer, so it may be taken away
    // only afterwards.
    EXPECT_EQ(disk->closed.get_future().wait_for(patience), std::future_status::ready);
    platform::setFileLayer(nullptr);
}
