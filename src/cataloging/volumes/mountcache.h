#pragma once

#include "cataloging/volumes/volumeidentity.h"

// Where the volumes of catalogs are mounted. These return a mount path, or null. Results are cached until
// soMountOrUnmountHappened() is called. Any thread.
QString soCheckForVolume(quint32 catalog); // looks again if the volume was missing
bool soIsVolumeForCatalogOnline(quint32 catalog); // fast enough for every row of a list
// After people have confirmed the volume, or its contents were just read.
void soMountCacheAddCatalog(quint32 catalog, const QString &volumePath);
void soMountCacheRemoveCatalog(quint32 catalog);
// People have said which of two identical disks was cataloged. This counts for all catalogs until one of the
// two is unmounted.
void soMountCacheChooseDisk(const QString &mountPath, const QString &twin);
void soMountOrUnmountHappened(const QStringList &unmounted = {}); // posts Notify::MountsChanged

// These also tell how certain the result is.
struct VolumeOfCatalog {
    QString path; // null: not mounted
    bool isCertain = false;
    bool isConfirmed = false; // people have confirmed the volume and the folder
    QString twin; // where another disk is mounted that could just as well be the catalog's, such as a clone
};
VolumeOfCatalog cachedVolumeOfCatalog(quint32 catalog);
VolumeOfCatalog findVolumeOfCatalog(quint32 catalog); // always looks again
// Where the catalog's volume seems to be mounted although its server hangs, so that the main thread can't
// look at it. Null if there is none.
QString hangingVolumeOf(quint32 catalog);
