#pragma once

#include "catalog/items/itemref.h"

#include <QString>

struct KmzExport {
    QString path; // of the new file; an existing file is replaced once the new one is complete
    int previewSize = 320; // the longer side in pixels; 0 for no previews
    bool addsMetadata = true;
};

// Writes a KMZ file for Google Earth: a ZIP archive with a KML document that has a placemark for each
// cataloged item with a GPS position, including a picture and, if wanted, metadata. Uses stored thumbnails if
// the originals are offline. If people press Stop, the file has the placemarks finished so far. Returns true
// if the file was written, and reports errors. Call this on the main thread.
bool gpsExportToKMZ(const ItemList &items, const KmzExport &settings);
