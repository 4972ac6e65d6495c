#pragma once

#include "catalog/records/exifrecord.h"
#include "core/base/results.h"

#include <QDateTime>
#include <QString>
#include <array>

class Progress;

// Write camera metadata to files that are in no catalog: exports, and files from a camera. All of them return
// Result::NoStorage if exiftool is missing. They change a copy, which then replaces the file.

// Make, model, lens, software, description, copyright, comment and artist. Missing values stay as they are.
Result exifToolWriteStrings(const QString &path, const std::array<std::optional<QString>, 8> &texts);
Result exifToolWriteTag(const QString &path, const QString &tag, const QString &value);
Result exifToolWriteUniquePhotoID(const QString &path, const QString &id); // 32 characters
Result writeEXIFCaptureDateAndTime(const QString &path, const QDateTime &date);
Result gpsWriteGeoTagToFile(const QString &path, const ExifPosition &position);

// Copies all metadata that the target's format supports. The target must be a new file of ours, because
// exiftool writes directly into it. This takes minutes for a long video, so it can be canceled.
Result exifToolCopyMetaData(const QString &source, const QString &target, const Progress &progress);
// Writes an XMP packet unchanged.
Result injectXMPDataToFile(const QString &xmpFile, const QString &mediaFile);
