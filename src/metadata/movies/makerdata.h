#pragma once

#include "metadata/movies/movierecords.h"

// Metadata that camera makers and programs store in videos in their own formats. Anything that cannot be read
// leaves the records unchanged.

// A location such as +48.8577+002.2950+035.000/ or, with minutes, +4851.46+00217.70/. Seconds are possible,
// too. If both coordinates are 0, the location is unknown.
struct Iso6709Place {
    double latitude = 0;
    double longitude = 0;
    std::optional<double> altitude; // meters
};
Iso6709Place avConvParseISO6709(const QString &text);

QString avProcessITunesPLIST(const QString &propertyList); // the credits; null if there are none
void miParseNikonNCDT(QByteArrayView data, exifDataRecord &exif);
void miAVReadMoreMP4Metadata(const QString &path, MovieRecords &records); // Sony's XML at the end of the file
// The XML of an MXF file, also from ARRI cameras.
void processSonyXML(const QString &xml, MovieRecords &records);
