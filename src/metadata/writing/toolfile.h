#pragma once

#include "metadata/xmp/xmpmeta.h"

#include <QHash>
#include <QStringList>

// What exiftool finds of those values in a media file that an edit may concern.
struct ToolFile {
    int error = 0; // a Result
    QHash<QString, QStringList> tags = {}; // "IPTC:Keywords" with its values; IPTC, and of EXIF the twins
    bool isMovie = false;
    bool hasLatinIptc = false; // its texts are no UTF-8, and it does not say so
    bool hasXmp = false;
    XmpMeta xmp = {};
    QByteArray packet = {}; // the same as it stands there, unless it is in several pieces

    static ToolFile read(const QString &path, const QStringList &tags = allTags()); // and its XMP
    static QStringList allTags();
    QString value(const QString &tag) const { return tags.value(tag).value(0); }
};
