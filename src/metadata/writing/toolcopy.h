#pragma once

#include "metadata/writing/filereplacement.h"

#include <QStringList>

// exiftool reads the original, and writes the copy with these changes. Why it could not is in the log.
Result makeToolCopy(FileReplacement &file, const QStringList &options);
