#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/request/settings.h"
#include "cataloging/update/valueditems.h"

class Progress;

// The results of cataloging, before anything is in the database.
struct ScanResult {
    int result = 0; // after Result::Cancelled, the catalog has what was found until then
    NewCatalog catalog;
    flexDynArray catalogSets; // by item ID: the album groups in its metadata, one on each line
    CatalogContents previous; // for an update: the catalog as it was at the beginning
    bool isOldCatalogUnread = false; // the result says why the catalog to be updated couldn't be read
    int thumbnailError = 0;
    QString volumePath; // where its volume is mounted; null if it no longer is
    QStringList leftOut; // see FolderWalk
    QString endedAt; // see FolderWalk
    quint64 unreadArchives = 0;
    MissedItems missed; // see FolderWalk, like the others below
    QStringList elsewhere;
    QStringList lostTexts; // names of files whose texts only the catalog still has; see KnownTexts::follow()
    bool foundOnlyOthers = false;
    quint64 missingOnOlderDisk = 0;
    // For an update: the new IDs of items that couldn't keep theirs. Only if `knowsAllFormer` is set, all
    // other missing items are certainly gone.
    QHash<quint32, quint32> changedIDs;
    bool knowsAllFormer = false;
};

// Catalogs a volume or folder. Takes long, so call it on a background thread. When it returns, its helper
// processes have ended.
ScanResult scanSource(const catSettingsBlock &request, Progress &progress);

// Copies the catalog that is to be updated. Afterwards, `blocks` can take over its thumbnails, even if its
// file is replaced.
int readPreviousVersion(Catalog &catalog, CatalogContents *previous, BLOBWriterRef &blocks);
