#pragma once

#include <functional>

class QObject;

namespace platform {
// Whether the desktop's panel takes icons over the session bus. Older ones do it through X11.
bool panelTakesIcons();
// Called when it begins to, as long as the context lives.
void watchPanelTakesIcons(QObject *context, std::function<void()> begins);
}
