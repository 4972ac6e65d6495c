#pragma once

#include "core/base/results.h"

#include <QVariant>
#include <functional>
#include <optional>

// An INI file as QSettings reads and writes it.
std::optional<QVariantHash> readSettingsFile(const QString &path); // empty when it cannot be read
// Changes what the file holds at this moment, under the lock that other programs heed. It is saved as every
// other file: after a failure the old one stands.
Result changeSettingsFile(const QString &path, const std::function<void(QVariantHash &values)> &change);
