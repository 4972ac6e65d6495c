#pragma once

#include "catalog/storage/catalog.h"

namespace platform {
struct Volume;
}

// How to tell volumes apart. A catalog stores these values, and a mounted volume has them, too.
struct VolumeIdentity {
    QString name;
    bool isNamedAfterComputer = false; // as the volume "/" is, so it isn't a name that people gave the volume
    QString diskID; // null if it has none
    QString uuid; // of its file system; null if unknown
    MacSeconds created = 0; // 0: unknown
    quint64 size = 0; // 0: unknown
    QString address; // of a network share
    // USB sticks, cards and floppies of the same kind have the same size, and usually the same name.
    bool isOneOfMany = false;
};
VolumeIdentity identityOf(const Catalog &catalog);
VolumeIdentity identityOf(const platform::Volume &volume); // reads the disk ID from the volume

// When people say that a volume has replaced the catalog's, the catalog remembers the one it had before.
VolumeIdentity formerIdentityOf(const Catalog &catalog); // has no disk ID if no volume was replaced
void rememberAsFormer(const VolumeIdentity &volume, CatalogFields &fields);

// People may have given the computer another name.
bool haveSameName(const VolumeIdentity &catalog, const VolumeIdentity &volume);

// How likely it is that a volume belongs to a catalog, in ascending order. It doesn't if its disk ID differs,
// or its UUID or creation date if one of them has no ID. Copying all files of a disk also copies its ID. The
// volume is then a backup, or the new disk that replaces the old one.
enum class Likeness { None, Name, Size, CopiedDiskID, Date, DiskID, DiskIDAndName };
Likeness likeness(const VolumeIdentity &catalog, const VolumeIdentity &volume);

// Whether an update may replace the catalog's contents with those of the volume without asking anyone.
bool isCertain(Likeness likeness, const VolumeIdentity &catalog, const VolumeIdentity &volume);
