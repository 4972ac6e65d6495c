#pragma once

#include "helper/archives/archivereply.h"

class InputFile;

// Also lists ZIP64 archives and self-extracting ones. The "__MACOSX" folder that a Mac adds is left out.
ArchiveOutcome zipEnter(InputFile &file, ArchiveReply &reply);
