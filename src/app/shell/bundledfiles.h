#pragma once

#include <QString>

// What the build makes beside the program, and installs with it. Null when it is missing.
QString bundledFilePath(const QString &name);

// At the first start, before the database is opened. A catalogue of that name stays, and whatever happens
// it is not tried again.
void installSampleCatalog(const QString &databaseFolder);
