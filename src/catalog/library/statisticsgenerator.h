#pragma once

#include "catalog/contents/statistics.h"
#include "core/base/results.h"

// Result::NotFound when none are stored: they go when items come or go.
int dbGetCatalogStats(quint32 catalog, tmCatalogStatsRecord *record);
Result dbStoreCatalogStats(quint32 catalog, const tmCatalogStatsRecord &record);
// The stored ones, else they are counted and stored. A large catalog answers Result::Failed, is counted in
// the background, and announces Notify::StatisticsReady; then ask again. What is painted has any catalog
// counted that way. Main thread.
enum class Counting { OfSmallOnesAtOnce, InBackground };
Result dbCatalogGenerateStatistics(
    quint32 catalog, tmCatalogStatsRecord *record, Counting counting = Counting::OfSmallOnesAtOnce);
