#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/request/settings.h"

class Progress;

// What a run has found. Nothing of it is in the database yet.
struct ScanResult {
    int result = 0; // with Result::Cancelled the catalogue holds what was found until then
    NewCatalog catalog;
    flexDynArray catalogSets; // by item ID: the album groups that its metadata names, one a line
    CatalogContents previous; // of an update: the catalogue as it was when the run began
    int thumbnailError = 0;
    QStringList leftOut; // see FolderWalk
    QString endedAt; // see FolderWalk
    quint64 unreadArchives = 0;
    std::vector<quint32> emptied; // see FolderWalk
};

// The long part of a run, for a thread of its own. No helper process outlives it.
ScanResult scanSource(const catSettingsBlock &request, Progress &progress);

// What an update starts from: the catalogue as it is now. `blocks` can then take over its thumbnails,
// whatever happens to its file.
int readPreviousVersion(Catalog &catalog, CatalogContents *previous, BLOBWriterRef &blocks);
