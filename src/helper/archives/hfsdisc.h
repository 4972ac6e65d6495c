#pragma once

#include "helper/archives/disctree.h"

// Reads a volume of HFS, the file system of Macs before HFS+. On discs for both Macs and PCs, it is beside
// ISO 9660 and can have other files.
std::optional<DiscTree> readHfsVolume(DiscImage &disc, ArchiveReply &reply);
