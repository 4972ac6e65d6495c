#pragma once

#include "core/base/results.h"

#include <QVariant>
#include <functional>
#include <optional>

// These read and write an INI file in the format of QSettings.
std::optional<QVariantHash> readSettingsFile(const QString &path); // empty if it can't be read
// Reads the file, lets `change` edit its values and saves it. Uses a lock that other programs respect. If
// saving fails, the old file stays. If the file is damaged, what can't be read would be lost, so a copy of it
// is kept, whose path is `damaged`.
Result changeSettingsFile(
    const QString &path, const std::function<void(QVariantHash &values)> &change, QString *damaged = nullptr);
