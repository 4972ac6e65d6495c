#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "metadata/tags/phototags.h"

struct cgSimpleResult;

// Converts the tags of a picture file to a catalog's records.
struct PhotoRecords {
    exifDataRecord exif;
    iptcFullData iptc;
    ItemDetails details;
};
void thumbCreateExifAndIPTCData(const PhotoTags &tags, PhotoRecords &records);
// If neither the tags nor XMP say when the photo was taken, uses the date of its scan, or else that of the
// last edit. So call this last.
void fallBackOnDateOfLastEdit(const PhotoTags &tags, exifDataRecord &exif);
// Packs the records for Glintwick's reply. Values that aren't stored in the records themselves go to the
// details.
void packRecords(PhotoRecords records, cgSimpleResult *result);
