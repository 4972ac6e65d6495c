#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"

class XmpMeta;

// Pages of a document, as its XMP tells them.
struct xmpExtrasRecord {
    quint32 pages = 0;
    quint32 height = 0; // in pixels
    quint32 width = 0;
};

// Where the values of an XMP packet go; each may be missing. In the IPTC record XMP replaces what is there,
// in the EXIF record it only fills what is empty.
struct XmpTargets {
    iptcFullData *iptc = nullptr;
    exifDataRecord *exif = nullptr;
    ItemDetails *details = nullptr;
    QByteArray *thumbnail = nullptr; // an encoded picture
    xmpExtrasRecord *pages = nullptr;
    QString *content = nullptr; // a text about tracks, ingredients and the like
};

// From the sidecars that belong to the file and, when wanted, the file itself: each adds what those before it
// lack. 0; -2 without XMP; another code for XMP that can't be read. The XMP inside a damaged file can end the
// program, so let the helper read that of files from outside.
enum class EmbeddedXmp { Ignore, Read };
int catalogAddXMPDataFromPath(const QString &path, const XmpTargets &targets, EmbeddedXmp embedded);
int getProcessXMPDataFromMemory(QByteArrayView packet, const XmpTargets &targets);

// XMP takes the place of what old IPTC said before.
enum class XmpSource {
    Packet, // but not of the creator
    Photo, // also of the creator: where IPTC is newer, the toolkit has already put it into the XMP
    Sidecar, // also where it is empty
};

// The steps of reading.
void xmpProcessRecord(const XmpMeta &meta, const XmpTargets &targets, XmpSource source = XmpSource::Packet);
void xmpReadIptc(const XmpMeta &meta, XmpSource source, iptcFullData &iptc);
void xmpReadDetails(const XmpMeta &meta, ItemDetails &details);
void xmpReadExif(const XmpMeta &meta, exifDataRecord &exif);
QString xmpContentText(const XmpMeta &meta);
