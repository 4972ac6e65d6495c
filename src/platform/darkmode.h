#pragma once

#include <QObject>
#include <functional>
#include <optional>

namespace platform {
// Whether people have chosen dark windows for their desktop; empty when it does not say.
std::optional<bool> desktopIsDark();
// Called whenever they choose anew, as long as the context lives.
void watchDesktopIsDark(QObject *context, std::function<void()> changed);
}
