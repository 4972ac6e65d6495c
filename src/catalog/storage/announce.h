#pragma once

#include "catalog/storage/token.h"
#include "core/base/notificationnames.h"

// Posts a notification about an item. On the main thread, observers are called at once. From other threads,
// the main thread calls them a moment later, when the item may be gone.
void announce(const Notification<pmrToken> &notification, const pmrToken &item);
