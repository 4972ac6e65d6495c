#pragma once

#include "catalog/records/id3record.h"
#include "metadata/client/moviefacts.h"
#include "metadata/tags/photorecords.h"
#include "metadata/xmp/xmpreading.h"

// All that has been found out about one film so far.
struct MovieRecords : PhotoRecords {
    MovieFacts facts;
    int wholeFrameRate = 0; // each way of reading rounds differently
    mp3CompressedTags tags;
    QString content; // what XMP says of tracks and ingredients
    QByteArray cover; // a picture file

    XmpTargets xmpTargets()
    {
        return {.iptc = &iptc, .exif = &exif, .details = &details, .content = &content};
    }
    void addUserComment(const QString &label, const QString &value); // a line, when there is a value
    void setBitRate(double kilobits);
};

// Without the still. Media information, of this type, only for a film whose size is known.
void packMovieRecords(MovieRecords records, quint16 type, cgSimpleResult *result);

// Gives a record the values that it lacks and the other one has.
void completeExif(exifDataRecord &exif, const exifDataRecord &other);
void setCaptureDate(exifDataRecord &exif, const QString &text); // as exifParseLongDateAndTime() reads it
QString inLocalTime(const QString &date); // unchanged unless it ends with "Z", which stands for UTC
quint16 isoSpeedOf(const QString &text);
quint32 codecCode(QByteArrayView name); // of its first four characters, filled up with blanks
