#pragma once

#include "helper/archives/archivereply.h"

class InputFile;

// A Mac's sparse disk images store only the bands that have been written. These functions combine the bands
// into one plain file.
ArchiveOutcome layOutSparseImage(InputFile &image, const QString &target, ArchiveReply &reply);
ArchiveOutcome layOutSparseBundle(const QString &bundle, const QString &target, ArchiveReply &reply);
