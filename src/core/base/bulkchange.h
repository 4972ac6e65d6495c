#pragma once

#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

// While one of these exists, views ignore the notifications about single items. They reload once when it is
// destroyed. If `isMany` is false, nothing happens.
class BulkChange {
public:
    explicit BulkChange(bool isMany)
        : m_isMany(isMany)
    {
        if (m_isMany)
            Notifications::center().post(Notify::StopUpdates);
    }
    ~BulkChange()
    {
        if (m_isMany)
            Notifications::center().post(Notify::BulkChangeDone);
    }
    BulkChange(const BulkChange &) = delete;

private:
    const bool m_isMany;
};
