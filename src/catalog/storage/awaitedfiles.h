#pragma once

#include "catalog/storage/catalog.h"

// Call this if a catalog or one of its thumbnails can't be read. Posts Notify::CatalogFileReturned once the
// server with the file is back, or another computer has finished saving it. Any thread.
void awaitFile(const CatalogRef &catalog, int result);
