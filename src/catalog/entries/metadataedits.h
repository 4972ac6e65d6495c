#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/results.h"

// Updates the catalog's metadata for an item after the file was changed in the same way. If the file was read
// again, takes the edited values from there, and leaves out what only the file has. Also takes the file's new
// size and date, if the file is available. An altitude or direction of 0 doesn't change the old one. Doesn't
// post a notification. Returns Result::NotFound for an unknown catalog or item.
Result dbChangeCatItemMetadata(
    quint32 catalog, quint32 item, const MetadataChange &change, const MetadataWritten &written = {});
