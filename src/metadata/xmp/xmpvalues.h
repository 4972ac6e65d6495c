#pragma once

#include "catalog/records/exifrecord.h"

// Convert XMP texts to the numbers that catalogs store.

PackedRational exifConvGetRationalFromString(const QString &text); // from "n/d"; 0 for anything else

// Reads 48,51,30N or 48,51.5N or 48.858N. If the letter is missing, the previous one is kept. Any other text
// changes nothing.
void xmpParseGPSCoordinate(const QString &text, ExifCoordinate *coordinate);

// `unit` is pixel, mm, inch, pica or point; returns 0 for any other.
quint32 xmpConvertUnitToPixel(double value, const QString &unit);
