#pragma once

#include "core/base/notification.h"

#include <QStringList>

// A text that somebody had written, and the one that replaced it.
struct ReplacedText {
    QString item; // the name of the item or catalog that it was about
    QString text, newText;
};

// What a merge couldn't keep.
struct LostEdits {
    QStringList log; // a message for each edit that couldn't be applied, and for each text that was replaced
    QStringList texts; // what people have written about items that are gone, after the item's name
    QList<ReplacedText> replaced;
};

namespace Notify {
// The `texts`, after the name of their catalog. Nobody can see them any more, so people should be told.
inline constexpr Notification<QString> TextsLost{"textsLost"};
// The `replaced` texts. People may not have seen some of them.
inline constexpr Notification<QList<ReplacedText>> TextsReplacedInMerge{"textsReplacedInMerge"};
}
