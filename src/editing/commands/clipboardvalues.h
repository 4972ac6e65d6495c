#pragma once

#include "catalog/records/geotagtext.h"

#include <QDateTime>
#include <QString>

// Copies values of items to the clipboard. Each kind has its own type, and a text for other programs.
namespace ClipboardValues {
inline const QString Metadata = "com.kestrovel.tavrolind.XMPPreset"; // an XMP preset
inline const QString Annotations = "com.kestrovel.tavrolind.annotations"; // an XMP preset
inline const QString CaptureDate = "com.kestrovel.tavrolind.EXIFDate"; // such as 2020-01-31 12:00:00
inline const QString &Location = GeotagText::placeType; // this and the next are GeotagText
inline const QString Geotag = "com.kestrovel.tavrolind.GPSType";

void copy(const QString &type, const QString &value, const QString &asText);
bool has(const QString &type);
QString value(const QString &type); // null if the clipboard contains something else
std::optional<ExifPosition> geotag(); // also reads two numbers copied from another program
}
