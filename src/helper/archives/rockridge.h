#pragma once

#include "helper/archives/discextents.h"
#include "metadata/client/archiveprotocol.h"

#include <optional>

// What the Rock Ridge extension adds to a file or folder on an ISO 9660 disc: its real name, dates and more.
struct RockRidge {
    // `fields` follow the member's name in its folder. If they don't fit there, the rest is elsewhere.
    RockRidge(DiscImage &disc, QByteArray fields);

    QByteArray name; // empty if there is none
    std::optional<ArchiveEntry::Type> type;
    bool isSpecial = false; // a device, pipe or socket
    TMTime created = 0, modified = 0;
    // ISO 9660 has at most 8 levels of folders. Deeper ones are in a folder at the top, and their real
    // parents have a file with the sector of the folder.
    bool isMovedFolder = false;
    std::optional<quint32> movedFolder;
    std::optional<quint32> uncompressedSize; // of a file compressed by zisofs

private:
    void takeField(QByteArrayView kind, QByteArrayView data);
    void takeDates(QByteArrayView data);

    DiscExtents m_rest;
};

TMTime isoDate(QByteArrayView date); // 7 bytes
