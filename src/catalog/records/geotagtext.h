#pragma once

#include "catalog/records/exifrecord.h"

#include <QString>

// A place or position as text, for drags, the clipboard and stored values. Its root is <XMLGeoTag>, followed
// by one element per line. Values aren't escaped. There are two forms, one with the names of a place and one
// with a position. read() accepts both.
struct GeotagText {
    // The type of the form with names on the clipboard and in drags.
    static inline const QString placeType = "com.kestrovel.tavrolind.XMPLocation";

    QString location; // null if unknown, as the other names
    QString city;
    QString state;
    QString country;
    ExifPosition position; // 0 means "no value", here and in the text

    static std::optional<GeotagText> read(const QString &text); // empty if the text has no such root
    QString ofPlace() const; // includes the latitude and longitude, if known
    QString ofPosition(bool withDeclaration = true) const; // null if there is no position
    QString inDegrees() const; // "48.137154, 11.576124"; null if there is no position
    bool hasPosition() const { return position.latitude != 0 || position.longitude != 0; }
};
