#pragma once

#include "catalog/storage/token.h"
#include "core/base/notificationnames.h"

#include <QHash>

// Items that have new IDs without an update, because they were moved.
struct RenumberedItems {
    quint32 catalog;
    QHash<quint32, quint32> newIDs; // by the old ones
};

namespace Notify {
// On the main thread, before ItemDeleted for the old IDs and ItemMoved for the new ones.
inline constexpr Notification<RenumberedItems> ItemsRenumbered{"itemsRenumbered"};
}

// Posts a notification about an item. On the main thread, observers are called at once. From other threads,
// the main thread calls them a moment later, when the item may be gone.
void announce(const Notification<pmrToken> &notification, const pmrToken &item);
