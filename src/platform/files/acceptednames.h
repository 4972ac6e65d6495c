#pragma once

#include <QByteArray>

namespace platform {

// Memory cards and many shares refuse names with characters such as ":" or "?". If the volume refuses this
// one, returns the path with "-" and ";" in their place. File systems report such names with different
// errors, and some say that the folder doesn't exist, so call this before you create or rename a file.
QByteArray acceptedPath(const QByteArray &path);
}
