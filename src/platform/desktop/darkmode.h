#pragma once

#include <QObject>
#include <functional>
#include <optional>

namespace platform {
// Whether people have chosen dark windows for their desktop; empty if unknown.
std::optional<bool> desktopIsDark();
// Calls `changed` when people change this setting, as long as `context` exists.
void watchDesktopIsDark(QObject *context, std::function<void()> changed);
}
