#pragma once

#include "metadata/readers/readers.h"

#include <functional>
#include <memory>

// Reads several files at the same time and returns the results in the order in which the files were added.
// Each worker is a thread with its own helper, and starts when there is enough to read. The readers of one
// file run one after the other. Call all functions from the scan's thread.
class ReaderWorkers {
public:
    // `Read` reads everything about one file, on a worker's thread. `Commit` stores the result, on the scan's
    // thread.
    using Read = std::function<ReaderAnswer(FileReading &)>;
    using Commit = std::function<void(const MediaFile &file, const ReaderResult &found)>;

    ReaderWorkers(ReaderContext &context, Commit commit, Read read = caHandleMetaInfo);
    ~ReaderWorkers(); // doesn't wait for files that no worker has started
    ReaderWorkers(const ReaderWorkers &) = delete;

    // Commits finished files, and waits if too many are in progress.
    void add(const MediaFile &file, const ReaderSettings &settings);
    // Adds an item that needs no reading. It is committed in its turn.
    void add(const MediaFile &file, const ReaderResult &found);
    // Waits for all files. Returns false if people canceled; some files were then neither read nor committed.
    bool finish();

private:
    struct Private;
    std::unique_ptr<Private> d;
};
