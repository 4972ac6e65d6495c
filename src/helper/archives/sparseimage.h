#pragma once

#include "helper/archives/archivereply.h"

class InputFile;

// A Mac's growing disk images keep only the bands that were written. These lay them into one plain file.
ArchiveOutcome layOutSparseImage(InputFile &image, const QString &target, ArchiveReply &reply);
ArchiveOutcome layOutSparseBundle(const QString &bundle, const QString &target, ArchiveReply &reply);
