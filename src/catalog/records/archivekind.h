#pragma once

#include "catalog/records/itemrecord.h"

// What kind of archive a folder in a catalog is. Catalogs store these numbers in ItemFlag::ContainerKind.
enum class ArchiveKind : quint8 {
    None = 0,
    StuffIt = 1,
    CompactPro = 2,
    Tome = 3,
    Zip = 4,
    Tar = 8,
    DiskImage = 9,
    Rar = 10,
    StuffItX = 11
};

constexpr ArchiveKind archiveKindOf(const ItemRecord &record)
{
    return ArchiveKind(record.flags & ItemFlag::ContainerKind);
}
