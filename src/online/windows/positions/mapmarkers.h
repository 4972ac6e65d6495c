#pragma once

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/itemref.h"
#include "catalog/records/exifrecord.h"

#include <functional>

// An item's position on the map.
struct MapViewMarker {
    ItemRef theItem;
    QString title;
    ExifPosition position;
    bool isMovable = false; // the file is available and can be changed
};

// What the map needs to know about the selected items.
struct MapMarkers {
    static constexpr qsizetype most = 4001;

    ItemList items; // including those without a position
    ItemsAsSeen seen;
    QList<MapViewMarker> markers; // for the items with a position, in the same order
    bool firstHasPosition = false;
    bool someTakePosition = false;
};

// Uses all cores. Can be called on any thread. Incomplete if `isWanted` returned false.
MapMarkers mapMarkersOf(const ItemList &items, const std::function<bool()> &isWanted);

bool takesPositionNow(const VextalItem &item); // checks the file if it is available
