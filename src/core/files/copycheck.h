#pragma once

#include "platform/files/files.h"

#include <QString>
#include <functional>
#include <map>
#include <string>

struct ItemOnDisk {
    platform::FileId file;
    std::string linkTarget;

    bool operator==(const ItemOnDisk &) const = default;
};
using ItemsOnDisk = std::map<QByteArray, ItemOnDisk>; // by path

// Whether everything at `path`, a file or a whole folder, is also at `copy`, so that `path` could be deleted
// without losing anything. Compares every byte of every file, and the names. Also returns false if something
// can't be read or changes in the meantime, and if both paths lead to the same file. `goesOn` is told how
// many more bytes were compared; return false to stop. On the main thread, compare only sidecars.
// `comparedWith` receives what is at `copy`.
bool feHasCopy(const QString &path, const QString &copy, const std::function<bool(quint64 moreBytes)> &goesOn,
    ItemsOnDisk *comparedWith = nullptr);

// Call this with the copies after an item has gone to the Trash. Two paths can lead to the same file without
// any sign of it, for example through overlapping shares. Then the copy has gone, too, or another file of a
// pool of disks has appeared in its place, and the item must be restored. New files in folders don't matter.
bool feAreAsBefore(const ItemsOnDisk &items);
