#pragma once

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/itemref.h"
#include "catalog/records/exifrecord.h"

#include <functional>

// An item at its place on the map.
struct MapViewMarker {
    ItemRef theItem;
    QString title;
    ExifPosition position;
    bool isMovable = false; // its file is at hand and may be changed
};

// What a map has to know of the selected items.
struct MapMarkers {
    static constexpr qsizetype most = 4001;

    ItemList items; // all of them
    ItemsAsSeen seen;
    QList<MapViewMarker> markers; // of those with a position, in their order
    bool firstHasPosition = false;
    bool someTakePosition = false;
};

// On all cores; any thread. Half of it by the time that nobody wants it any more.
MapMarkers mapMarkersOf(const ItemList &items, const std::function<bool()> &isWanted);

bool takesPositionNow(const VextalItem &item); // looks at the file, while that is at hand
