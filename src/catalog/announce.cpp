/*
 * Posts notifications about items on the main thread, using copied arguments.
 */
#include "catalog/announce.h"

#include "core/notifications.h"
#include "core/runloop.h"

void announce(const QString &notification, const pmrToken &item)
{
    RunLoop::onMain([=] { Notifications::center().post(notification, item); }, false);
}
