#pragma once

#include "catalog/contents/catalogcontents.h"

#include <QByteArray>
#include <optional>

// The number and total size of a catalog's files by kind (CatalogField::Statistics), little-endian: eight u32
// numbers, then eight u64 sizes in the same order.
struct tmCatalogStatsRecord {
    quint32 numApps = 0; // applications, backups and archives aren't counted and stay 0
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

// Slow for large catalogs. Any thread can call this with its own copy of the data.
tmCatalogStatsRecord countCatalogStatistics(const ItemData &data);
