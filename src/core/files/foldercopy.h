#pragma once

#include "core/base/results.h"

#include <QString>

// Copies a folder to `target`. An old folder there is replaced only after the copy is complete. Creates the
// parent folder if it is missing.
Result feReplaceFolder(const QString &source, const QString &target);
