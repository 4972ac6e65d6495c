#pragma once

#include "search/found/foundpart.h"

#include <memory>
#include <mutex>

// The results of a search, sorted by ID. Any thread.
class FoundList {
public:
    using PartRef = std::shared_ptr<const ListedPart>;

    static FoundList &singleton();

    quint64 count() const;
    bool add(FoundPart &&part, quint64 mostHits); // false: there wasn't enough room for all
    bool lacksSome() const; // true after add() has returned false
    bool remove(quint32 hit); // false: there is no such result
    void clear(); // IDs are not reused

    PartRef partOf(quint32 hit) const; // null if there is no such result
    quint32 hitOf(const pmrToken &real) const; // for an item or catalog; 0 if it isn't in the list
    pmrToken lastRealToken() const;
    bool hasCatalog(quint32 catalog) const;
    bool hasHad(quint32 hit) const; // also true if it was removed, but not after clear()

    // A copy of the list at this moment. Begins with the part that has the first result after `after`.
    struct Entry {
        PartRef part;
        std::vector<bool> removed; // empty if none was removed

        bool has(quint32 hit) const { return removed.empty() || !removed[hit - part->firstID()]; }
        template <typename Visitor>
        void forEachHit(quint32 after, const Visitor &visitor) const // gets a PartRef and an ID
        {
            for (quint32 hit = qMax(after + 1, part->firstID()); hit < part->endID(); ++hit) {
                if (has(hit))
                    visitor(part, hit);
            }
        }
    };
    std::vector<Entry> entries(quint32 after = 0) const;

private:
    size_t placeOf(quint32 hit) const; // the first entry that ends after this result
    bool has(size_t place, quint32 hit) const;

    mutable std::mutex m_mutex;
    std::vector<Entry> m_entries;
    quint64 m_count = 0;
    bool m_lacksSome = false;
    quint32 m_nextID = 1;
};
