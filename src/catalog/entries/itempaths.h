#pragma once

#include <QString>

class ItemReader;

// Where an item lies: inside its catalog, and on its volume.

namespace PathOption {
enum {
    MountDiskImages = 1, // what lies in one is unpacked, and answers the path of that copy
    AskForMedium = 2, // may open a dialog: never for every item of a list
    MountAutomatically = 4, // a file server; may take long
    CheckExistence = 8, // of the folders on the way, not of the item itself
    All = 15,
};
}
// Null when the volume is not there, or a stored name would lead out of its folder. What lies in an archive
// answers the archive's path.
QString dbGetCatalogItemPath(quint32 catalog, quint32 item, int options = 0);
// Null for a name that is no step into the folder: catalog files come from anywhere.
QString pathInFolder(const QString &folder, const QString &shownName);
bool answersPathOfArchive(const ItemReader &item); // not what lies in disk images alone

// The shown names from the top.
QString dbGetCatItemPathRef(
    quint32 catalog, quint32 item, QChar separator, bool withOwnName, bool withCatalogName);
QString pathInCatalog(const ItemReader &item, QChar separator, bool withOwnName, bool withCatalogName);

// Of the folder as which an audio CD is shown: the file whose name has that number as its first; null without
// one.
QString fileOfTrack(const QString &disc, quint32 track);

// Where the catalog's top lies on its volume, which is mounted at `mountPath`; null when it is not there.
QString dbGetVolumeStartPath(quint32 catalog, const QString &mountPath);
// The same wherever the volume is, with the options that bring it.
QString catalogStartPath(quint32 catalog, int options = 0);
