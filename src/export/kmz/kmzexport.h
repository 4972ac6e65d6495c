#pragma once

#include "catalog/items/itemref.h"

#include <QString>

struct KmzExport {
    QString path; // of the new file, which replaces an older one when it is whole
    int previewSize = 320; // of the longer side; 0: no previews
    bool addsMetadata = true;
};

// Writes a file for Google Earth: a ZIP archive with a KML document, and in it a placemark for each item that
// lies in a catalogue and has a position, with a picture and what is known of it. Where the medium is away,
// the stored thumbnails serve. After Stop the file has those that were ready. True when it was written;
// people are told of failures. Main thread.
bool gpsExportToKMZ(const ItemList &items, const KmzExport &settings);
