#pragma once

#include "catalog/records/exifrecord.h"

#include <QString>

// Where something is, as it travels between windows, through the clipboard and in stored values: a small text
// with the root <XMLGeoTag> and one element a line, whose values stand as they are. There are two forms of
// it, one for the names of a place and one for a position; both are read alike.
struct GeotagText {
    // What the form with names is called on the clipboard and when it is dragged.
    static inline const QString placeType = "com.kestrovel.tavrolind.XMPLocation";

    QString location; // null: not named
    QString city;
    QString state;
    QString country;
    ExifPosition position; // 0 is no value, here and in the text

    static std::optional<GeotagText> read(const QString &text); // empty without the root
    QString ofPlace() const; // with the latitude and longitude that it has
    QString ofPosition(bool withDeclaration = true) const; // null without one
    QString inDegrees() const; // "48.137154, 11.576124"; null without a position
    bool hasPosition() const { return position.latitude != 0 || position.longitude != 0; }
};
