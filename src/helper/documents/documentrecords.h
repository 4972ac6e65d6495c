#pragma once

#include "metadata/client/helperprotocol.h"
#include "metadata/xmp/xmpmeta.h"
#include "metadata/xmp/xmpreading.h"

#include <QSizeF>
#include <QVariantMap>

// The XMP of a document of any kind.
struct DocumentXmp {
    iptcFullData iptc;
    QByteArray thumbnail; // JPEG; empty if people prefer a picture of the page itself
    xmpExtrasRecord pages;
    std::vector<XmpMeta> sidecars; // already applied to `iptc`; the first has priority
};
DocumentXmp readDocumentXmp(const QString &path, ItemDetails *details);

QVariantMap dictionaryInFile(const QString &path); // reads a property list; empty if the file isn't one

QString beginningOf(const QString &text, qsizetype characters); // never cuts a character in half
quint32 packedSize(QSizeF size); // width in the upper 16 bits, height in the lower 16

// The time limit for a tool. It is shorter than the client's own limit, so that the client still gets
// everything else if a tool hangs.
int longestToolTime(); // in milliseconds
