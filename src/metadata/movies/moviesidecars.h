#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"

// Sidecars that only videos have. `path` is the path of the video.

// Reads .LP_Store/clip.mov.lpmd. Its values replace existing ones.
void miReadKYNOMetadata(const QString &path, iptcFullData &iptc, exifDataRecord &exif);
// Reads the camera and location from Sony's clipM01.XML. Empty if the file is damaged.
exifDataRecord readClipSidecar(const QString &path);
