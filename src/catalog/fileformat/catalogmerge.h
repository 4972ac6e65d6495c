#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/records/valuemerge.h"

#include <QStringList>

// Merges the changes of two people. Takes the catalog that's now in the file (`theirs`) and applies what was
// changed here since the last read or save (from `base` to `mine`), value by value and flag by flag. Items
// are found by their ID or, if the catalog was updated in the meantime, by name in the place where their
// folder is now. `lost` receives a log message for each edit that couldn't be applied, and for each text that
// was replaced by a newer one.
CatalogContents mergeCatalogs(const CatalogContents &base, const CatalogContents &mine,
    const CatalogContents &theirs, QStringList *lost, Newer newer = Newer::Mine);
