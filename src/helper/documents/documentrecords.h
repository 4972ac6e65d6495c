#pragma once

#include "metadata/client/helperprotocol.h"
#include "metadata/xmp/xmpreading.h"

#include <QSizeF>
#include <QVariantMap>

// What the XMP of a document tells, whatever kind it is of.
struct DocumentXmp {
    iptcFullData iptc;
    QByteArray thumbnail; // JPEG; none when people want to see the page itself
    xmpExtrasRecord pages;
};
DocumentXmp readDocumentXmp(const QString &path, ItemDetails *details);

QVariantMap dictionaryInFile(const QString &path); // a property list; empty when the file is none

QString beginningOf(const QString &text, qsizetype characters); // never half a character
quint32 packedSize(QSizeF size); // width in the high half, height in the low one

// Part of what the client waits. So what has been read already still reaches it when a tool hangs.
int longestToolTime(); // in milliseconds
