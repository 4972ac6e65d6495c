#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "metadata/tags/phototags.h"

struct cgSimpleResult;

// From the tags of a picture file to the records of a catalogue.
struct PhotoRecords {
    exifDataRecord exif;
    iptcFullData iptc;
    ItemDetails details;
};
void thumbCreateExifAndIPTCData(const PhotoTags &tags, PhotoRecords &records);
// For a photo of which nothing else tells when it was taken, XMP neither: so this comes last.
void fallBackOnDateOfLastEdit(const PhotoTags &tags, exifDataRecord &exif);
// For the reply of Glintwick: what the records only carry goes to the details.
void packRecords(PhotoRecords records, cgSimpleResult *result);
