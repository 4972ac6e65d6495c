#pragma once

#include "core/base/results.h"

#include <QString>

// Why a file wasn't found: ETIMEDOUT while its server hangs, otherwise Result::FileNotFound. If the path is
// null, this is about the whole volume of the catalog.
Result whyNotFound(const QString &path, quint32 catalog = 0);
