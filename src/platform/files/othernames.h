#pragma once

#include <QByteArray>

namespace platform {
// What tells whether a file has moved, or is a hard link that was there before.
struct FileNames {
    bool areSeveral = false;
    qint64 changed = 0; // when it last got or lost a name, or later; in nanoseconds since 1970
};
FileNames namesOfFile(const QByteArray &path); // the default if there is no such file
}
