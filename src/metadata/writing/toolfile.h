#pragma once

#include "metadata/xmp/xmpmeta.h"

#include <QHash>
#include <QStringList>

// What exiftool finds of those values in a media file that an edit may concern.
struct ToolFile {
    int error = 0; // a Result
    QString name = {}; // its path, with the suffix of what it holds
    QHash<QString, QStringList> tags = {}; // "IFD0:Artist" with its values; of EXIF the twins
    QByteArray iptc = {}; // the block as it stands there; of several the first one, which readers show
    bool hasOtherIptc = false; // further blocks that differ from it
    bool isMovie = false;
    bool hasXmp = false;
    XmpMeta xmp = {};
    QByteArray packet = {}; // the same as it stands there, unless it is in several pieces
    QString keepsToolkit = {}; // optionToKeepToolkit()

    static ToolFile read(const QString &path, const QStringList &tags = allTags()); // and its XMP
    static QStringList allTags();
    void lookBehindPicture(const QString &path); // for further IPTC, which read() passes over
    QString value(const QString &tag) const { return tags.value(tag).value(0); }
};
