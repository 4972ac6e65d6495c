#pragma once

#include <QString>

class VextalItem;

// The KML for an item with a GPS position. Its pictures are stored next to the document, in "thumbnails" and,
// if there are previews, in "images".
struct KmlPlacemark {
    QString picture; // the file name of both pictures
    bool hasPreview = false;
    bool hasMetadata = false;

    QString of(const VextalItem &item) const;
};

// Puts the placemarks into a KML document, in the given order.
QByteArray kmlDocument(const QString &name, const QStringList &placemarks);
