#pragma once

#include "catalog/records/id3record.h"
#include "metadata/client/moviefacts.h"
#include "metadata/tags/photorecords.h"
#include "metadata/xmp/xmpreading.h"

// Everything found out about one video so far.
struct MovieRecords : PhotoRecords {
    MovieFacts facts;
    int wholeFrameRate = 0; // each way of reading a video rounds differently
    mp3CompressedTags tags;
    QString content; // tracks and ingredients listed in XMP
    QByteArray cover; // a picture file

    XmpTargets xmpTargets()
    {
        return {.iptc = &iptc, .exif = &exif, .details = &details, .content = &content};
    }
    void addUserComment(const QString &label, const QString &value); // adds a line if `value` isn't empty
    void setBitRate(double kilobits);
};

// Packs everything except the still frame. The result has media information, of this type, only if the
// video's size is known.
void packMovieRecords(MovieRecords records, quint16 type, cgSimpleResult *result);

// Fills in values that are missing in `exif` from `other`.
void completeExif(exifDataRecord &exif, const exifDataRecord &other);
// `text` is in a format that exifParseLongDateAndTime() reads.
void setCaptureDate(exifDataRecord &exif, const QString &text);
QString inLocalTime(const QString &date); // unchanged unless the date ends with "Z" (UTC)
quint16 isoSpeedOf(const QString &text);
quint32 codecCode(QByteArrayView name); // of the name's first four characters, padded with spaces
