#pragma once

#include <QtGlobal>

// A lock that everybody who opens the file sees, on other computers too where the share passes it on. It
// goes with the descriptor, so also with a process that dies.
namespace platform {
enum class FileLock { Taken, HeldByOthers, Unknown }; // Unknown: the file system has no locks
FileLock lockFile(int file);

// Dates the file as changed now, but always later than it was: two changes within one tick of the file
// system's clock can be told apart.
int renewDate(int file, qint64 laterThan);

// Some shares tell of a full disk only when a file is closed. Flushes and asks for that answer too, while the
// file stays open and locked: 0 or errno.
int flushAsIfClosed(int file);
}
