#pragma once

#include "core/base/results.h"

#include <QList>
#include <functional>
#include <vector>

class Progress;

// Compares files with the checksums in their catalog.
struct FileCheck {
    quint32 catalog = 0;
    std::vector<quint32> files;
    qsizetype unchecked = 0; // chosen files without a checksum, for example because they couldn't be read

    // Collects the items and everything in them, if they have a checksum. Item 0 stands for the whole
    // catalog.
    static FileCheck of(quint32 catalog, const std::vector<quint32> &items);

    // Don't call this on the main thread. On solid-state drives, it reads several files at once, so `failed`
    // may be called on any thread. It is called for each file that differs or can't be read. The progress
    // starts at `doneBefore`. Returns Result::Cancelled, or Result::NoSuchVolume if the volume was removed.
    Result run(Progress &progress, quint64 doneBefore, const std::function<void(quint32 file)> &failed) const;

    // Stores in the catalog which files have failed, so that they don't count as copies of others. If the
    // check is complete, all others are good again.
    Result remember(std::vector<quint32> failed, bool isComplete) const;
};
