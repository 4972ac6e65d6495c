#pragma once

#include "catalog/fileformat/catalogfile.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/results.h"

// The lists of a database when the program was last quit properly, so the next start doesn't need to open any
// catalog files. The file is deleted as soon as the program changes anything. Little-endian:
//    0  u32  0x6D36514C                  4  u32  version, 9200
//    8  u64  number of catalogs C       16  u64  number of catalog folders F
//   24  u32  next catalog ID + 1        28  u32  next folder ID + 1
//   32  u64  bytes of the path P        40  u64  bytes of the folder fields
//   48  u64  bytes of the catalog fields        56  u64  size of the file
//   64  P    database folder inside its volume, UTF-8
//       F folders (CachedFolder), then C catalogs (CachedCatalog), both in the order of their IDs
//       catalog fields, then folder fields: u32 ID, u32 length, u32 code, and the bytes, for each of them
struct QuickLaunchCache {
    static QString path();

    std::vector<dbCatFolderRecord> folders;
    quint32 nextFolderID = 0;
    struct CachedCatalog {
        CatalogHeader header;
        CatalogFields fields;
        platform::FileId file; // without the device, whose number can change with every start
    };
    std::vector<CachedCatalog> catalogs;
    quint32 nextCatalogID = 0;
    QString databasePath;

    static QuickLaunchCache ofLists();
    void fillLists() const;

    QByteArray encode() const;
    // Returns Result::Failed if the cache is damaged, Result::Missing if it belongs to another database
    // folder.
    static int decode(QByteArrayView bytes, const QString &databasePath, QuickLaunchCache *cache);
};

Result writeQuickLaunchCache();
int readQuickLaunchCache(); // replaces the lists, or doesn't change them at all
void removeQuickLaunchCacheFile();
