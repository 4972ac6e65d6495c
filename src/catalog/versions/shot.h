#pragma once

#include "catalog/versions/thumbnails.h"

#include <QSize>
#include <array>

// What a catalog knows about the picture or sound in a file. It tells the photos of a burst apart, which can
// have the same size and dates, and most of it survives when people edit the file. 0 is unknown.
struct Shot {
    quint64 captured = 0; // with seconds
    TMTime taken = 0; // the same without seconds, but also known for all films
    std::array<double, 4> exposure = {};
    quint64 format = 0; // kind of file, width and height
    QSize size = {0, 0}; // of a photo, in pixels
    bool isPhoto = false;
    quint16 length = 0; // seconds of a song or video, pages of a document, bit depth of a photo
    quint64 thumbnail = 0; // its size, which is hardly ever the same for two different photos
    quint32 thumbnailChecksum = 0; // only known if the size left a doubt; see ComparedItem::readThumbnail()
    quint32 sound = 0; // kind and duration of a song, which stay the same when its tags are edited
    QByteArray title; // of the song
    quint32 bitRate = 0; // of a film's pictures, in kbit/s
    quint32 content = 0; // checksum of a song or PDF, because different ones can have the same cover
    bool wasMissing = false; // already at the last update, so a new file is another one

    static Shot of(const ItemData &data, quint32 item, quint64 thumbnail);
    bool hasKindOf(const Shot &other) const { return format && format >> 32 == other.format >> 32; }
    bool hasDateOf(const Shot &other) const { return captured && captured == other.captured; }
    bool hasContentOf(const Shot &other) const { return checksumsMatch(content, other.content); }
    bool hasSoundOf(const Shot &other) const { return sound && sound == other.sound && hasContentOf(other); }
    bool hasPicture() const { return isPhoto && thumbnail; }
    bool hasExposure() const { return exposure != decltype(exposure)(); }
    bool hasExposureOf(const Shot &other) const; // or it's unknown
    bool hasThumbnailOf(const Shot &other) const;
};

bool showTheSame(const Shot &a, const Shot &b);
bool haveDifferentDates(const Shot &a, const Shot &b); // false if one is unknown
