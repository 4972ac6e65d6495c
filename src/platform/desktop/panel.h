#pragma once

#include <functional>

class QObject;

namespace platform {
// Whether the desktop's panel accepts icons over the session bus. Older panels use X11 for this.
bool panelTakesIcons();
// Calls `begins` when the panel starts accepting icons, as long as `context` exists.
void watchPanelTakesIcons(QObject *context, std::function<void()> begins);
}
