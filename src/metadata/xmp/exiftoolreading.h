#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"

// exiftool's XML: an element for each tag, named Group:Tag, binary values in Base64. Null without exiftool.
QString getEXIFToolMetaDataForFile(const QString &path);

// For camera movies and other files that only exiftool reads. What their XMP tells is in the records, too.
// Answers the largest preview as it stands in the file, null without one.
QByteArray processEXIFToolMetadataForFile(const QString &path, exifDataRecord *exif, iptcFullData *iptc,
    tmMediaInfo *mediaInfo, ItemDetails *details);

int exifToolGetCaptureDateMilliseconds(const QString &path); // 0 when the file does not tell
bool exifToolCanWrite(const QString &name);
