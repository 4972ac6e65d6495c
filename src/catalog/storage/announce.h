#pragma once

#include "catalog/storage/token.h"
#include "core/base/notificationnames.h"

// Posts one of the notifications that carry an item. Observers are told on the main thread: at once when
// that is the one that calls, else soon, and the item may be gone by then.
void announce(const Notification<pmrToken> &notification, const pmrToken &item);
