#pragma once

#include "metadata/xmp/xmpmeta.h"

#include <QHash>
#include <QStringList>

// The values in a media file that an edit may affect, as exiftool reads them.
struct ToolFile {
    int error = 0; // a Result
    QString name = {}; // the path, with a suffix that fits the content
    QHash<QString, QStringList> tags = {}; // by names such as "IFD0:Artist"
    QByteArray iptc = {}; // the block's exact bytes; if there are several, the first one, which readers show
    bool hasOtherIptc = false; // there are further, different blocks
    bool isMovie = false;
    bool hasXmp = false;
    XmpMeta xmp = {};
    QByteArray packet = {}; // exact bytes of the XMP; empty if it is split into several pieces
    QString keepsToolkit = {}; // optionToKeepToolkit()

    static ToolFile read(const QString &path, const QStringList &tags = allTags()); // reads the XMP as well
    static QStringList allTags();
    void lookBehindPicture(const QString &path); // finds further IPTC blocks, which read() doesn't look for
    QString value(const QString &tag) const { return tags.value(tag).value(0); }
};
