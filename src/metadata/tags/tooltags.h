#pragma once

#include "metadata/tags/phototags.h"

#include <QJsonObject>

// exiftool's tags of a file, for formats that nothing else can read.
struct ToolTags {
    QVariantMap values; // by exiftool's own names; if several groups have a tag, the EXIF one counts
    QString largestPreview; // group and name of the tag with the largest preview; null if there is none

    static ToolTags of(const QJsonObject &answer);
    PhotoTags photoTags() const; // converted to the standard tag names
};
ToolTags readToolTags(const QString &path);
