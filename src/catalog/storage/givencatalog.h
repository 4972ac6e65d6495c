#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// A catalog file that somebody gave to people.
struct GivenCatalog {
    MacSeconds modified = 0;
    CatalogRef known; // the listed catalog that the file is a copy of, or null
    bool isSameVersion = false; // neither has been saved since the copy was made
    // If `known` is null, the path of the damaged catalog that the file is a backup of. The library doesn't
    // list damaged files.
    QString damagedFile;
};

Result examineGivenCatalog(const QString &path, GivenCatalog *given); // changes neither the file nor the list
