#pragma once

#include "helper/archives/archivereply.h"

class InputFile;

// List archives with libarchive, from the first member to the last.

// The archive may be compressed. Names that begin with "." are left out.
ArchiveOutcome tar2Enter(InputFile &file, ArchiveReply &reply);
ArchiveOutcome rar5Enter(InputFile &file, ArchiveReply &reply);
