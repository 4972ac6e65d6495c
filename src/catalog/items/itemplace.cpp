/*
 * Collects an item's four IPTC place texts and its geotag; without a geotag, the position is a
 * default-constructed ExifPosition.
 */
#include "catalog/items/itemplace.h"

#include "catalog/items/vextalitem.h"

GeotagText placeOfItem(const VextalItem &item)
{
    return {.location = item.iptcStringForType(IptcText::SubLocation),
        .city = item.iptcStringForType(IptcText::City),
        .state = item.iptcStringForType(IptcText::State),
        .country = item.iptcStringForType(IptcText::Country),
        .position = item.geotag().value_or(ExifPosition())};
}
