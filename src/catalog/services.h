#pragma once

#include <QString>
#include <functional>

// What the model asks of those above it. Until they fill it in, the answers are honest ones for a program
// without them.
struct CatalogServices {
    std::function<bool()> findIsRunning = [] { return false; };
    std::function<void()> stopFinds = [] {}; // returns when none runs
    std::function<QString(quint32 catalog)> mountedPath = [](quint32) {
        return QString();
    }; // null: not mounted
    std::function<QString(quint32 catalog)> pleaseInsert = [](quint32) { return QString(); }; // asks people
    std::function<void(quint32 catalog)> forgetMount = [](quint32) {};
    std::function<QString(const QString &path)> volumeDiskID = [](const QString &) { return QString(); };
    std::function<void(const QString &databaseFolder)> loadDatabaseSettings = [](const QString &) {};
};
CatalogServices &catalogServices();
