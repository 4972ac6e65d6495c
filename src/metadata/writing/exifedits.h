#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/results.h"

class ToolEdit;
struct ToolFile;

// The part of a change that always goes into the media file itself: what cameras write there.
// Result::CannotHoldValue when this kind of file has no place for one of the values.
Result editExif(const MetadataChange &change, const ToolFile &file, ToolEdit &edit);

// Copies of the capture date and the position in XMP, which other programs prefer. They change along as long
// as they said the same. `holder` has the XMP: the media file itself, or its sidecar.
void editXmpCopies(
    const MetadataChange &change, const ToolFile &media, const ToolFile &holder, ToolEdit &edit);
// In a sidecar, digiKam takes this for the capture date.
inline constexpr char xmpDateCreatedTag[] = "XMP-photoshop:DateCreated";

std::optional<ExifPosition> positionIn(const ToolFile &file);
QDateTime captureDateFor(const MetadataChange &change, const ToolFile &file); // the change has one

int turnedOrientation(int orientation, Turn turn); // 1 to 8, as EXIF counts
