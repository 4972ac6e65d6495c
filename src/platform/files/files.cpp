#include "platform/files/files.h"

#include "platform/files/filelayer.h"
#include "platform/files/hangingservers.h"
#include "platform/files/otherwriters.h"

#include <QString>
#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <limits>
#include <memory>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

bool FileId::isRegular() const
{
    return S_ISREG(mode);
}
bool FileId::isFolder() const
{
    return S_ISDIR(mode);
}
bool FileId::isLink() const
{
    return S_ISLNK(mode);
}

static int fileId(int folder, const char *path, int flags, FileId *id)
{
    struct statx found;
    constexpr unsigned wanted = STATX_BASIC_STATS | STATX_BTIME | STATX_MNT_ID;
    if (fileLayer().look(folder, path, flags, wanted, &found) != 0)
        return errno;
    const auto nanoseconds = [](const statx_timestamp &time) {
        return qint64(time.tv_sec) * 1'000'000'000 + time.tv_nsec;
    };
    id->device = (quint64(found.stx_dev_major) << 32) | found.stx_dev_minor;
    id->inode = found.stx_ino;
    id->size = found.stx_size;
    id->modified = nanoseconds(found.stx_mtime);
    id->birth = found.stx_mask & STATX_BTIME ? nanoseconds(found.stx_btime) : 0;
    id->mount = found.stx_mask & STATX_MNT_ID ? found.stx_mnt_id : 0;
    id->mode = found.stx_mode;
    return 0;
}

int fileId(const QByteArray &path, FileId *id, bool followLinks)
{
    return fileId(AT_FDCWD, path.constData(), followLinks ? 0 : AT_SYMLINK_NOFOLLOW, id);
}

int fileId(int file, FileId *id)
{
    return fileId(file, "", AT_EMPTY_PATH, id);
}

int currentFileId(const QByteArray &path, FileId *id)
{
    const int error = fileId(AT_FDCWD, path.constData(), AT_STATX_FORCE_SYNC, id);
    const bool isOnDisk = id->device >> 32;
    if (error || isOnDisk || !id->isRegular())
        return error;
    // sshfs caches its answers for 20 seconds, unless a file is opened.
    int file;
    const int opening = openRegularFile(path, false, &file);
    if (opening)
        return opening == ENOENT || opening == ETIMEDOUT ? opening : 0;
    const int current = currentFileId(file, id);
    fileLayer().close(file);
    return current;
}

int currentFileId(int file, FileId *id)
{
    return fileId(file, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, id);
}

