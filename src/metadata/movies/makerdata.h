#pragma once

#include "metadata/movies/movierecords.h"

// What the makers of cameras and programs put into films, each in a form of its own. What cannot be made out
// leaves the records as they are.

// +48.8577+002.2950+035.000/ or, with minutes, +4851.46+00217.70/, or with seconds too. 0 and 0: unknown.
struct Iso6709Place {
    double latitude = 0;
    double longitude = 0;
    std::optional<double> altitude; // metres
};
Iso6709Place avConvParseISO6709(const QString &text);

QString avProcessITunesPLIST(const QString &propertyList); // the credits; null without any
void miParseNikonNCDT(QByteArrayView data, exifDataRecord &exif);
void miAVReadMoreMP4Metadata(const QString &path, MovieRecords &records); // Sony's XML at the end of the file
void processSonyXML(const QString &xml, MovieRecords &records); // that of an MXF file, also ARRI's
