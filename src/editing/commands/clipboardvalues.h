#pragma once

#include "catalog/records/geotagtext.h"

#include <QDateTime>
#include <QString>

// Values of items on the clipboard: each kind under a type of its own, and as a text for other programs.
namespace ClipboardValues {
inline const QString Metadata = "com.kestrovel.tavrolind.XMPPreset"; // a preset
inline const QString Annotations = "com.kestrovel.tavrolind.annotations"; // a preset too
inline const QString CaptureDate = "com.kestrovel.tavrolind.EXIFDate"; // 2020-01-31 12:00:00
inline const QString &Location = GeotagText::placeType; // a GeotagText, as the next one
inline const QString Geotag = "com.kestrovel.tavrolind.GPSType";

void copy(const QString &type, const QString &value, const QString &asText);
bool has(const QString &type);
QString value(const QString &type); // null when the clipboard holds something else
std::optional<ExifPosition> geotag(); // also two numbers that another program wrote
}