bool isDateAsLeft(qint64 now, qint64 left)
{
    constexpr qint64 steps[] = {2'000'000'000, 1'000'000'000, 10'000'000, 1'000, 100}; // nanoseconds
    return now == left || std::ranges::any_of(steps, [=](qint64 step) {
        return now % step == 0 && qAbs(now - left) < step;
    });
}

// Returns an error only if the folder's own server hangs. The target of a link may be anywhere.
static int lookAtItem(int folder, const dirent &entry, FolderItem *item)
{
    *item = {entry.d_name, {}, entry.d_type == DT_LNK};
    if (entry.d_type == DT_UNKNOWN) // some file systems don't provide the type
        item->isLink =
            fileId(folder, entry.d_name, AT_SYMLINK_NOFOLLOW, &item->file) == 0 && item->file.isLink();
    const int error = fileId(folder, entry.d_name, 0, &item->file);
    if (error)
        item->file = {};
    return error == ETIMEDOUT && !item->isLink ? error : 0;
}

int listFolder(const QByteArray &path, std::vector<FolderItem> *items)
{
    items->clear();
    if (!mayAskFor(path))
        return errno;
    const std::unique_ptr<DIR, int (*)(DIR *)> folder(::opendir(path.constData()), ::closedir);
    if (!folder)
        return errno;
    int error = 0;
    while (!error) {
        errno = 0;
        const dirent *entry = ::readdir(folder.get());
        if (!entry) {
            error = errno;
            break;
        }
        if (strcmp(entry->d_name, ".") != 0 && strcmp(entry->d_name, "..") != 0)
            error = lookAtItem(::dirfd(folder.get()), *entry, &items->emplace_back());
    }
    std::sort(items->begin(), items->end(),
        [](const FolderItem &a, const FolderItem &b) { return a.name < b.name; });
    return error;
}

static int openFile(const QByteArray &path, int flags, quint32 mode, int *file)
{
    do
        *file = fileLayer().open(path.constData(), flags | O_CLOEXEC | O_NOCTTY, mode);
    while (*file < 0 && errno == EINTR);
    return *file < 0 ? errno : 0;
}

int createFile(const QByteArray &path, quint32 mode, int *file)
{
    const int error = openFile(path, O_RDWR | O_CREAT | O_EXCL, mode, file);
    // SFTP has only one error code for everything that a server refuses.
    FileId id;
    return error == EPERM && fileId(path, &id) == 0 ? EEXIST : error;
}

int openRegularFile(const QByteArray &path, bool write, int *file, bool followLinks)
{
    *file = -1;
    // Just opening a device can disturb it, so check the type first. Check again afterward, because the path
    // may lead to another file by then.
    FileId id;
    if (fileId(path, &id, followLinks) == 0 && !id.isRegular())
        return EINVAL;
    const int access = write ? O_RDWR : O_RDONLY;
    const int flags = O_NONBLOCK | (followLinks ? 0 : O_NOFOLLOW);
    if (const int error = openFile(path, access | flags, 0, file))
        return error;
    // This also updates the size. Otherwise, some shares would let us read only as many bytes as the file had
    // earlier.
    if (currentFileId(*file, &id) == 0 && id.isRegular()) {
        ::fcntl(*file, F_SETFL, access);
        return 0;
    }
    fileLayer().close(*file);
    *file = -1;
    return EINVAL;
}

// Linux transfers a bit less than 2 GiB per call.
static constexpr quint64 mostPerCall = 1u << 30;
static constexpr quint64 lastOffset = std::numeric_limits<off_t>::max();

int readAt(int file, quint64 offset, void *buffer, quint64 length, quint64 *done)
{
    *done = 0;
    if (offset > lastOffset)
        return EINVAL;
    length = std::min(length, lastOffset - offset);
    while (*done < length) {
        const ssize_t count = fileLayer().pread(
            file, static_cast<char *>(buffer) + *done, std::min(length - *done, mostPerCall), offset + *done);
        if (count == 0)
            return 0;
        if (count > 0)
            *done += count;
        else if (errno != EINTR)
            return errno;
    }
    return 0;
}

int writeAt(int file, quint64 offset, const void *data, quint64 length)
{
    if (offset > lastOffset || length > lastOffset - offset)
        return EFBIG;
    for (quint64 done = 0; done < length;) {
        const ssize_t count = fileLayer().pwrite(file, static_cast<const char *>(data) + done,
            std::min(length - done, mostPerCall), offset + done);
        if (count == 0)
            return ENOSPC;
        if (count > 0)
            done += count;
        else if (errno != EINTR)
            return errno;
    }
    return 0;
}

QByteArray folderOf(const QByteArray &path)
{
    const qsizetype slash = path.lastIndexOf('/');
    return slash < 0 ? QByteArray(".") : path.first(std::max<qsizetype>(slash, 1));
}

// For file systems where renaming always replaces the target. Creating a hard link fails if another computer
// has just used the name, which we might not see for a minute. Returns nothing if hard links don't work,
// either.
static std::optional<int> renameByLink(const QByteArray &from, const QByteArray &to)
{
    if (fileLayer().link(from.constData(), to.constData()) != 0)
        return errno == EEXIST ? std::optional(EEXIST) : std::nullopt;
    if (fileLayer().remove(from.constData()) == 0)
        return 0;
    const int error = errno;
    if (error == ENOENT) // the server has removed it, but its first answer got lost
        return 0;
    // Otherwise, the new name may be the only one left.
    if (error == EACCES || error == EPERM || error == EROFS)
        fileLayer().remove(to.constData());
    return error;
}

static int renameToFreeName(const QByteArray &from, const QByteArray &to)
{
    if (fileLayer().rename(from.constData(), to.constData(), RENAME_NOREPLACE) == 0)
        return 0;
    if (errno != EINVAL && errno != ENOSYS)
        return errno;
    // This file system can't check for an existing target.
    if (const std::optional<int> error = renameByLink(from, to))
        return *error;
    FileId target;
    if (fileId(to, &target) == 0)
        return EEXIST;
    return fileLayer().rename(from.constData(), to.constData(), 0) == 0 ? 0 : errno;
}

static QString foldedName(const QByteArray &path)
{
    const QString name = QString::fromUtf8(path.sliced(path.lastIndexOf('/') + 1));
    return name.normalized(QString::NormalizationForm_C).toCaseFolded();
}

static bool isListed(const QByteArray &path)
{
    std::error_code error;
    const std::filesystem::path wanted(path.constData());
    std::filesystem::directory_iterator item(folderOf(path).constData(), error);
    for (; !error && item != std::filesystem::directory_iterator(); item.increment(error)) {
        if (item->path().filename() == wanted.filename())
            return true;
    }
    return bool(error);
}

// Whether the target exists only because the file system treats both names as the same. Comparing inode
// numbers doesn't help, because some file systems make up a new one for every spelling.
static bool isOtherSpelling(const QByteArray &from, const QByteArray &to)
{
    return folderOf(from) == folderOf(to) && foldedName(from) == foldedName(to) && !isListed(to);
}

// Gives the file a temporary name first, because renaming it to another spelling may do nothing.
static int changeSpelling(const QByteArray &from, const QByteArray &to)
{
    const QByteArray prefix = folderOf(to) + "/renaming " + QByteArray::number(::getpid()) + '-';
    QByteArray aside;
    int error = EEXIST;
    for (int n = 1; error == EEXIST; ++n) {
        aside = prefix + QByteArray::number(n);
        error = renameToFreeName(from, aside);
    }
    if (error || fileLayer().rename(aside.constData(), to.constData(), 0) == 0)
        return error;
    error = errno;
    renameToFreeName(aside, from);
    return error;
}

int renameNoReplace(const QByteArray &from, const QByteArray &to)
{
    int error = renameToFreeName(from, to);
    if (error == EEXIST && from != to && isOtherSpelling(from, to))
        error = changeSpelling(from, to);
    if (!error)
        renamedFile(from, to);
    return from == to && error == EEXIST ? 0 : error;
}

int makeLink(const QByteArray &target, const QByteArray &path, bool replace)
{
    const QByteArray made = replace ? folderOf(path) + "/.link " + QByteArray::number(::getpid()) : path;
    if (!mayChange(made) || ::symlink(target.constData(), made.constData()) != 0)
        return errno;
    if (!replace || fileLayer().rename(made.constData(), path.constData(), 0) == 0)
        return 0;
    const int error = errno;
    fileLayer().remove(made.constData());
    return error;
}

int flushFile(int file)
{
    while (fileLayer().fsync(file) != 0) {
        if (errno != EINTR)
            return errno;
    }
    return 0;
}

int flushFolder(const QByteArray &folder)
{
    if (!mayAskFor(folder))
        return errno;
    const int file = ::open(folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (file < 0)
        return errno == EACCES ? 0 : errno; // we may write to this folder, but not list it
    const int error = flushFile(file);
    ::close(file);
    return error == EINVAL ? 0 : error; // some network file systems can't flush folders
}

bool isLocked(const QByteArray &path)
{
    // This fails for immutable files, too, even for root.
    return mayAskFor(path) && ::faccessat(AT_FDCWD, path.constData(), W_OK, AT_EACCESS) != 0
        && (errno == EACCES || errno == EPERM || errno == EROFS);
}
}
