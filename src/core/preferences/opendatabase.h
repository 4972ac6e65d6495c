#pragma once

#include "core/base/hook.h"

#include <QString>

// The folder inside a database folder that holds albums and everything else people share with the catalogs.
inline constexpr QLatin1StringView databaseInformationFolder("Shared.Database.Information");

bool isCatalogFileName(const QString &path); // of any version

// Lets the preferences move the folder of the open database. Main thread.
class OpenDatabase : public Hook<OpenDatabase> {
public:
    // Opens the database in its new folder. Returns false if it stays in the old one.
    virtual bool changePath(const QString & /*path*/) { return true; }
    // Called before the program ends because people chose to quit. Returns false if they decide to stay and
    // keep their changes.
    virtual bool saveForQuitting() { return true; }

protected:
    OpenDatabase() = default;
};
