#pragma once

#include <QByteArray>
#include <QtGlobal>
#include <vector>

// File functions that Qt doesn't have or that work differently there. Paths are in the encoding of the file
// system. Results are 0 or errno.
namespace platform {

struct FileId {
    quint64 device = 0;
    quint64 inode = 0;
    quint64 size = 0;
    qint64 modified = 0; // nanoseconds since 1970
    qint64 birth = 0; // the same; 0 if the file system doesn't store it
    quint64 mount = 0; // ID of the mounted volume
    quint32 mode = 0;
    bool operator==(const FileId &) const = default;
    bool sameFile(const FileId &other) const { return device == other.device && inode == other.inode; }
    bool isRegular() const;
    bool isFolder() const;
    bool isLink() const;
};

int fileId(const QByteArray &path, FileId *id, bool followLinks = false);
int fileId(int file, FileId *id);
// For shares, this gets the current state from the server. fileId() may return one that is a minute old.
// Follows links.
int currentFileId(const QByteArray &path, FileId *id);
int currentFileId(int file, FileId *id);

// Compares the modification dates of a file. Some file systems store dates in steps: of two seconds on memory
// cards, of one second on some servers. Until they are mounted again, the date may be exact.
bool isDateAsLeft(qint64 now, qint64 left);

struct FolderItem {
    QByteArray name;
    FileId file; // for a link, that of its target; mode is 0 if it can't be read
    bool isLink = false;
};
int listFolder(const QByteArray &path, std::vector<FolderItem> *items); // sorted by name

// Opens only regular files; returns EINVAL for anything else. The file is closed in child processes. Never
// waits for a device or pipe.
int openRegularFile(const QByteArray &path, bool write, int *file, bool followLinks = true);
[[nodiscard]] int createFile(
    const QByteArray &path, quint32 mode, int *file); // EEXIST if there is anything with this name
// These read or write all data, even if that takes several system calls. Reading stops early only at the end
// of the file. They don't change the file's own position.
int readAt(int file, quint64 offset, void *buffer, quint64 length, quint64 *done);
[[nodiscard]] int writeAt(int file, quint64 offset, const void *data, quint64 length);

// Returns EEXIST if the target exists. But you can change the case or spelling of a file's own name.
[[nodiscard]] int renameNoReplace(const QByteArray &from, const QByteArray &to);
// Returns EEXIST if there is anything with this name and `replace` is false.
[[nodiscard]] int makeLink(const QByteArray &target, const QByteArray &path, bool replace = false);
[[nodiscard]] int flushFile(int file);
[[nodiscard]] int flushFolder(const QByteArray &folder);
QByteArray folderOf(const QByteArray &path);
bool isLocked(const QByteArray &path); // write-protected or marked as immutable
// Returns EACCES if there is no Trash, and leaves the item where it is. `inTrash` receives its path in the
// Trash.
[[nodiscard]] int moveToTrash(const QByteArray &path, QByteArray *inTrash = nullptr);
// Returns EEXIST if there is anything with its old name, and leaves the item in the Trash.
[[nodiscard]] int putBackFromTrash(const QByteArray &inTrash, const QByteArray &path);
}
