#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/results.h"
#include "metadata/writing/iptcedit.h"
#include "metadata/writing/tooledit.h"
#include "metadata/writing/toolfile.h"
#include "metadata/writing/xmpedit.h"
#include "metadata/writing/xmpplace.h"

// A file's metadata while a change is made to it: what the file says, and the edits made so far. Each kind of
// value has its own functions: texts in textedits.h, dates in dateedits.h, keywords in keywordedits.h, other
// lists in listedits.h, and what cameras write in exifedits.h.
struct EditedMetadata {
    EditedMetadata(const QString &file, const MetadataChange &metadataChange)
        : path(file)
        , change(metadataChange)
    {
    }
    EditedMetadata(const EditedMetadata &) = delete;

    Result read(XmpInside inside, const XmpPlace *onlyPlace);

    // What people see and replace: MetadataChange::seenLists, or `inFile` if they don't know the whole list.
    // Older catalogs have only plain keywords, and their other lists are empty.
    static QStringList seenList(const std::optional<QStringList> &seen, const QStringList &inFile);
    // The XMP with a value that may be missing in the sidecar.
    const XmpMeta &metaWith(bool (*hasValue)(const XmpMeta &)) const
    {
        return hasValue(meta) ? meta : file.xmp;
    }
    // Photoshop stores a checksum of the IPTC block with which XMP was last synchronized. If it matches, XMP
    // is up to date. If it doesn't, IPTC is newer. Without a checksum, programs prefer XMP.
    bool isIptcPreferred() const;
    // Whether Undo brings back a list from which everything had been removed.
    bool bringsBack(const QString &list) const { return change.listsInFile.value(list).bringsListBack(); }
    // Undo gives each list its own words back. What people had added also disappears from lists to which
    // other programs have copied it since.
    ListChange changeOf(const QString &list, const ListChange &usual) const;

    void setIptc(const char *tag, const QString &text);
    void editDigest(); // after all edits of IPTC

    const QString path;
    const MetadataChange &change;
    ToolFile file;
    XmpPlace place;
    XmpMeta meta; // the XMP that is being edited
    QStringList removals; // of empty texts. A new sidecar with them would hide the title of a PDF
    std::optional<XmpEdit> xmp;
    std::optional<IptcEdit> iptc;
    bool isOnlyInXmp = false; // IPTC has a different value or only part of the new one
    ToolEdit tags{file};
    MetadataWritten written;
};
