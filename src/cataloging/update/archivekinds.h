#pragma once

#include "metadata/client/archiveprotocol.h"

struct ScanSource;

// The kind of archive to open a file with this name as, according to the settings. None for most files.
ArchiveKind caIsArchiveFile(QByteArrayView name, const ScanSource &source);
bool isSparseBundleName(QByteArrayView name); // the only kind that is a folder
const char *archiveLogLabel(ArchiveKind kind); // written before its path in the log
