#pragma once

#include <QString>

namespace platform {
// Makes this program open the user's links with this scheme. The desktop may show `programName`. Waits for
// the desktop's tools, so don't call it on the main thread. Returns 0 or errno.
[[nodiscard]] int openLinksWithUs(
    const QString &scheme, const QString &entryName, const QString &programName);
}
