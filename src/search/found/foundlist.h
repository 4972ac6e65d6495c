#pragma once

#include "search/found/foundpart.h"

#include <memory>
#include <mutex>

// The hits of a search in their order, which is that of their IDs. Any thread may call.
class FoundList {
public:
    using PartRef = std::shared_ptr<const ListedPart>;

    static FoundList &singleton();

    quint64 count() const;
    bool add(FoundPart &&part, quint64 mostHits); // false: not all of them had room
    bool remove(quint32 hit); // false: it is not there
    void clear(); // IDs go on

    PartRef partOf(quint32 hit) const; // null when it is not there
    quint32 hitOf(const pmrToken &real) const; // of an item or a catalogue; 0 when it was not found
    pmrToken lastRealToken() const;
    bool hasCatalog(quint32 catalog) const;

    // The list at one moment, from the part on that holds the first hit behind `after`.
    struct Entry {
        PartRef part;
        std::vector<bool> removed; // empty while all are there

        bool has(quint32 hit) const { return removed.empty() || !removed[hit - part->firstID()]; }
    };
    std::vector<Entry> entries(quint32 after = 0) const;

    template <typename Visitor>
    void forEachHit(quint32 after, const Visitor &visitor) const // takes a PartRef and an ID, without a lock
    {
        for (const Entry &entry : entries(after)) {
            for (quint32 hit = qMax(after + 1, entry.part->firstID()); hit < entry.part->endID(); ++hit) {
                if (entry.has(hit))
                    visitor(entry.part, hit);
            }
        }
    }

private:
    size_t placeOf(quint32 hit) const; // of the first entry that ends behind it
    bool has(size_t place, quint32 hit) const;

    mutable std::mutex m_mutex;
    std::vector<Entry> m_entries;
    quint64 m_count = 0;
    quint32 m_nextID = 1;
};
