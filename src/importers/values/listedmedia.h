#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "metadata/readers/readerresult.h"

// What other programs tell of a media file, in the form that our own readers give it. Where several of these
// have media information, the first counts.

struct ListedPicture {
    quint32 width = 0, height = 0;
    quint32 resolutionX = 0, resolutionY = 0; // dots per inch
    quint16 type = MediaType::Jpeg; // few tell which
};
void addListed(const ListedPicture &picture, ReaderResult &found);
void addListed(const mp3CompressedTags &song, ReaderResult &found);
void addListed(exifDataRecord exif, ReaderResult &found); // it need not tell its version

quint32 listedNumber(const QString &text); // 0 for what is none, or negative
quint16 listedShortNumber(const QString &text); // 65,535 at most
quint32 listedExifVersion(const QString &text); // "0220" or "2.2"; 0 for anything else
quint16 listedDuration(const QString &text); // seconds
void readListedTrack(const QString &text, mp3CompressedTags &song); // "3/12"
