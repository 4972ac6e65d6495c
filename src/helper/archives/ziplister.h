#pragma once

#include "helper/archives/archivereply.h"

class InputFile;

// Also ZIP64, and with a program before it. What a Mac packs below "__MACOSX" is left out.
ArchiveOutcome zipEnter(InputFile &file, ArchiveReply &reply);
