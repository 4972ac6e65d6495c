#pragma once

#include "catalog/storage/catalogstorage.h"
#include "search/found/foundpart.h"
#include "search/matchers/conditions.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>

// One search, from the view of its worker threads. They open one catalog after another, beginning with the
// smallest, so that people see results early. A thread that has no catalog to open helps to search the open
// ones. Each catalog is copied when it is opened, so comparing needs no locks.
class FindRun {
public:
    // Takes results, on any thread. Returns false if there is no more room.
    using Collector = std::function<bool(FoundPart &&)>;

    FindRun(std::vector<CatalogRef> catalogs, bool withItems, FindTest test, Collector collector);

    void work(); // call this on every worker; returns when nothing is left to do
    void cancel();
    size_t catalogsLeft() const;
    size_t unreadCatalogs() const; // those whose items couldn't be read
    bool foundNoStoredText() const; // true if it has read everything and no item has text from its file

private:
    struct OpenCatalog;
    using OpenRef = std::shared_ptr<OpenCatalog>;
    struct Stretch {
        OpenRef catalog; // null: there is nothing to take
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
    mutable std::atomic<bool> m_sawText = false;

    mutable std::mutex m_mutex; // protects everything that the workers share
    std::condition_variable m_changed;
    std::vector<CatalogRef> m_catalogs; // not opened yet; the next one is last
    std::deque<OpenRef> m_open; // those with stretches that no worker has taken
    int m_opening = 0;
    size_t m_unread = 0;
};
