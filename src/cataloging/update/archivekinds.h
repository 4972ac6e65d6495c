#pragma once

#include "metadata/client/archiveprotocol.h"

struct ScanSource;

// As what a file of this name is opened in that run; None for most.
ArchiveKind caIsArchiveFile(QByteArrayView name, const ScanSource &source);
bool isSparseBundleName(QByteArrayView name); // the one kind that is a folder
const char *archiveLogLabel(ArchiveKind kind); // before its path in the log
