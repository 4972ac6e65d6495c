#pragma once

#include "helper/archives/archivereply.h"

class InputFile;

// The archives that libarchive reads for us, from the first member to the last.

// Also a compressed one. Names that begin with "." are left out.
ArchiveOutcome tar2Enter(InputFile &file, ArchiveReply &reply);
ArchiveOutcome rar5Enter(InputFile &file, ArchiveReply &reply);
