#pragma once

#include "metadata/client/helperprotocol.h"

// The first header of an astronomer's FITS file, of which FFmpeg decodes the pixels: cards of 80 characters,
// up to one that says END.
//    KEYWORD = 12.5                 / a comment
//    KEYWORD = 'a text / with ''quotes'''
struct FitsHeader {
    struct Card {
        QString keyword; // in upper case
        QString value;
    };
    QList<Card> cards; // those that have a value

    static std::optional<FitsHeader> decode(QByteArrayView firstBytes); // empty: the first card has no value
    QString value(QStringView keyword) const; // of the last such card
};

// Size, thumbnail, the telescope and its place as EXIF, and the observation as a text. Without a header only
// the thumbnail.
cgSimpleResult fitsRecords(const QString &path, quint32 thumbSize);
