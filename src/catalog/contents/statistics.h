#pragma once

#include "catalog/contents/catalogcontents.h"

#include <QByteArray>
#include <optional>

// How many files of each kind a catalog holds and what they take (CatalogField::Statistics),
// little-endian: eight u32 counts, then eight u64 byte sums of the same groups.
struct tmCatalogStatsRecord {
    quint32 numApps = 0; // applications, backups and archives are never counted
    quint32 numSongs = 0;
    quint32 numVideos = 0;
    quint32 numPhotos = 0;
    quint32 numBackup = 0;
    quint32 numArchives = 0;
    quint32 numPDFs = 0;
    quint32 numOtherFiles = 0;
    quint64 sizeOfApps = 0;
    quint64 sizeOfSongs = 0;
    quint64 sizeOfVideos = 0;
    quint64 sizeOfPhotos = 0;
    quint64 sizeOfBackup = 0;
    quint64 sizeOfArchives = 0;
    quint64 sizeOfPDFs = 0;
    quint64 sizeOfOtherFiles = 0;

    QByteArray encode() const;
    static std::optional<tmCatalogStatsRecord> decode(QByteArrayView bytes);
    bool operator==(const tmCatalogStatsRecord &) const = default;
};

// Takes a while for large catalogs; any thread, on its own copy of the data.
tmCatalogStatsRecord countCatalogStatistics(const ItemData &data);
