#pragma once

#include "helper/archives/disctree.h"

#include <optional>

// Reads UDF, the file system of DVDs and Blu-rays, as far as revision 2.60. Each session of a disc can have a
// UDF volume, which lists the files of earlier sessions, too.
std::optional<DiscTree> readNewestUdfVolume(DiscImage &disc, quint64 lastSession, ArchiveReply &reply);
quint64 endOfUdfVolume(DiscImage &disc, quint64 session); // 0 if the session has none
