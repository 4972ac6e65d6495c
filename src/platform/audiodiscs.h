#pragma once

#include "platform/volumes.h"

// Discs with music, which the kernel does not mount: the path of such a volume is its drive's, and no file
// lies below it. Tests give another root folder.
namespace platform {
QList<Volume> audioDiscs(const QByteArray &root = {});
}
