#pragma once

#include "helper/archives/archivereply.h"

// Lists an archive or a disk image. Only directories are read, except in partitions and sparse images.
ArchiveOutcome listArchive(const QString &path, const ArchiveOrder &order, ArchiveReply &reply);
