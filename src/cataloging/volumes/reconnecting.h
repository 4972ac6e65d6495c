#pragma once

#include <QString>

// Finds the volume of a catalog, or lets people choose it. Main thread, because these can ask questions.

// Connects to the catalog's file server, if it has one and `ignoreAutoMount` is off. Returns false if people
// don't want to connect.
bool mountAVolumeFromCatalog(quint32 catalog);
// Whether this computer has connected to the server before, or people agree to connect now. Any thread.
bool mayConnectForACatalog(quint32 catalog, const QString &address, bool mayAsk);
// The address of the catalog's file server, without a password. Null if the catalog has none. Any thread.
QString mountAddressOfCatalog(quint32 catalog);
QString fileServerAddress(const QString &text); // the same for a text, if it is such an address
// Mounts a share. Returns 0 or errno. Can wait long for a server, so don't call it on the main thread.
[[nodiscard]] int mountShareForACatalog(const QString &address, const QString &user, const QString &password);
bool wasJustMountedForACatalog(const QString &mountPath); // true if these functions mounted it, not people

// Returns where the catalog's volume is mounted. If necessary, asks people to insert it, or which of two
// identical disks it is. Null if they cancel.
QString pleaseInsert(quint32 catalog);

// The same for an update, which replaces the catalog's contents with what is on the volume. If it isn't
// certain that this is the right volume, people must confirm it. Without `mayAsk`, such a volume isn't used,
// and no server is contacted.
QString volumeForUpdate(quint32 catalog, bool mayAsk);
// The catalog's folder on that volume, or null if it doesn't exist. When opening files, the current user's
// home folder can stand in for one that this computer doesn't have. An update must not do that, because it
// would replace the record of the other home folder.
QString folderForUpdate(quint32 catalog, const QString &volume);
// Call this after people have confirmed the volume, if it's still there (see WatchedVolume). From then on,
// the catalog recognizes it by its disk ID.
void learnDiskID(quint32 catalog, const QString &volume);
// Whether the mounted volume is definitely the catalog's, and no other home folder stands in for the
// cataloged one. With `mayAsk`, people can confirm it, which counts until volumes are mounted or unmounted.
// Without `mayAsk`, you can call this on any thread.
bool volumeIsCertain(quint32 catalog, bool mayAsk);

bool soAskForReconnect(quint32 catalog); // if its folder wasn't found; false: impossible
void soReconnectCatalog(quint32 catalog); // lets people choose the new location
// People have said that this is the catalog's volume. If it doesn't have the cataloged folder, they are asked
// to choose it.
void reconnectCatalogToVolume(quint32 catalog, const QString &mountPath);
