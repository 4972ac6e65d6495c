#pragma once

#include "catalog/fileformat/catalogfile.h"

// What a catalog file held when it was last read or written here. What people have now and this has not is
// unsaved.
struct StoredCatalog {
    platform::FileId file; // empty: there is no file yet
    QByteArray headerBytes;
    QByteArray saveMark; // the file's last bytes
    CatalogHeader header;
    CatalogContents contents;
    // Whether the sections hold the very bytes that lie in memory. If not, the next save writes them whole.
    bool itemsAsInMemory = false;
    bool namesAsInMemory = false;
    bool repaired = false; // the file should be saved even if nothing changes

    bool exists() const { return file.inode != 0; }
};

// Reads a file, with its items or without. Result::Failed when it is no catalog, Result::DamagedChain when
// its sections cannot be true. For whoever holds the catalog's SideFile.
int readStoredCatalog(const QString &path, bool withItems, StoredCatalog *stored);
// The same for everybody else: waits while somebody changes the file, and reads again what changed meanwhile.
// Result::Busy when that takes too long.
int readSettledCatalog(const QString &path, bool withItems, StoredCatalog *stored);
// For writing, and only the very file that `stored` was read from: Result::FileNotFound for a link,
// Result::Busy when another file has taken its place since. Where existing files can't be changed, as on
// GNOME's mounts of servers, it's open for reading only.
Result openStoredCatalog(const QString &path, const StoredCatalog &stored, int *file);

bool isDamage(int result); // of reading: the bytes are wrong, not the way to them

// A save needs the folder too, for what lies beside the catalog meanwhile.
bool isWriteProtected(const QString &path);
// Whether both are one catalog at different times, not two that had the same name one after the other.
bool isSameCatalog(const CatalogContents &a, const CatalogContents &b);
bool isSameState(const platform::FileId &a, const platform::FileId &b); // nobody has written in between
bool isUnchanged(const QString &path, const platform::FileId &file);
// The same, and looks into the file as well: two saves may have the same date where dates count seconds.
bool isAsStored(const QString &path, const StoredCatalog &stored);
