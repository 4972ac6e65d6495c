#pragma once

#include "core/base/results.h"

#include <QString>

// Copies a folder as `target`, whose old folder makes way only for a whole copy. Its folder is made when
// missing.
Result feReplaceFolder(const QString &source, const QString &target);
