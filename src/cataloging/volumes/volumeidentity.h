#pragma once

#include "catalog/storage/catalog.h"

namespace platform {
struct Volume;
}

// What tells one volume from another, as a catalogue knows it and as a mounted volume shows it.
struct VolumeIdentity {
    QString name;
    QString diskID; // null: it has none
    QString uuid; // of its file system; null: unknown
    MacSeconds created = 0; // 0: unknown
    quint64 size = 0; // 0: unknown
    QString address; // of a share
    // Sticks and cards of one make all have the same size, and mostly the same name.
    bool isOneOfMany = false;
};
VolumeIdentity identityOf(const Catalog &catalog);
VolumeIdentity identityOf(const platform::Volume &volume); // reads its disk ID

// How sure it is that a volume is the one of a catalogue, in ascending order. Another disk ID rules it out,
// and so does another date of creation where there is no ID. Whoever copies all files of a disk copies its ID
// too: then the volume is a backup, or the new disk that took the place of the old one.
enum class Likeness { None, Name, Size, CopiedDiskID, Date, DiskID, DiskIDAndName };
Likeness likeness(const VolumeIdentity &catalog, const VolumeIdentity &volume);

// Whether the catalogue's record may be replaced by what lies on the volume, without asking anybody.
bool isCertain(Likeness likeness, const VolumeIdentity &catalog, const VolumeIdentity &volume);
