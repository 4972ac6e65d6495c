#pragma once

#include "helper/archives/archivereply.h"

// Disk images are never mounted. disclister.h reads discs, and the program 7zz all other file systems.

// If there are several partitions, lists the first one with a file system.
ArchiveOutcome listDiskImage(const QString &path, const QString &workFolder, ArchiveReply &reply);
ArchiveOutcome unpackImageMembers(const QString &volume, const ArchiveOrder &order, ArchiveReply &reply);
