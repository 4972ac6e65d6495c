#pragma once

#include "helper/archives/disctree.h"

// What ISO 9660 descriptors say about a session. Many discs have several lists of the same files.
struct IsoVolume {
    IsoVolume(DiscImage &disc, quint64 session);
    bool isAt(quint64 session) const
    {
        return size > 0 && top.content.size() > 0 && top.content.firstPlace() > session;
    }

    quint64 size = 0; // 0 if there is no ISO 9660 file system
    bool hasUdf = false; // UDF descriptors follow
    DiscMember top;
    // A list with Unicode names of at most 64 characters. It has no content if there is none.
    DiscMember jolietTop;
};

// With the long names of Rock Ridge, or else those of Joliet.
DiscTree readIsoVolume(DiscImage &disc, const IsoVolume &volume, ArchiveReply &reply);
