#pragma once

#include "helper/archives/archivereply.h"

// The archives that the program lsar reads for us.

ArchiveOutcome olderRarEnter(const QString &path, ArchiveReply &reply);
ArchiveOutcome stuffit5Enter(const QString &path, ArchiveReply &reply); // also the classic format
ArchiveOutcome stuffitDeluxeEnter(const QString &path, ArchiveReply &reply); // names, and nothing else
