#pragma once

#include "helper/archives/archivereply.h"

// Lists an archive or disk image of the order's kind. Only directories are read, but for partitions and
// sparse images.
ArchiveOutcome listArchive(const QString &path, const ArchiveOrder &order, ArchiveReply &reply);
