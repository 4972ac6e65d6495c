#pragma once

#include "catalog/contents/catalogcontents.h"

#include <QStringList>

// Two people have changed the same catalog: takes what lies in the file now (`theirs`) and puts on top of
// it what was changed here since the last read or save (from `base` to `mine`), value by value and flag by
// flag. An item is looked for under its ID, then by name where its folder is now, so edits also find their
// place in a catalog that was updated meanwhile. `lost` receives a line for the log about each edit
// that has no place left, and about each text of theirs that ours replaces.
CatalogContents mergeCatalogs(const CatalogContents &base, const CatalogContents &mine,
    const CatalogContents &theirs, QStringList *lost);
