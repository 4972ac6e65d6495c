#pragma once

#include "catalog/records/exifrecord.h"
#include "core/base/results.h"

#include <QDateTime>
#include <QString>
#include <array>

class Progress;

// What cameras write, for files that are in no catalogue: exports, and what comes from a camera. Without
// exiftool all of them answer Result::NoStorage. Like everything here they change a copy, which takes the
// file's place.

// Make, model, lens, software, description, copyright, comment and artist; those that are missing stay.
Result exifToolWriteStrings(const QString &path, const std::array<std::optional<QString>, 8> &texts);
Result exifToolWriteTag(const QString &path, const QString &tag, const QString &value);
Result exifToolWriteUniquePhotoID(const QString &path, const QString &id); // 32 characters
Result writeEXIFCaptureDateAndTime(const QString &path, const QDateTime &date);
Result gpsWriteGeoTagToFile(const QString &path, const ExifPosition &position);

// All that the target can hold of what the source has. The target is a new file of ours: exiftool writes into
// it, and takes minutes for a long film, so Cancel stops it.
Result exifToolCopyMetaData(const QString &source, const QString &target, const Progress &progress);
// An XMP packet as it stands.
Result injectXMPDataToFile(const QString &xmpFile, const QString &mediaFile);
