/*
 * Passes notifications about items to the main thread.
 */
#include "catalog/storage/announce.h"

#include "core/base/notifications.h"
#include "core/base/runloop.h"

void announce(const Notification<pmrToken> &notification, const pmrToken &item)
{
    // Captures copies, because the caller's references may be gone when this runs.
    RunLoop::onMain([=] { Notifications::center().post(notification, item); }, false);
}
