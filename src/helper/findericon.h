#pragma once

#include "metadata/client/helperprotocol.h"

// Returns the custom icon of a file or folder from a Mac, or else an application's icon, as a thumbnail whose
// longer side is at most `size`. Empty if there is none.
std::optional<cgSimpleResult> finderIconRecords(const QString &path, quint32 size);
