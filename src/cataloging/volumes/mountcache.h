#pragma once

#include "cataloging/volumes/volumeidentity.h"

// Where the volumes of catalogues are mounted: a mount path, or null. What was found out holds until the
// volumes change, which soMountOrUnmountHappened() must be told. Any thread may ask.
QString soCheckForVolume(quint32 catalog); // looks again when the volume was missing
bool soIsVolumeForCatalogOnline(quint32 catalog); // quick enough for every row of a list
void soMountCacheAddCatalog(quint32 catalog, const QString &volumePath); // as people have confirmed it
void soMountCacheRemoveCatalog(quint32 catalog);
void soMountOrUnmountHappened(); // posts Notify::MountsChanged

// These also say how sure they are.
struct VolumeOfCatalog {
    QString path; // null: not mounted
    bool isCertain = false;
    bool isConfirmed = false; // also that its folder is the right one
};
VolumeOfCatalog cachedVolumeOfCatalog(quint32 catalog);
VolumeOfCatalog findVolumeOfCatalog(quint32 catalog); // looks again in any case
