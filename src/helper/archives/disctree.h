#pragma once

#include "core/base/bytes.h"
#include "helper/archives/archivereply.h"
#include "helper/archives/discextents.h"

// A file, folder or link on a disc.
struct DiscMember {
    ArchiveEntry entry;
    DiscExtents content; // of a folder: the list of its members
    bool isCompressed = false; // by zisofs
};

// What one file system of a disc has. `isWhole` is false if a part of it can't be read.
struct DiscTree {
    std::vector<DiscMember> members;
    bool isWhole = true;
    bool hasRockRidge = false; // and so names of any length
    bool hasShortNames = false; // those of ISO 9660 without extensions

    // Reads all folders, from the top folder down. `readFolder` adds the folder's members, named by
    // nameMember(), and returns whether the folder itself is one that people made.
    using ReadFolder = std::function<bool(const DiscMember &folder, std::vector<DiscMember> &members)>;
    void readFolders(
        const DiscImage &disc, DiscMember top, const ReadFolder &readFolder, ArchiveReply &reply);
};

// Completes the path. Returns false for names that no file can have.
bool nameMember(DiscMember &member, const DiscMember &folder, QByteArray name);

// For numbers at a known place.
ByteReader readerAt(
    QByteArrayView bytes, qsizetype position, ByteReader::Order order = ByteReader::LittleEndian);
