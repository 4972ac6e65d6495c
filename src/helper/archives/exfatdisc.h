#pragma once

#include "helper/archives/disctree.h"

// Reads exFAT, the file system of large memory cards.
std::optional<DiscTree> readExfatVolume(DiscImage &disc, ArchiveReply &reply);
