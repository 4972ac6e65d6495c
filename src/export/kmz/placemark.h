#pragma once

#include <QString>

class VextalItem;

// What the KML document says of an item with a position. Its pictures lie beside the document, under
// "thumbnails" and, where there are previews, under "images".
struct KmlPlacemark {
    QString picture; // the name of both pictures
    bool hasPreview = false;
    bool hasMetadata = false;

    QString of(const VextalItem &item) const;
};

// The document of that name with all placemarks, whose order is theirs.
QByteArray kmlDocument(const QString &name, const QStringList &placemarks);
