#pragma once

#include "core/values/dates.h"

#include <type_traits>

// One file or folder of a catalog. It has this layout in memory and, little-endian, in the file:
//    0  u32  item ID, above 0; every parent has a smaller ID than its children
//    4  u32  ID of its folder; 0 = at the top of the catalog
//    8  u64  size of the file, or of all files in the folder at any depth
//   16  u32  flags (ItemFlag)
//   20  u32  file: type, four characters in their order; folder: number of children, which may be wrong
//   24  u32  file: creator; folder: a value for the cataloging engine
//   28  u32  creation date    32  u32  modification date (catalog time)
struct ItemRecord {
    quint32 id = 0;
    quint32 parent = 0;
    quint32 sizeLow = 0; // split in two, so the record needs only 36 bytes
    quint32 sizeHigh = 0;
    quint32 flags = 0;
    quint32 type = 0;
    quint32 creator = 0;
    TMTime created = 0;
    TMTime modified = 0;

    quint64 size() const { return quint64(sizeHigh) << 32 | sizeLow; }
    void setSize(quint64 size)
    {
        sizeLow = quint32(size);
        sizeHigh = quint32(size >> 32);
    }
    inline bool isFolder() const;
    inline bool isOneFile() const; // on the disk, even if the catalog shows it as a folder, like an archive
    inline bool isAnnotated() const; // whether it has a label, a comment or a name that people gave it
};
static_assert(sizeof(ItemRecord) == 36 && std::is_trivially_copyable_v<ItemRecord>);

// Type and creator codes of the classic Mac as ItemRecord stores them: the first character is the lowest
// byte.
constexpr quint32 fileCode(const char (&c)[5])
{
    return quint8(c[0]) | quint32(quint8(c[1])) << 8 | quint32(quint8(c[2])) << 16
        | quint32(quint8(c[3])) << 24;
}

namespace ItemFlag {
enum : quint32 {
    ContainerKind = 0xFF, // an ArchiveKind
    Label = 0xF00,
    HasBlocks = 1u << 16,
    Package = 1u << 17,
    HasMetadata = 1u << 18,
    HasVersion = 1u << 19,
    HasTextExcerpt = 1u << 20,
    RenamedInCatalog = 1u << 21,
    HasDetails = 1u << 22,
    HasComment = 1u << 23,
    Invisible = 1u << 24,
    Archive = 1u << 28, // an archive whose contents were cataloged, and everything inside it
    ArchiveFile = 1u << 29, // a folder in the catalog, but one file on disk
    Alias = 1u << 30,
    Folder = 1u << 31,
};
constexpr int LabelShift = 8;
}

inline bool ItemRecord::isFolder() const
{
    return flags & ItemFlag::Folder;
}

inline bool ItemRecord::isOneFile() const
{
    return !isFolder() || flags & ItemFlag::ArchiveFile;
}

inline bool ItemRecord::isAnnotated() const
{
    return flags & (ItemFlag::Label | ItemFlag::HasComment | ItemFlag::RenamedInCatalog);
}
