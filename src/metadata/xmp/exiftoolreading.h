#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"

// Returns exiftool's XML: one element per tag, named Group:Tag, with binary values in Base64. Null if
// exiftool is missing.
QString getEXIFToolMetaDataForFile(const QString &path);

// For camera videos and other files that only exiftool can read. The records also get the file's XMP. Returns
// the largest preview as stored in the file, or null if there is none.
QByteArray processEXIFToolMetadataForFile(const QString &path, exifDataRecord *exif, iptcFullData *iptc,
    tmMediaInfo *mediaInfo, ItemDetails *details);

int exifToolGetCaptureDateMilliseconds(const QString &path); // 0 if unknown
bool exifToolCanWrite(const QString &name);
