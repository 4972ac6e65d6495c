#pragma once

#include "catalog/records/metadatachange.h"

// Puts all of it into the file or its sidecar, where the file's reader looks, or nothing. Any thread; it
// waits for the disk, so several files are better written by several threads.
//
// It asks only whether the file is there and may be written. Whether people may change it is the model's
// business: whoever edits catalogued items uses changeItem().
MetadataWritten writeMetadata(const QString &path, const MetadataChange &change);
