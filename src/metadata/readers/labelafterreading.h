#pragma once

#include "metadata/readers/readerresult.h"

// The label of an item whose file was read again. People's label, or none if they have removed it, stays
// until the file has a different one than before, or none anymore. `before` are the item's former details,
// which remember the file's last label.
int labelAfterReading(const ReaderResult &found, const ItemDetails &before, int label);
