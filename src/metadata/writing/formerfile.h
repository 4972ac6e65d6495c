#pragma once

#include "catalog/records/metadatachange.h"

#include <QString>
#include <optional>

// Undo gives people's files back byte for byte, whatever tool has changed them. A FormerFile holds only what
// a file has lost by the change. All else is taken from the file, which must still be as the change left it.

// Before the changed copy takes the file's name. A file that has too little in common with its copy, or is
// huge, has no difference: Undo writes the single values again.
FormerFile rememberFile(const QString &file, const QString &changedCopy);
FormerFile rememberNewFile(const QString &file); // which the change has made, and Undo removes

// Puts the former files into the folder of this media file, and remembers what they replace. Nothing when one
// of the present files is no longer as the change left it, or there is no difference.
std::optional<MetadataWritten> bringFilesBack(const QString &mediaFile, const QList<FormerFile> &former);
