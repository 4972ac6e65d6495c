#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"

// Makes one item of each run of numbered files, such as the frames of a film:
// "frame[0001...0240 (240)].tif.sequence". The entries are sorted by name.
//
// The tree walker folds runs of six and more. The list walker folds runs of five and more, and leaves their
// first file as it is.
void foldSequences(const ScanSource &source, std::vector<FoundEntry> &entries);

constexpr quint32 sequenceCode = fileCode("META"); // the type and creator of such an item
