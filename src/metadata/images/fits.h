#pragma once

#include "metadata/client/helperprotocol.h"

// The first header of an astronomical FITS file: cards of 80 characters, up to one that says END. FFmpeg
// decodes the pixels.
//    KEYWORD = 12.5                 / a comment
//    KEYWORD = 'a text / with ''quotes'''
struct FitsHeader {
    struct Card {
        QString keyword; // in uppercase
        QString value;
    };
    QList<Card> cards; // only cards with a value

    // Empty if the first card has no value.
    static std::optional<FitsHeader> decode(QByteArrayView firstBytes);
    QString value(QStringView keyword) const; // the value of the last card with this keyword
};

// Reads the size, a thumbnail, the telescope and its location as EXIF, and details of the observation as
// text. If there is no header, only the thumbnail.
cgSimpleResult fitsRecords(const QString &path, quint32 thumbSize);
