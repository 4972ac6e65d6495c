#pragma once

#include <QString>
#include <functional>

// Whether everything at `path`, a file or a whole folder, is also at `copy`, so that `path` could be deleted
// without losing anything. Compares every byte of every file, and the names. Also returns false if something
// can't be read or changes in the meantime, and if both paths lead to the same file. `goesOn` is told how
// many more bytes were compared; return false to stop. On the main thread, compare only sidecars.
bool feHasCopy(
    const QString &path, const QString &copy, const std::function<bool(quint64 moreBytes)> &goesOn);

// Call this after an item with a copy has gone to the Trash. Two paths can lead to the same file without any
// sign of it, for example through overlapping shares. Then the copy has gone, too, and the item must be
// restored.
bool feCopyRemains(const QString &inTrash, const QString &copy);
