#pragma once

#include "core/base/results.h"

#include <QString>
#include <functional>
#include <limits>

inline constexpr quint64 wholeFile = std::numeric_limits<quint64>::max();

// Decoders treat files on a failing disk like damaged files. This reads the file again and returns the disk's
// error, if there is one. `most` is the number of bytes to read at the beginning of the file, and again at
// its end. Call this on a thread that may wait.
Result checkReading(const QString &path, quint64 most, const std::function<bool()> &isCancelled);
