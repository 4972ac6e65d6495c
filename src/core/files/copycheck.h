#pragma once

#include <QString>
#include <functional>

// Whether everything at `path`, a file or a whole folder, is also at `copy`, so that it could go without a
// loss: each file byte for byte and under the same name. False as well when something can't be read or
// changes meanwhile, and for a second name of the same file. `goesOn` hears how many more bytes were
// compared; its false ends the comparison. Not for the main thread.
bool feHasCopy(
    const QString &path, const QString &copy, const std::function<bool(quint64 moreBytes)> &goesOn);
