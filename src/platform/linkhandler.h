#pragma once

#include <QString>

namespace platform {
// From now on the desktop hands this user's links of that scheme to this program, whose name it may show.
// Waits for the desktop's tools: not on the main thread. Answers 0 or errno.
[[nodiscard]] int openLinksWithUs(
    const QString &scheme, const QString &entryName, const QString &programName);
}
