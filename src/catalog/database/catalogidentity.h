#pragma once

#include "catalog/storage/cataloglist.h"

// Whether a catalog's file no longer is where it was, though its folder is there. What lies in its place
// may be another catalog that got its name, or was copied over it.
bool isCatalogFileGone(const Catalog &catalog);

// The catalog whose file has become the one that was just found: it was renamed or moved by somebody else.
// Node numbers are used again at once, and a copy has everything in common with what it was copied from; so
// the catalog must be the same, and its old file gone. Null for a new catalog.
CatalogRef syncFindCatFile(const Catalog &found);

// Looks for the file wherever others may have put it, for some seconds while they are busy in the folders.
// Main thread.
enum class CatalogFileIs { There, Gone, OutOfSight };
CatalogFileIs followCatalogFile(const Catalog &catalog);
