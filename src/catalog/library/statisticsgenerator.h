#pragma once

#include "catalog/contents/statistics.h"
#include "core/base/results.h"

// Returns Result::NotFound if none are stored. They are removed when items are added or deleted.
int dbGetCatalogStats(quint32 catalog, tmCatalogStatsRecord *record);
Result dbStoreCatalogStats(quint32 catalog, const tmCatalogStatsRecord &record);
// Returns the stored statistics, or counts and stores them. For a large catalog, this returns Result::Failed,
// counts in the background, and posts Notify::StatisticsReady; then call it again. Use Counting::InBackground
// while painting, so that no catalog is counted at once. Main thread.
enum class Counting { OfSmallOnesAtOnce, InBackground };
Result dbCatalogGenerateStatistics(
    quint32 catalog, tmCatalogStatsRecord *record, Counting counting = Counting::OfSmallOnesAtOnce);
