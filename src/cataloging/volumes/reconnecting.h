#pragma once

#include <QString>

// Bringing a catalogue and its volume together again. Main thread: these may ask people.

// A file server whose address the catalogue knows, unless `ignoreAutoMount` forbids it. False when people
// don't want to connect to it.
bool mountAVolumeFromCatalog(quint32 catalog);
// Whether this computer knows the server, or people say that they do. Any thread.
bool mayConnectForACatalog(quint32 catalog, const QString &address, bool mayAsk);
// The address of that server, without a password; null when the catalogue knows none. Any thread.
QString mountAddressOfCatalog(quint32 catalog);
QString fileServerAddress(const QString &text); // the same, when the text is such an address
// Mounts such an address: 0 or errno. Any thread that may wait for a server.
[[nodiscard]] int mountShareForACatalog(const QString &address, const QString &user, const QString &password);
bool wasJustMountedForACatalog(const QString &mountPath); // by these functions, and not by people

// Where the catalogue's volume is mounted, by now; null when people did not bring it.
QString pleaseInsert(quint32 catalog);

// The same for an update, which replaces what the catalogue knows by what lies there. A volume that only
// looks like the right one takes part when people say so, and never when they may not be asked: then nothing
// is mounted either, which may take long.
QString volumeForUpdate(quint32 catalog, bool mayAsk);
// The folder of the catalogue on that volume; null when it is not there. For opening files, the home folder
// of whoever uses this computer stands in for one that is gone; it must not take the place of a record.
QString folderForUpdate(quint32 catalog, const QString &volume);
// For a volume that people have confirmed: from now on, the catalog recognizes it by its disk ID.
void learnDiskID(quint32 catalog, const QString &volume);
// Whether the mounted volume is beyond doubt that of the catalogue, and no other home folder stands in for
// the one that it describes. What people answer holds until the volumes change. Without `mayAsk` on any
// thread.
bool volumeIsCertain(quint32 catalog, bool mayAsk);

bool soAskForReconnect(quint32 catalog); // after its folder was not found; false: it cannot be reconnected
void soReconnectCatalog(quint32 catalog); // people choose the new place
// People say that this is its volume. The catalogue of a folder stays one where the volume has that folder.
void reconnectCatalogToVolume(quint32 catalog, const QString &mountPath);
