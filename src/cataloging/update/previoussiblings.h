#pragma once

#include "cataloging/update/clockshifts.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/update/previousitems.h"

// The old items of one folder. Finds them by their names on disk. Usually they are all there again, in the
// same order.
class PreviousSiblings {
public:
    // Without `folder`, there are none.
    PreviousSiblings(const PreviousItems &items, const ClockShifts &shifts, std::optional<quint32> folder);

    const ItemRecord *take(const FoundEntry &entry); // null if it has a new name
    void leaveOut(const ItemRecord &item); // because it's known where it is now
    std::vector<const ItemRecord *> missed(bool folders) const; // files or folders that nobody has taken

private:
    struct Sibling {
        const ItemRecord *item;
        bool isTaken = false;
    };

    int likeness(size_t index, const FoundEntry &entry) const;
    std::optional<size_t> search(const FoundEntry &entry);

    const PreviousItems &m_items;
    const ClockShifts &m_shifts;
    std::vector<Sibling> m_siblings;
    size_t m_next = 0;
    QMultiHash<QByteArray, size_t> m_byKey; // filled when the first one isn't the next
};
