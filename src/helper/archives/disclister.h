#pragma once

#include "helper/archives/archivereply.h"

// Discs with ISO 9660, UDF or both. Returns UnknownFormat if the image has neither.
ArchiveOutcome listDisc(const QString &image, ArchiveReply &reply);
ArchiveOutcome unpackDiscMembers(const QString &image, const ArchiveOrder &order, ArchiveReply &reply);
