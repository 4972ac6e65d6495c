#pragma once

#include <QtGlobal>

// A lock that is visible to everybody who opens the file, even on other computers if the share supports that.
// Closing the file removes the lock, and so does the end of the process.
namespace platform {
enum class FileLock { Taken, HeldByOthers, Unknown }; // Unknown: the file system doesn't support locks
FileLock lockFile(int file);

// Sets the file's date to now, but always later than its old date, so that two changes within the precision
// of the file system's dates can be told apart.
int renewDate(int file, qint64 laterThan);

// Some shares don't report a full disk until a file is closed. This flushes the file and gets that error,
// too, while the file stays open and locked. Returns 0 or errno.
int flushAsIfClosed(int file);
}
