#pragma once

#include "helper/archives/archivereply.h"

// What the descriptors of a disc announce. Many discs have several file systems with the same files.
struct DiscFormats {
    explicit DiscFormats(const QString &image);

    bool hasUdf = false;
    quint64 isoSize = 0; // 0: it has no ISO 9660
    bool hasJoliet = false; // names in Unicode, but of 64 letters at most
};

// ISO 9660, which libarchive reads with the long names of Rock Ridge. It fails on some discs, such as those
// that were written in several sessions. That is an UnknownFormat, of which nothing is listed: 7zz reads
// them.
ArchiveOutcome listIsoDisc(const QString &image, const DiscFormats &formats, ArchiveReply &reply);
ArchiveOutcome unpackIsoMembers(const QString &image, const ArchiveOrder &order, ArchiveReply &reply);
