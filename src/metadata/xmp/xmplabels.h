#pragma once

#include "metadata/xmp/xmpmeta.h"

// The name of the photo's label. digiKam numbers its labels and stores names for only some of them.
std::optional<QString> xmpGetLabel(const XmpMeta &meta);
// The number of digiKam's label with this name, or 0.
int digiKamLabel(const QString &name);
// Whether digiKam has this label but doesn't understand its name in a photo.
bool digiKamNeedsNumberOf(const QString &name);
