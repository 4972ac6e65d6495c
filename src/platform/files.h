#pragma once

#include <QByteArray>
#include <QtGlobal>
#include <vector>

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
    bool isRegular() const;
    bool isFolder() const;
    bool isLink() const;
};

int fileId(const QByteArray &path, FileId *id, bool followLinks = false);
int fileId(int file, FileId *id);
// Asks the server of a share, where fileId() may answer what it was told a minute ago. Follows links.
int currentFileId(const QByteArray &path, FileId *id);
int currentFileId(int file, FileId *id);

struct FolderItem {
    QByteArray name;
    FileId file; // of what a link leads to; mode 0 when that cannot be looked at
    bool isLink = false;
};
int listFolder(const QByteArray &path, std::vector<FolderItem> *items); // in the order of their names

// Of regular files only (EINVAL for anything else), closed on exec; a device or a pipe is never waited for.
int openRegularFile(const QByteArray &path, bool write, int *file, bool followLinks = true);
[[nodiscard]] int createFile(
    const QByteArray &path, quint32 mode, int *file); // EEXIST when anything has that name
// All of it, however often the system has to be asked. Reading stops early only at the file's end. The
// file's own position stays.
int readAt(int file, quint64 offset, void *buffer, quint64 length, quint64 *done);
[[nodiscard]] int writeAt(int file, quint64 offset, const void *data, quint64 length);

// EEXIST when the target exists, but the same file may get another spelling of its name.
[[nodiscard]] int renameNoReplace(const QByteArray &from, const QByteArray &to);
// EEXIST when anything has that name, unless it may be replaced.
[[nodiscard]] int makeLink(const QByteArray &target, const QByteArray &path, bool replace = false);
[[nodiscard]] int flushFile(int file);
[[nodiscard]] int flushFolder(const QByteArray &folder);
QByteArray folderOf(const QByteArray &path);
bool isLocked(const QByteArray &path); // not writable, or marked immutable
// EACCES where there is no trash; the item then stays where it is. `inTrash` gets its path there.
[[nodiscard]] int moveToTrash(const QByteArray &path, QByteArray *inTrash = nullptr);
// EEXIST when anything has its old name now; the item then stays in the trash.
[[nodiscard]] int putBackFromTrash(const QByteArray &inTrash, const QByteArray &path);
}
