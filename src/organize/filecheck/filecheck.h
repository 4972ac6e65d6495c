#pragma once

#include "core/base/results.h"

#include <QList>
#include <functional>
#include <vector>

class Progress;

// Compares files of one catalogue with the checksums that it stores of them.
struct FileCheck {
    quint32 catalog = 0;
    std::vector<quint32> files;

    // The items, and what lies in them, as far as they have a checksum. Item 0 is the whole catalogue.
    static FileCheck of(quint32 catalog, const std::vector<quint32> &items);

    // Not on the main thread. Reads several files at once on a solid-state volume, so `failed` is called on
    // any thread, for each file that differs or cannot be read. The progress counts on from `doneBefore`.
    // Result::Cancelled, or Result::NoSuchVolume when the volume has gone.
    Result run(Progress &progress, quint64 doneBefore, const std::function<void(quint32 file)> &failed) const;
};
