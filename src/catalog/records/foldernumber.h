#pragma once

#include "catalog/records/itemrecord.h"
#include "core/stores/flexstore.h"

#include <array>

namespace platform {
struct FileId;
}

// A folder on a disk keeps this number when people rename or move it there. 0 if the file system has no such
// numbers, if the catalog is older than this value, or for anything else than a folder. Stored as the
// folder's `creator`.
inline quint32 folderNumber(const ItemRecord &item)
{
    return item.isOneFile() || item.flags & ItemFlag::Archive ? 0 : item.creator;
}

// An item field with such a number for a file, in hexadecimal. Catalogs only store it where little else tells
// which file is which: for songs and films, for files of the same size in one folder, and for files that were
// made in the minute in which they were cataloged.
constexpr quint32 fileNumberField = 6;
inline quint32 storedFileNumber(QByteArrayView field)
{
    return field.toUInt(nullptr, 16);
}

// The number in this field, or 0 if it holds something else. A cloud store gives files and folders IDs, which
// count like numbers on a disk.
quint32 numberIn(const flexRecord &field);

// `birth` is in nanoseconds since 1970. Where inode numbers don't last, `inode` is 0. The exact creation date
// is enough for most files then.
quint32 numberOnDisk(quint64 inode, qint64 birth);
bool hasLastingInodes(const QString &path); // whether its file system doesn't give out new ones
std::array<quint32, 2> possibleNumbers(const platform::FileId &file); // with and without its inode number
