#pragma once

#include "catalog/versions/moveditems.h"

#include <functional>
#include <optional>

// Finds the items of a catalog after an update. Updates let items keep their IDs. So both versions are
// compared (MovedItems) only to find items that are missing, because some of them may have moved into newer
// folders, and after updates by older versions of this program.
class ItemsAfterUpdate {
public:
    using Compare = std::function<MovedItems()>;
    // Items with IDs below `firstNewID` had the same ID before; if it's 0, all IDs are new. Without
    // `compare`, only the sizes of thumbnails are compared.
    ItemsAfterUpdate(
        const ItemData &before, const ItemData &now, quint32 firstNewID = 0, Compare compare = {});

    quint32 find(quint32 item); // returns its current ID, or 0 if it's gone
    quint32 formerly(quint32 item); // returns the ID that the current item had before, or 0 if it's new

private:
    MovedItems &compared();

    const ItemData m_now;
    const quint32 m_firstNewID;
    const Compare m_compare;
    std::optional<MovedItems> m_compared;
};
