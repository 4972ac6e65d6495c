#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/results.h"

// Writes the whole change to the file or its sidecar, wherever the file's reader looks for it, or nothing at
// all. Any thread may call this. It waits for the disk, so use several threads for several files.
//
// It only checks that the file exists and is writable. Whether people may change the file is up to the model:
// to edit items of a catalog, call changeItem().
//
// If another program changes the file in the meantime, this starts again with its new content.
MetadataWritten writeMetadata(const QString &path, const MetadataChange &change);
// Returns Result::ChangedMeanwhile instead of starting again. By then, the name may belong to another photo.
MetadataWritten tryToWriteMetadata(const QString &path, const MetadataChange &change);

// Writes the values of a preset to an exported or imported file, which isn't in a catalog yet.
Result xmpWriteMultiple(const QString &path, const QString &preset);
