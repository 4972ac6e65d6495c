#pragma once

#include <QString>

// Installs the sample catalog at the first start, before the database is opened. It never replaces a catalog
// of the same name, and if it fails, it doesn't try again.
void installSampleCatalog(const QString &databaseFolder);
