#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"

#include <vector>

class XmpMeta;

// The number and size of a document's pages from its XMP.
struct xmpExtrasRecord {
    quint32 pages = 0;
    quint32 height = 0; // in pixels
    quint32 width = 0;
};

// Where to store the values of an XMP packet; each target may be null. XMP replaces values in the IPTC
// record, but only fills in missing ones in the EXIF record.
struct XmpTargets {
    iptcFullData *iptc = nullptr;
    exifDataRecord *exif = nullptr;
    ItemDetails *details = nullptr;
    QByteArray *thumbnail = nullptr; // an encoded picture
    xmpExtrasRecord *pages = nullptr;
    QString *content = nullptr; // text about tracks, ingredients and the like
    std::vector<XmpMeta> *sidecars = nullptr; // the first has priority
};

// Reads the sidecars that belong to the file and, if asked for, the file itself. Each source only adds what
// the previous ones lack. Returns 0, -2 if there is no XMP, or another error if it cannot be read. XMP inside
// a damaged file can crash the program, so let the helper read files that people didn't make with this
// program.
enum class EmbeddedXmp { Ignore, Read };
int catalogAddXMPDataFromPath(const QString &path, const XmpTargets &targets, EmbeddedXmp embedded);
int getProcessXMPDataFromMemory(QByteArrayView packet, const XmpTargets &targets);

// Where XMP comes from decides which IPTC values it replaces.
enum class XmpSource {
    Packet, // keeps the creator from IPTC
    Photo, // replaces the creator, too. If IPTC is newer, the toolkit has already copied it to the XMP
    Sidecar, // replaces IPTC values even with empty ones
};

// The individual steps of reading.
void xmpProcessRecord(const XmpMeta &meta, const XmpTargets &targets, XmpSource source = XmpSource::Packet);
void xmpReadIptc(const XmpMeta &meta, XmpSource source, iptcFullData &iptc);
void xmpReadDetails(const XmpMeta &meta, ItemDetails &details);
void xmpReadExif(const XmpMeta &meta, exifDataRecord &exif);
QString xmpContentText(const XmpMeta &meta);

// Documents store all keywords in one text, and each program uses a different separator.
QStringList documentKeywords(const QString &text);
