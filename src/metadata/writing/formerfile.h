#pragma once

#include "catalog/records/metadatachange.h"

#include <QString>
#include <optional>

// Undo restores people's files byte for byte, whichever tool has changed them. A FormerFile has only the
// bytes that a change has removed. All others come from the current file, which must not have changed since.

// Call this before the changed copy replaces the file. If the two have too little in common or are huge, no
// difference is stored, and Undo writes the individual values back instead.
FormerFile rememberFile(const QString &file, const QString &changedCopy);
FormerFile rememberNewFile(const QString &file); // for a file that the change has created, so Undo deletes it

// Restores the former files in the folder of this media file, and remembers what they replace (for Redo).
// Returns nothing if one of the files has changed since, or if no difference was stored.
std::optional<MetadataWritten> bringFilesBack(const QString &mediaFile, const QList<FormerFile> &former);
