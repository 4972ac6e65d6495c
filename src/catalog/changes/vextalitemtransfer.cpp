// Copying the metadata of an item to another one.
#include "catalog/items/realitem.h"

#include "catalog/changes/itemchange.h"
#include "catalog/records/geotagtext.h"

QVariantMap VextalItem::metaDataDictWithXMP(bool xmp, bool addEXIFDate, bool addGPS) const
{
    QVariantMap values;
    const RealItem real(*this);
    if (xmp && real.isItem() && hasIPTC())
        values.insert("mddXMPData", presetOfItem(*this, PresetFor::KeepingAsPreset));
    if (const QDateTime date = EXIFCrDate(); addEXIFDate && date.isValid())
        values.insert("mddEXIFDate", date);
    if (const std::optional<ExifPosition> position = geotag(); addGPS && position)
        values.insert("mddGPSGeoTag", GeotagText{.position = *position}.ofPosition());
    return values;
}

Result VextalItem::setBatchXMPAndMetadata(const QString &preset)
{
    return changeItem(*this, changeOfPreset(preset));
}

Result VextalItem::setMetaDataFromDict(const QVariantMap &values)
{
    ItemChange change = changeOfPreset(values.value("mddXMPData").toString());
    if (const QDateTime date = values.value("mddEXIFDate").toDateTime(); date.isValid())
        change.captureDate = date;
    const auto geotag = GeotagText::read(values.value("mddGPSGeoTag").toString());
    if (geotag && geotag->hasPosition()) {
        change.position = geotag->position;
        change.removesPosition = true; // so no altitude of the former place remains
    }
    return changeItem(*this, change);
}
