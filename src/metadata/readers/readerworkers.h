#pragma once

#include "metadata/readers/readers.h"

#include <functional>
#include <memory>

// Reads several files at once and gives back the results in the order in which the files came. Each worker is
// a thread with a helper of its own, which it starts with its first file; within a file everything happens in
// order. All calls come from one thread, the scan's.
class ReaderWorkers {
public:
    // Both on a worker's thread and on the scan's: everything about one file, and taking in what was found.
    using Read = std::function<ReaderAnswer(FileReading &)>;
    using Commit = std::function<void(const MediaFile &file, const ReaderResult &found)>;

    ReaderWorkers(ReaderContext &context, Commit commit, Read read = caHandleMetaInfo);
    ~ReaderWorkers(); // does not wait for files that nobody has taken up yet
    ReaderWorkers(const ReaderWorkers &) = delete;

    // Commits what is ready, and waits while too much is under way.
    void add(const MediaFile &file, const ReaderSettings &settings);
    // An item without anything to read, in its turn.
    void add(const MediaFile &file, const ReaderResult &found);
    // Waits for all files. False when people cancelled: then some were not read, and not committed.
    bool finish();

private:
    struct Private;
    std::unique_ptr<Private> d;
};
