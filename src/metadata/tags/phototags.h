#pragma once

#include <QSize>
#include <QString>
#include <QVariantMap>

// What a picture file says about itself in EXIF and IPTC, by the names the tags have in those standards.
// Rational numbers are doubles, several values a list, texts decoded.
struct PhotoTags {
    QVariantMap tiff; // Make, Orientation, DateTime ...
    QVariantMap exif; // FNumber, DateTimeOriginal ...
    QVariantMap gps; // GPSLatitude ...
    QVariantMap iptc; // Caption, Keywords ...; what may be repeated is a list
    QVariantMap maker; // Nikon3.ShutterCount, Canon.LensModel ...: maker's group and tag
    QByteArray xmpPacket;
    QByteArray iccProfile;
    QByteArray thumbnail; // JPEG, as the camera held it
    QSize size; // of the picture as it is stored

    int orientation() const; // 1 to 8, as EXIF counts: 1 stands upright
};

// Empty tags for a file that has none, or that cannot be read. By its path, exiftool reads what Exiv2 can't.
PhotoTags readPhotoTags(const QString &path);
PhotoTags readPhotoTags(const QByteArray &file);

// Texts that do not say how they are encoded.
QString textOfUnknownEncoding(QByteArrayView bytes);
QString trimmedText(QByteArrayView bytes); // up to the first zero byte, without blanks around it
