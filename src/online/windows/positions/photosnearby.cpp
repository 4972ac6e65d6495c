/*
 * Searches catalogs by their stored Exif data for photos near a position, drops those that can't
 * take the names, and hands the rest to pasteLocationInto() for writing.
 */
#include "online/windows/positions/photosnearby.h"

#include "catalog/changes/fieldsearch.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/geodistance.h"
#include "controls/dialogs/placewriting.h"
#include "core/feedback/alerts.h"
#include "online/windows/positions/positions.texts.h"

bool namePlaceOfPhotosNearby(const GeotagText &place, quint32 metres,
    const std::optional<std::vector<quint32>> &catalogs, const ItemRef &except)
{
    // Exif data that can't be decoded counts as not near.
    const auto isNear = [&](const QByteArrayView &exif) {
        const std::optional<exifDataRecord> photo = exifDataRecord::decodeNumbers(exif);
        return photo && gpsLocationIsNear(*photo, metres, place.position.latitude, place.position.longitude);
    };
    std::optional<ItemList> items = findItems(
        {Text::LookingForPhotosNearby, Text::ToFindPhotosNearby, {{ItemField::Exif, isNear}}, catalogs});
    // No list means that the search gave no result, so there is no message. An empty list means
    // that it ran and found nothing.
    if (!items)
        return false;
    items->removeIf(
        [&](const ItemRef &item) { return !holdsXmp(*item) || (except && item->sameItem(*except)); });
    if (items->isEmpty()) {
        displayMessage(Text::NoPhotosNearby(int(metres)));
        return false;
    }
    GeotagText names = place;
    // Without a position, only the names are passed on.
    names.position = {};
    return pasteLocationInto(*items, names,
        items->size() == 1 ? Text::WriteIntoPhotoNearby(items->first()->name())
                           : Text::WriteIntoPhotosNearby(quint64(items->size())));
}
