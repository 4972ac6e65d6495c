#pragma once

#include "catalog/database/chosenfolder.h"
#include "catalog/database/coresync.h"
#include "catalog/database/database.h"
#include "core/preferences/opendatabase.h"

#include <atomic>
#include <future>
#include <map>
#include <mutex>
#include <set>

struct VXCoreDatabase::Private {
    class ForPreferences : public OpenDatabase {
    public:
        explicit ForPreferences(VXCoreDatabase &database)
            : m_database(database)
        {
        }
        bool changePath(const QString &path) override
        {
            if (m_database.changePathTo(path) != 0)
                return false;
            checkChosenFolder(&m_database, path);
            return true;
        }
        bool isOpen() override { return true; }

    private:
        VXCoreDatabase &m_database;
    };
    std::optional<Installed<ForPreferences>> asOpenDatabase; // set when the first database is opened

    bool loaded = false;

    // The number of the current scan, so that the result of a stopped scan is ignored.
    int scan = 0;
    bool scanning = false;
    std::shared_ptr<std::atomic<bool>> stopScan; // the scan's own, which may go on for a while
    std::future<void> scanEnd;

    platform::FileId mergedInto; // the database folder for which we last looked for kept edits
    // The catalogs whose kept edits people know to be waiting. Many shares look like another folder each time
    // they are mounted, so the same catalogs are found again.
    QStringList toldLocked;

    std::set<quint32> saving; // being saved right now
    std::set<quint32> failing; // couldn't be saved, and people have been told
    std::map<quint32, int> keptWaiting; // how many saves in a row found the file in use
    bool isGivenUp = false; // the server doesn't respond, and people have decided to quit anyway

    std::mutex annotationFieldsMutex;
    QStringList annotationFields; // those last read, for the time while the server hangs

    VXCoreSync sync;
};
