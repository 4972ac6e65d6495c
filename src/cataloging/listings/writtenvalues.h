#pragma once

#include "catalog/storage/cataloglist.h"

// For a catalogue that is made anew of a list: what people wrote about its items goes to those with the same
// path. These are labels, comments and names that only the catalogue knows, and of unchanged files everything
// else that the list lacks. `fresh` has a store for blocks, which holds the file of the earlier catalogue.
int keepWrittenValues(const CatalogContents &before, const QString &fileBefore, NewCatalog &fresh);
