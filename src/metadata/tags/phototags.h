#pragma once

#include <QSize>
#include <QString>
#include <QVariantMap>

// The EXIF and IPTC metadata of a picture file, by the standard tag names. Rational numbers are doubles,
// multiple values are lists, and texts are decoded.
struct PhotoTags {
    QVariantMap tiff; // Make, Orientation, DateTime ...
    QVariantMap exif; // FNumber, DateTimeOriginal ...
    QVariantMap gps; // GPSLatitude ...
    QVariantMap iptc; // Caption, Keywords ...; tags that can be repeated are lists
    QVariantMap maker; // group and tag, such as Nikon3.ShutterCount or Canon.LensModel
    QByteArray xmpPacket;
    QByteArray iccProfile;
    QByteArray thumbnail; // JPEG, not rotated
    QSize size; // as stored, before rotation

    int orientation() const; // 1 to 8 as in EXIF; 1 is upright
};

// Returns empty tags if the file has none or cannot be read. When given a path, exiftool reads EXIF data that
// Exiv2 can't.
PhotoTags readPhotoTags(const QString &path);
PhotoTags readPhotoTags(const QByteArray &file);

// Decodes a text up to its first zero byte, without leading and trailing spaces.
QString trimmedText(QByteArrayView bytes);
