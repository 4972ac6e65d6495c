#pragma once

#include <QByteArray>
#include <chrono>

namespace platform {

// A disk that sleeps needs up to 15 seconds before it can read. Until then, it doesn't look any different:
// the system answers questions about names, sizes and dates from its memory. So this reads a bit of the file,
// on another thread. Returns false if that takes longer than `patience`. It wakes the disk, so call it only
// if people want to use the file.
bool isDiskAwake(const QByteArray &file, std::chrono::milliseconds patience);
}
