#pragma once

#include "platform/volumes/volumes.h"

// Audio discs, which the kernel can't mount. Their mount path is the path of the drive, and there are no
// files below it. Tests pass another root folder.
namespace platform {
QList<Volume> audioDiscs(const QByteArray &root = {});
}
