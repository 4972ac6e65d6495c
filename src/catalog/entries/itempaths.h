#pragma once

#include <QString>

class ItemReader;

// Where an item is: inside its catalog, and on its volume.

namespace PathOption {
enum {
    MountDiskImages = 1, // for an item in a disk image, extract a copy and return its path
    AskForMedium = 2, // may open a dialog, so never use it for every item of a list
    MountAutomatically = 4, // mounts file servers, which may take a while
    CheckExistence = 8, // of the folders that lead to the item, not of the item itself
    All = 15,
};
}
// Null if the volume isn't available, or if a stored name would lead out of its folder. For items in an
// archive, this is the path of the archive.
QString dbGetCatalogItemPath(quint32 catalog, quint32 item, int options = 0);
// Null if the name doesn't lead to something in the folder. Always use this for stored names, because a
// catalog file can come from anywhere.
QString pathInFolder(const QString &folder, const QString &shownName);
// True for items in an archive, but not for those in disk images.
bool answersPathOfArchive(const ItemReader &item);

// Return the path inside the catalog, made of shown names.
QString dbGetCatItemPathRef(
    quint32 catalog, quint32 item, QChar separator, bool withOwnName, bool withCatalogName);
QString pathInCatalog(const ItemReader &item, QChar separator, bool withOwnName, bool withCatalogName);

// `disc` is the folder in which the desktop shows an audio CD. Returns the file whose name contains this
// track number as its first number; null if there is none.
QString fileOfTrack(const QString &disc, quint32 track);

// Returns the path of the cataloged folder or volume if the volume is mounted at `mountPath`; null if it's
// not there.
QString dbGetVolumeStartPath(quint32 catalog, const QString &mountPath);
// The same, but finds the volume itself. `options` can make it available first.
QString catalogStartPath(quint32 catalog, int options = 0);
