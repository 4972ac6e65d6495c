#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "metadata/client/helperclient.h"
#include "metadata/ondisk/diskfile.h"
#include "platform/folderreading.h"
#include "search/found/foundpart.h"
#include "search/live/livetest.h"

#include <condition_variable>
#include <deque>

// The home folder, and every mounted local volume that people can browse except the system's own.
QStringList liveSearchPlaces();

// A search through the disks as its workers see it. They read folder after folder; files that have to be
// opened wait behind the folders, so that quick hits come first. Links are not followed; packages, hidden
// folders and other volumes are not entered.
class LiveSearch {
public:
    // Takes what was found, on any thread; answers false when there is no more room.
    using Collector = std::function<bool(FoundPart &&)>;

    LiveSearch(const QStringList &places, LiveTest test, Collector collector);

    void work(); // on every worker, until nothing is left
    void cancel();

private:
    struct Folder {
        std::shared_ptr<const FoundFolder> found;
        platform::FileId place; // that it lies in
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
    QByteArrayList m_places; // one may lie in another
    std::atomic<bool> m_cancelled = false;

    std::mutex m_mutex; // for everything that the workers share
    std::condition_variable m_changed;
    std::vector<Folder> m_folders; // still to be read, the next one last
    std::deque<Candidate> m_candidates;
    int m_busy = 0;
};
