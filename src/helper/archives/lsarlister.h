#pragma once

#include "helper/archives/archivereply.h"

// List archives with the program lsar.

ArchiveOutcome olderRarEnter(const QString &path, ArchiveReply &reply);
ArchiveOutcome stuffit5Enter(const QString &path, ArchiveReply &reply); // also reads the classic format
ArchiveOutcome stuffitDeluxeEnter(const QString &path, ArchiveReply &reply); // only names
