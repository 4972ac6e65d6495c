#pragma once

#include "catalog/storage/catalogstorage.h"
#include "search/found/foundpart.h"
#include "search/matchers/conditions.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>

// One search as its workers see it. They open one catalogue after the other, the smallest first, so that hits
// come early; whoever has nothing to open helps with a stretch of what is open. Each works on a copy of the
// catalogue as it was when it was opened, and takes no lock while it compares.
class FindRun {
public:
    // Takes what was found, on any thread; answers false when there is no more room.
    using Collector = std::function<bool(FoundPart &&)>;

    FindRun(std::vector<CatalogRef> catalogs, bool withItems, FindTest test, Collector collector);

    void work(); // on every worker, until nothing is left
    void cancel();
    size_t catalogsLeft() const;

private:
    struct OpenCatalog;
    using OpenRef = std::shared_ptr<OpenCatalog>;
    struct Stretch {
        OpenRef catalog; // null: there is none
        quint64 number = 0;
    };

    Stretch takeStretch();
    void open(const CatalogRef &catalog);
    OpenRef load(const CatalogRef &catalog) const;
    FoundPart search(const Stretch &stretch) const;
    void collect(const Stretch &stretch, FoundPart &&part);

    const bool m_withItems;
    const FindTest m_test;
    const Collector m_collector;
    std::atomic<bool> m_cancelled = false;

    mutable std::mutex m_mutex; // for everything that the workers share
    std::condition_variable m_changed;
    std::vector<CatalogRef> m_catalogs; // still to be opened, the next one last
    std::deque<OpenRef> m_open; // with stretches that nobody has taken
    int m_opening = 0;
};
