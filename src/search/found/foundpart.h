#pragma once

#include "catalog/contents/updatemark.h"
#include "catalog/storage/token.h"

#include <QByteArray>
#include <atomic>
#include <memory>
#include <vector>

class FindItem;
class LiveFile;
struct DiskFile;

// One search result. All its other values come from its catalog.
struct FoundHit {
    quint32 item = 0; // 0: the catalog itself
    quint32 nameStart = 0;
    float similarity = 0; // only for searches by similarity
    bool isFolder = false;
};

// The results from one catalog, sorted by item ID, with all names in one block of memory. A worker collects
// them and delivers them all at once. For searches on disks, these are files without a catalog.
struct FoundPart {
    quint32 catalog = 0;
    UpdateMark ofIDs; // the item IDs are valid as long as the catalog has the same one
    std::vector<FoundHit> hits;
    QByteArray names; // UTF-8
    std::vector<std::shared_ptr<LiveFile>> files; // for a search on disks; one for each result

    void add(const FindItem &item, float similarity = 0);
    void add(const CatalogContents &contents); // adds the catalog itself
    void add(DiskFile file);
};

// A part of the list, which also belongs to the items that stand for its results. Any thread can read it
// without a lock.
class ListedPart {
public:
    ListedPart(FoundPart &&found, quint32 firstID); // needs at least one result

    quint32 catalog() const { return m_found.catalog; }
    UpdateMark ofIDs() const { return m_found.ofIDs; }
    // The IDs of its results: from the first to one before the end.
    quint32 firstID() const { return m_firstID; }
    quint32 endID() const { return m_firstID + quint32(m_found.hits.size()); }
    quint32 hitOf(quint32 item) const; // 0 if it isn't in this part

    const FoundHit &hit(quint32 id) const { return m_found.hits[id - m_firstID]; }
    bool isLive() const { return !m_found.files.empty(); }
    const std::shared_ptr<LiveFile> &liveFile(quint32 id) const { return m_found.files[id - m_firstID]; }
    pmrToken realToken(quint32 id) const; // null for a file on a disk
    QString name(quint32 id) const;
    void forgetNames() const { m_namesAreOld = true; } // from now on, names come from the catalog

private:
    const FoundPart m_found;
    const quint32 m_firstID;
    mutable std::atomic<bool> m_namesAreOld = false;
};
