#pragma once

#include "catalog/contents/catalogcontents.h"

#include <functional>
#include <optional>

// Catalogs store dates as a local clock shows them. Returns the difference in minutes between two readings of
// the same moment in two time zones, or 0 if time zones can't explain the difference.
qint32 zoneShiftBetween(TMTime before, TMTime now);

// If the time zone has changed since `before`, returns its items with the dates that the clock shows now.
// `counterpart` returns the item that is most likely the old one, or 0. Also corrects `updated`, another date
// of that time.
std::optional<ItemData> inCurrentZone(const ItemData &before, const ItemData &now,
    const std::function<quint32(quint32 oldItem)> &counterpart, TMTime *updated);
