/*
 * Gathers the positions of many items for the map, in several parts at once. Each part fills its
 * own MapMarkers, so the parts share no results and need no lock. They are joined in order
 * afterwards, which keeps the markers in the order of the items.
 */
#include "online/windows/positions/mapmarkers.h"

#include "catalog/items/asseen.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/placewriting.h"
#include "core/base/parallel.h"

bool takesPositionNow(const VextalItem &item)
{
    return takesGeotag(item) && item.isEditable() && !item.isWriteProtected();
}

MapMarkers mapMarkersOf(const ItemList &items, const std::function<bool()> &isWanted)
{
    std::vector<MapMarkers> ofParts(parallelParts(size_t(items.size())));
    runInStretches(size_t(items.size()), [&](size_t part, size_t begin, size_t end) {
        const ManyItemReads reads;
        MapMarkers &found = ofParts[part];
        for (size_t i = begin; i < end && isWanted(); ++i) {
            const ItemRef &item = items[qsizetype(i)];
            // A full part reads no more positions, but goes on until it has found an item that
            // takes one.
            const bool isFull = found.markers.size() == MapMarkers::most;
            if (isFull && found.someTakePosition)
                break;
            const std::optional<ExifPosition> position = isFull ? std::nullopt : item->geotag();
            // Without a position, an item matters just until the first taker is found, so skip the
            // check of its file after that.
            const bool takes = (position || !found.someTakePosition) && takesPositionNow(*item);
            found.someTakePosition = found.someTakePosition || takes;
            if (position)
                found.markers.append({item, item->name(), *position, takes && item->isOnlineNow()});
        }
    });
    MapMarkers all;
    for (MapMarkers &part : ofParts) {
        all.markers += std::move(part.markers);
        all.someTakePosition = all.someTakePosition || part.someTakePosition;
    }
    // Each part can hold 4001 markers, so two full parts would give 8002.
    all.markers.resize(std::min(all.markers.size(), MapMarkers::most));
    all.firstHasPosition = !items.isEmpty() && items.first()->hasGeotag();
    all.items = items;
    all.seen = asSeen(items);
    return all;
}
