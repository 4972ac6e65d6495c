#pragma once

#include "catalog/contents/catalogcontents.h"

#include <functional>
#include <map>
#include <optional>

// Catalogs store dates as a local clock shows them. Returns the difference in minutes between two readings of
// the same moment in two time zones, or 0 if time zones can't explain the difference.
qint32 zoneShiftBetween(TMTime before, TMTime now);

// Tells by how many minutes dates have changed because the computer is in another time zone now. Daylight
// saving time can make this different for each date, so the keys are the old dates. Empty if most items have
// kept their dates. `current` returns an old item as it is now, or nothing if it's gone.
using ZoneShifts = std::map<TMTime, qint32>;
using CurrentRecord = std::function<std::optional<ItemRecord>(const ItemRecord &before)>;
ZoneShifts zoneShifts(const ItemData &before, const CurrentRecord &current, quint64 sampleSize);

// If the time zone has changed since `before`, returns its items with the dates that the clock shows now.
// Also corrects `updated`, another date of that time.
std::optional<ItemData> inCurrentZone(const ItemData &before, const CurrentRecord &current, TMTime *updated);
