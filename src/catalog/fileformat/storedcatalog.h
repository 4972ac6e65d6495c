#pragma once

#include "catalog/fileformat/catalogfile.h"

// What a catalog file contained when this program last read or saved it. Anything that differs from this in
// memory is an unsaved change.
struct StoredCatalog {
    platform::FileId file; // empty if there is no file yet
    QByteArray headerBytes;
    QByteArray saveMark; // the file's last bytes
    CatalogHeader header;
    CatalogContents contents;
    // Whether the sections in the file are identical to those in memory. If not, the next save writes them
    // completely.
    bool itemsAsInMemory = false;
    bool namesAsInMemory = false;
    bool repaired = false; // save the file even if nothing changes

    bool exists() const { return file.inode != 0; }
};

// Reads a file with or without its items. Returns Result::Failed if it isn't a catalog, Result::DamagedChain
// if its sections can't be right, and Result::NewerVersion if only a newer version can read them. The caller
// must have taken the catalog's SideFile.
int readStoredCatalog(const QString &path, bool withItems, StoredCatalog *stored);
// The same for all other callers. Returns Result::Busy if somebody is changing the file; readOnceSaved()
// tries again.
int readSettledCatalog(const QString &path, bool withItems, StoredCatalog *stored);
// Opens the file for writing, but only if it's still the one that `stored` was read from. Returns
// Result::FileNotFound for a link, and Result::Busy if another file has replaced it. Some places don't allow
// changing existing files, such as servers mounted by GNOME. There, it's opened for reading only.
Result openStoredCatalog(const QString &path, const StoredCatalog &stored, int *file);

// Whether reading failed because of the file's contents, not because it couldn't be accessed.
bool isDamage(int result);

// Also true if the folder is write-protected, because every save creates a file beside the catalog.
bool isWriteProtected(const QString &path);
// Whether these are two versions of the same catalog, not two catalogs that had the same name at different
// times.
bool isSameCatalog(const CatalogContents &a, const CatalogContents &b);
// True if nobody has written to the file in between.
bool isSameState(const platform::FileId &a, const platform::FileId &b);
bool isUnchanged(const QString &path, const platform::FileId &file);
// The same, but also compares the file's contents, because two saves can have the same date if the file
// system stores only seconds.
bool isAsStored(const QString &path, const StoredCatalog &stored);
