#pragma once

#include "metadata/writing/filereplacement.h"

#include <QStringList>

// Has exiftool read the original and write the copy with these changes. If that fails, the reason is in the
// log.
Result makeToolCopy(FileReplacement &file, const QStringList &options);
