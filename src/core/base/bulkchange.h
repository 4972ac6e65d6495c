#pragma once

#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

// While one of these exists, views ignore the notifications about single items. They reload once when it is
// destroyed.
class BulkChange {
public:
    BulkChange(const NotificationName &notification, bool isMany)
        : m_notification(isMany ? notification : NotificationName())
    {
        if (isMany)
            Notifications::center().post(Notify::StopUpdates);
    }
    ~BulkChange()
    {
        if (m_notification.text)
            Notifications::center().post(Notify::BulkChangeDone, m_notification);
    }
    BulkChange(const BulkChange &) = delete;

private:
    const NotificationName m_notification;
};
