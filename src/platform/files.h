#pragma once

#include <QByteArray>
#include <QtGlobal>

// File calls that Qt lacks or does differently. Paths are the bytes of the file system; answers are 0
// or errno.
namespace platform {

struct FileId {
    quint64 device = 0;
    quint64 inode = 0;
    quint64 size = 0;
    qint64 modified = 0; // nanoseconds since 1970
    qint64 birth = 0; // the same; 0 when the file system does not keep it
    quint64 mount = 0; // which mounted volume
    quint32 mode = 0;
    bool operator==(const FileId &) const = default;
    bool sameFile(const FileId &other) const { return device == other.device && inode == other.inode; }
};

int fileId(const QByteArray &path, FileId *id, bool followLinks = false);
int fileId(int file, FileId *id);
int renameNoReplace(const QByteArray &from, const QByteArray &to); // EEXIST when the target exists
int flushFolder(const QByteArray &folder);
bool isLocked(const QByteArray &path); // not writable, or marked immutable
int moveToTrash(const QByteArray &path);
}
