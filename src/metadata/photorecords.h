#pragma once

#include "catalog/exifrecord.h"
#include "catalog/iptcrecord.h"
#include "catalog/itemdetails.h"
#include "metadata/phototags.h"

// From the tags of a picture file to the records of a catalogue.
struct PhotoRecords {
    exifDataRecord exif;
    iptcFullData iptc;
    ItemDetails details;
};
void thumbCreateExifAndIPTCData(const PhotoTags &tags, PhotoRecords &records);
