#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "metadata/client/helperclient.h"
#include "metadata/ondisk/diskfile.h"
#include "platform/files/folderreading.h"
#include "search/found/foundpart.h"
#include "search/live/livetest.h"

#include <condition_variable>
#include <deque>

// The home folder, and all mounted local volumes that people can browse, except for the system's own.
QStringList liveSearchPlaces();

// A search on disks, from the view of its worker threads. They read one folder after another. Files that must
// be opened have to wait until all folders are read, so that people see quick results first. Doesn't follow
// links, and skips packages, hidden folders and other volumes.
class LiveSearch {
public:
    // Takes results, on any thread. Returns false if there is no more room.
    using Collector = std::function<bool(FoundPart &&)>;

    LiveSearch(const QStringList &places, LiveTest test, Collector collector);

    void work(); // call this on every worker; returns when nothing is left to do
    void cancel();

private:
    struct Folder {
        std::shared_ptr<const FoundFolder> found;
        platform::FileId place; // the folder it is in
    };
    struct Candidate {
        DiskFile file;
        std::vector<ReaderStep> readers;
    };
    struct Harvest {
        std::vector<Folder> folders;
        std::vector<Candidate> candidates;
        FoundPart hits;
    };

    void siftByName(std::vector<platform::FolderEntry> &entries) const;
    std::vector<FoundEntry> entriesOf(const Folder &folder, platform::FolderListing &listing) const;
    Harvest examine(const Folder &folder) const;
    Harvest examine(Candidate candidate, CrashGuard &helper) const;
    void takeIn(Harvest &&harvest);

    const LiveTest m_test;
    const Collector m_collector;
    ScanSource m_rules;
    QByteArrayList m_places; // one can be inside another
    std::atomic<bool> m_cancelled = false;

    std::mutex m_mutex; // protects everything that the workers share
    std::condition_variable m_changed;
    std::vector<Folder> m_folders; // not read yet; the next one is last
    std::deque<Candidate> m_candidates;
    int m_busy = 0;
};
