#pragma once

#include "core/base/results.h"

#include <QString>

class Progress;

// For files that are in no catalog: exports, and files from a camera. Returns Result::NoStorage if exiftool
// is missing. The ID has 32 characters.
Result exifToolWriteUniquePhotoID(const QString &path, const QString &id);

// Copies all metadata that the target's format supports. The target must be a new file of ours, because
// exiftool writes directly into it. This takes minutes for a long video, so it can be canceled.
Result exifToolCopyMetaData(const QString &source, const QString &target, const Progress &progress);
// Writes an XMP packet unchanged.
Result injectXMPDataToFile(const QString &xmpFile, const QString &mediaFile);
