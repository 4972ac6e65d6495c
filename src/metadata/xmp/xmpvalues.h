#pragma once

#include "catalog/records/exifrecord.h"

// From the texts of XMP values to the numbers of a catalogue.

PackedRational exifConvGetRationalFromString(const QString &text); // n/d; 0 for anything else

// 48,51,30N or 48,51.5N or 48.858N. Without a letter the old one stays; another text changes nothing.
void xmpParseGPSCoordinate(const QString &text, ExifCoordinate *coordinate);

// Units are pixel, mm, inch, pica and point; 0 for others.
quint32 xmpConvertUnitToPixel(double value, const QString &unit);
