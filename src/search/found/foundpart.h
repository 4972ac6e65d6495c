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

// One hit of a search. What else there is to say about it, its catalogue says.
struct FoundHit {
    quint32 item = 0; // 0: the catalogue itself
    quint32 nameStart = 0;
    float similarity = 0; // only of a search by likeness
    bool isFolder = false;
};

// Hits of one catalogue in ascending order of their items, with their names in one piece: what a worker
// collects and hands over at once. Or else hits of a live search, which have no catalogue.
struct FoundPart {
    quint32 catalog = 0;
    UpdateMark catalogUpdated; // after the next update the IDs of its items mean others
    std::vector<FoundHit> hits;
    QByteArray names; // UTF-8
    std::vector<std::shared_ptr<LiveFile>> files; // of a live search, one for each hit

    void add(const FindItem &item, float similarity = 0);
    void add(const CatalogContents &contents); // the catalogue itself
    void add(DiskFile file);
};

// A part as the list shares it with the items that stand for its hits. Any thread reads it without a lock.
class ListedPart {
public:
    ListedPart(FoundPart &&found, quint32 firstID); // with at least one hit

    quint32 catalog() const { return m_found.catalog; }
    UpdateMark catalogUpdated() const { return m_found.catalogUpdated; }
    // Its hits have the IDs from the one to just before the other.
    quint32 firstID() const { return m_firstID; }
    quint32 endID() const { return m_firstID + quint32(m_found.hits.size()); }
    quint32 hitOf(quint32 item) const; // 0 when it is not here

    const FoundHit &hit(quint32 id) const { return m_found.hits[id - m_firstID]; }
    bool isLive() const { return !m_found.files.empty(); }
    const std::shared_ptr<LiveFile> &liveFile(quint32 id) const { return m_found.files[id - m_firstID]; }
    pmrToken realToken(quint32 id) const; // null for a live hit
    QString name(quint32 id) const;
    void forgetNames() const { m_namesAreOld = true; } // the catalogue is asked from now on

private:
    const FoundPart m_found;
    const quint32 m_firstID;
    mutable std::atomic<bool> m_namesAreOld = false;
};
