#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "metadata/readers/readerresult.h"

// Convert what other programs know about a media file to the format of our own readers. If several of these
// have media information, the first one is used.

// The MediaType of a picture or video, because most programs list only its name. JPEG if its suffix is
// missing or unknown.
quint16 listedPictureType(const QString &fileName);

struct ListedPicture {
    quint32 width = 0, height = 0;
    quint32 resolutionX = 0, resolutionY = 0; // dots per inch
    quint16 type = MediaType::Jpeg;
};
void addListed(const ListedPicture &picture, ReaderResult &found);
void addListed(const mp3CompressedTags &song, ReaderResult &found);
void addListed(exifDataRecord exif, ReaderResult &found); // the record's version may be missing

quint32 listedNumber(const QString &text); // 0 if it isn't a number or is negative
quint16 listedShortNumber(const QString &text); // maximum 65,535
quint32 listedExifVersion(const QString &text); // "0220" or "2.2"; 0 for anything else
quint16 listedDuration(const QString &text); // in seconds
void readListedTrack(const QString &text, mp3CompressedTags &song); // "3/12"
