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
    virtual bool isOpen() { return false; } // false until the program has opened the first one

protected:
    OpenDatabase() = default;
};
