#pragma once

#include "catalog/database/chosenfolder.h"
#include "catalog/database/coresync.h"
#include "catalog/database/database.h"
#include "core/preferences/opendatabase.h"

#include <atomic>
#include <map>
#include <set>
#include <thread>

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
        bool saveForQuitting() override
        {
            if (!m_database.mayQuit())
                return false;
            // Of what people give up, the log has the names.
            [[maybe_unused]] const bool isAllSaved = m_database.saveForQuitting();
            return true;
        }

    private:
        VXCoreDatabase &m_database;
    };
    std::optional<Installed<ForPreferences>> asOpenDatabase; // from the first opening on

    bool loaded = false;

    // Scans are numbered, so that the result of one that was stopped is not taken for the newest.
    int scan = 0;
    bool scanning = false;
    std::atomic<bool> stopScan = false;
    std::jthread scanThread;

    std::set<quint32> saving; // on their way to the disk
    std::set<quint32> failing; // could not be saved, and people know
    std::map<quint32, int> keptWaiting; // how many saves in a row have found the file taken
    bool isGivenUp = false; // its server hangs, and people are leaving

    VXCoreSync sync;
};
