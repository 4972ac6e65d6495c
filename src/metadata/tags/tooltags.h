#pragma once

#include "metadata/tags/phototags.h"

#include <QJsonObject>

// What exiftool says of a file, for formats that nothing else reads.
struct ToolTags {
    QVariantMap values; // by exiftool's own names; of a tag that several groups have, that of EXIF counts
    QString largestPreview; // group and name of the tag that holds it; null without one

    static ToolTags of(const QJsonObject &answer);
    PhotoTags photoTags() const; // in the words of the standards
};
ToolTags readToolTags(const QString &path);
