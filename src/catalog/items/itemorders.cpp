/*
 * Holds the fixed table of export orders, pairing each title with the name of the getter whose
 * values are compared.
 */
#include "catalog/items/itemorders.h"

#include "catalog/records/fields.texts.h"
#include "core/text/common.texts.h"

std::span<const ItemOrder> itemOrders()
{
    // Static, because the returned span refers to this array and doesn't copy it.
    static constexpr ItemOrder orders[] = {
        {Text::Name, "name"},
        {Text::Size, "size"},
        {Text::Created, "creationDate"},
        {Text::Modified, "modificationDate"},
        {Text::Path, "fullItemPath"},
        {Text::Kind, "filekind"},
        {Text::Rating, "starRatingString"},
        {Text::Comment, "comment"},
        {Text::Label, "label"},
        {Text::CaptureDate, "EXIFCrDate"},
        {Text::Duration, "mediaDuration"},
    };
    return orders;
}
