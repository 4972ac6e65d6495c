#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"

// Sidecars that only films have; `path` is that of the film.

// .LP_Store/clip.mov.lpmd; what it says replaces what is there.
void miReadKYNOMetadata(const QString &path, iptcFullData &iptc, exifDataRecord &exif);
// The camera and place in Sony's clipM01.XML; nothing of one that is damaged.
exifDataRecord readClipSidecar(const QString &path);
