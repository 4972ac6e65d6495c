#pragma once

#include "core/base/results.h"

#include <QString>

// For an item whose file somebody else has renamed: both have this name from now on. Announces nothing.
Result dbCatItemFileWasRenamed(quint32 catalog, quint32 item, const QString &name);
