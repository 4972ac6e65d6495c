#pragma once

#include "catalog/records/itemrecord.h"

// A folder on a disk keeps this number when people rename or move it there. 0 if the file system has no such
// numbers, if the catalog is older than this value, or for anything else than a folder. Stored as the
// folder's `creator`.
inline quint32 folderNumber(const ItemRecord &item)
{
    return item.isOneFile() || item.flags & ItemFlag::Archive ? 0 : item.creator;
}

// An item field with such a number for a file, in hexadecimal. Catalogs only store it where little else tells
// which file is which: for songs and films, and for files of the same size in one folder.
constexpr quint32 fileNumberField = 6;
