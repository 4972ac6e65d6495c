#pragma once

#include "core/base/notification.h"

#include <QStringList>

// What a merge couldn't keep.
struct LostEdits {
    QStringList log; // a message for each edit that couldn't be applied, and for each text that was replaced
    QStringList texts; // what people have written about items that are gone, after the item's name
};

namespace Notify {
// The `texts`, after the name of their catalog. Nobody can see them any more, so people should be told.
inline constexpr Notification<QString> TextsLost{"textsLost"};
}
