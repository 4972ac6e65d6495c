#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/results.h"

// What a catalog knows of an item's metadata, changed in one edit after the file has taken the same change:
// so it also takes the file's new size and dates, when that is at hand. Lists that `written` lacks are
// changed as the catalog has them. An altitude or direction of 0 leaves that as it is. It announces
// nothing. Result::NotFound for an unknown catalog or item.
Result dbChangeCatItemMetadata(
    quint32 catalog, quint32 item, const MetadataChange &change, const MetadataWritten &written = {});
