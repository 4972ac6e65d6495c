#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/results.h"

class ToolEdit;
struct ToolFile;

// Makes the part of a change that always goes into the media file itself: data that cameras write there.
// Returns Result::CannotHoldValue if this kind of file cannot store one of the values.
Result editExif(const MetadataChange &change, const ToolFile &file, ToolEdit &edit);

// Updates the copies of the capture date, the position and the orientation in XMP, which other programs
// prefer. A date that was different is left alone. `holder` is the file with the XMP: the media file itself
// or its sidecar.
void editXmpCopies(
    const MetadataChange &change, const ToolFile &media, const ToolFile &holder, ToolEdit &edit);

std::optional<ExifPosition> positionIn(const ToolFile &file);
QString afterSeconds(const QString &date); // fractions and the time zone, if there are any
QDateTime captureDateIn(const ToolFile &file);
// `change` must have a capture date.
QDateTime captureDateFor(const MetadataChange &change, const ToolFile &file);

int turnedOrientation(int orientation, Turn turn); // 1 to 8 as in EXIF
