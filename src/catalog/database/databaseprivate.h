#pragma once

#include "catalog/database/coresync.h"
#include "catalog/database/database.h"

#include <atomic>
#include <set>
#include <thread>

struct VXCoreDatabase::Private {
    bool loaded = false;

    // Scans are numbered, so that the result of one that was stopped is not taken for the newest.
    int scan = 0;
    bool scanning = false;
    std::atomic<bool> stopScan = false;
    std::jthread scanThread;

    std::set<quint32> saving; // on their way to the disk
    std::set<quint32> failing; // could not be saved, and people know

    VXCoreSync sync;
};
