#pragma once

#include <QString>

// At the first start, before the database is opened. A catalogue of that name stays, and whatever happens
// it is not tried again.
void installSampleCatalog(const QString &databaseFolder);
