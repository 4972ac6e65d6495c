#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"

// Combines numbered files, such as the frames of an animation, into one item: "frame[0001...0240
// (240)].tif.sequence". `entries` must be sorted by name.
//
// The tree walker combines six files or more. The list walker combines five or more, but keeps the first one
// as a separate item.
void foldSequences(const ScanSource &source, std::vector<FoundEntry> &entries);

constexpr quint32 sequenceCode = fileCode("META"); // the type and creator of such an item
