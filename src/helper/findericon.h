#pragma once

#include "metadata/client/helperprotocol.h"

// The icon that people gave a file or folder on a Mac, or else that of an application, as a thumbnail with
// the longer side at most that long. Empty when none is stored.
std::optional<cgSimpleResult> finderIconRecords(const QString &path, quint32 size);
