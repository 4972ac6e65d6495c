// The metadata of an item as it travels to another one.
#include "catalog/items/realitem.h"

#include "catalog/entries/metadataedits.h"

// Collects the metadata of an item in a map, with its XMP values as XML, its capture date and its
// geotag, each of which is added only if the caller asks for it and the item has it.
static QString geotagXml(const ExifPosition &position)
{
    const std::pair<const char *, double> values[] = {{"latitude", position.latitude},
        {"longitude", position.longitude}, {"direction", position.azimuth}, {"altitude", position.altitude}};
    QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMLGeoTag>\n";
    for (const auto &[element, value] : values) {
        // A value of 0 is left out, so a position on the equator has no latitude element. Others
        // are written with 14 decimals and a point, whatever the locale.
        if (value != 0)
            text += QString("<%1>%2</%1>\n").arg(element, QString::number(value, 'f', 14));
    }
    return text + "</XMLGeoTag>\n";
}

QVariantMap VextalItem::metaDataDictWithXMP(bool xmp, bool addEXIFDate, bool addGPS) const
{
    QVariantMap values;
    const RealItem real(*this);
    if (xmp && real.isItem() && hasIPTC())
        values.insert("mddXMPData", dbCopyCatItemXMPValuesAsXML(real.catID, real.catItemID));
    if (const QDateTime date = EXIFCrDate(); addEXIFDate && date.isValid())
        values.insert("mddEXIFDate", date);
    if (const std::optional<ExifPosition> position = geotag(); addGPS && position)
        values.insert("mddGPSGeoTag", geotagXml(*position));
    return values;
}
