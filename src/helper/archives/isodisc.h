#pragma once

#include "helper/archives/archivereply.h"

// The file systems that a disc's descriptors announce. Many discs have several with the same files.
struct DiscFormats {
    explicit DiscFormats(const QString &image);

    bool hasUdf = false;
    quint64 isoSize = 0; // 0 if there is no ISO 9660 file system
    bool hasJoliet = false; // Unicode names, but with at most 64 characters
};

// Read ISO 9660 with libarchive, including the long names of Rock Ridge. libarchive fails on some discs, such
// as those written in several sessions. listIsoDisc() then returns UnknownFormat and lists nothing, and 7zz
// reads the disc instead.
ArchiveOutcome listIsoDisc(const QString &image, const DiscFormats &formats, ArchiveReply &reply);
ArchiveOutcome unpackIsoMembers(const QString &image, const ArchiveOrder &order, ArchiveReply &reply);
