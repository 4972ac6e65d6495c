#pragma once

#include "platform/files/files.h"

// Another program may still be writing a file: a browser, a camera that sends its photos, or a slow copy. If
// the file was replaced now, that program would go on with the old one, which no longer has a name, and the
// new one would stay incomplete for good.
namespace platform {

// `now` is the current time in nanoseconds since 1970, if possible by the clock of the file's server.
bool isBeingWritten(const QByteArray &path, const FileId &file, qint64 now);
// Call this after writing a file with this path, so that it doesn't seem to be another program's.
void wroteFile(const QByteArray &path);
void renamedFile(const QByteArray &from, const QByteArray &to); // call this after renaming a file or folder
}
