#pragma once

#include "helper/archives/archivereply.h"

// The file systems that a disc's descriptors announce. Many discs have several with the same files.
struct DiscFormats {
    explicit DiscFormats(const QString &image);

    bool hasUdf = false;
    quint64 isoSize = 0; // 0 if there is no ISO 9660 file system
    bool hasJoliet = false; // Unicode names, but with at most 64 characters
    // If the disc was written in several sessions, the descriptors of the last one, which lists all files.
    // They must replace the first ones, which list only the files of the first session.
    QByteArray lastDescriptors;
    bool usesRockRidge = true; // otherwise, names come from Joliet or are even shorter

private:
    void takeDescriptors(const QByteArray &descriptors, quint64 start);
};

// Read ISO 9660 with libarchive, including the long names of Rock Ridge. libarchive fails on some discs.
// listIsoDisc() then returns UnknownFormat and lists nothing, and 7zz reads the disc instead, but only its
// first session.
ArchiveOutcome listIsoDisc(const QString &image, DiscFormats formats, ArchiveReply &reply);
ArchiveOutcome unpackIsoMembers(const QString &image, const ArchiveOrder &order, ArchiveReply &reply);
