/*
 * Copies a file, link or folder tree to a hidden name beside the target and then renames it, so
 * that the target's name doesn't stand for half a copy. copyItem() checks the paths and hands the
 * work to one TreeCopy, whose copy() chooses a method by the kind of item; copyFolder() calls
 * copy() again for what the folder contains. File data goes through copyContent() in pieces, and
 * the observer is asked between them. Owner, attributes, mode and dates follow once the contents
 * are there. The TreeCopy remembers across the whole tree which hard links it has met and whether
 * the kernel can copy data.
 */
#include "platform/files/copying.h"

#include "platform/files/acceptednames.h"
#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/otherwriters.h"
#include "platform/files/unfinished.h"

#include <QByteArrayList>
#include <QScopeGuard>
#include <algorithm>
#include <cerrno>
#include <climits>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <map>
#include <memory>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace platform {
namespace {
// Reads only the names. listFolder() also looks at each file, which takes twice as long for small files.
int namesInFolder(const QByteArray &path, QByteArrayList *names)
{
    const std::unique_ptr<DIR, int (*)(DIR *)> folder(::opendir(path.constData()), ::closedir);
    if (!folder)
        return errno;
    // readdir() returns null both at the end and after a failure. Only errno tells them apart, so
    // it's set to 0 before each call.
    for (errno = 0; const dirent *entry = ::readdir(folder.get()); errno = 0) {
        if (const QByteArray name = entry->d_name; name != "." && name != "..")
            *names << name;
    }
    return errno;
}

bool liesInside(const QByteArray &path, const FileId &folder)
{
    std::error_code error;
    // The target may not exist yet, so this starts from its folder. Links are resolved first, so
    // that the parents are the real ones.
    std::filesystem::path place = std::filesystem::canonical(folderOf(path).constData(), error);
    for (FileId around; !error; place = place.parent_path()) {
        if (fileId(QByteArray(place.c_str()), &around) == 0 && around.sameFile(folder))
            return true;
        // The parent of "/" is "/" again, so the loop would never end without this.
        if (!place.has_relative_path())
            break;
    }
    return false;
}

class TreeCopy {
public:
    TreeCopy(const CopyOptions &options, CopyObserver &observer)
        : m_options(options)
        , m_observer(observer)
    {
    }

    int copy(const QByteArray &from, const QByteArray &to);

private:
    using Status = struct stat;
    static constexpr off_t pieceSize = 4 << 20; // even a slow card writes this in less than a second

    int copyFolder(const QByteArray &from, const QByteArray &to, const Status &source);
    int copyLink(const QByteArray &from, const QByteArray &to, const Status &source);
    int copyFile(const QByteArray &from, const QByteArray &to, const Status &source);
    int copyContent(int from, int to, const Status &source);
    int copyPiece(int from, int to, off_t offset, off_t length, quint64 *done);
    void keepFacts(const QByteArray &from, int to, const Status &source);
    bool keepsFacts() const { return m_options.rights != CopyOptions::Rights::AsNew; }

    const CopyOptions m_options;
    CopyObserver &m_observer;
    // From device and inode of a source file to the path of its first copy, which later names of
    // the same file are linked to.
    std::map<std::pair<dev_t, ino_t>, QByteArray> m_copiesOfHardLinks;
    // st_mode is 0 until this folder has been created, and stays 0 if the source is a single file
    // or link.
    Status m_top = {}; // the top folder of the copy
    // Tells this EINVAL from others, so that copyFolder() doesn't offer the observer to leave the
    // folder out.
    bool m_hasMetItself = false;
    bool m_kernelCopies = true;
    QByteArray m_buffer;
    // As long as the longest list that Linux returns, so one call is enough. All items share it.
    QByteArray m_attributeNames{XATTR_LIST_MAX, Qt::Uninitialized};
};

int TreeCopy::copy(const QByteArray &from, const QByteArray &to)
{
    // Asking before each item lets people stop even in a folder full of empty files or links,
    // which have no pieces.
    if (!m_observer.goesOnAfter(0))
        return ECANCELED;
    Status source;
    if (::lstat(from.constData(), &source) != 0)
        return errno;
    return S_ISREG(source.st_mode) ? copyFile(from, to, source)
        : S_ISDIR(source.st_mode)  ? copyFolder(from, to, source)
        : S_ISLNK(source.st_mode)  ? copyLink(from, to, source)
                                   : ENOTSUP;
}

int TreeCopy::copyFolder(const QByteArray &from, const QByteArray &to, const Status &source)
{
    // If a folder is mounted a second time, its path doesn't show that it's inside the source.
    m_hasMetItself = m_top.st_mode != 0 && source.st_dev == m_top.st_dev && source.st_ino == m_top.st_ino;
    if (m_hasMetItself)
        return EINVAL;
    QByteArrayList names;
    // Reading all names first closes the folder before the recursion, so a deep tree doesn't keep
    // many folders open.
    if (const int error = namesInFolder(from, &names))
        return error;
    // With 0700, others can't look into the unfinished copy, and we can fill it even if the source
    // is write-protected. keepFacts() sets the real mode later.
    if (::mkdir(to.constData(), keepsFacts() ? S_IRWXU : ACCESSPERMS) != 0)
        return errno;
    if (m_top.st_mode == 0 && ::lstat(to.constData(), &m_top) != 0)
        return errno;
    for (const QByteArray &name : names) {
        const int error = copy(from + '/' + name, acceptedPath(to + '/' + name));
        if (error == 0)
            continue;
        // A stop or a full disk would affect the remaining items as well, so the observer isn't
        // asked about these errors.
        if (m_hasMetItself || error == ECANCELED || error == ENOSPC || error == EDQUOT
            || !m_observer.mayLeaveOut(from + '/' + name, error))
            return error;
    }
    // Only after the contents are copied, because creating files changes the folder's date, and
    // its final mode may forbid creating them.
    const int folder = ::open(to.constData(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (folder >= 0) {
        keepFacts(from, folder, source);
        ::close(folder);
    }
    return 0;
}

int TreeCopy::copyLink(const QByteArray &from, const QByteArray &to, const Status &source)
{
    // readlink() writes no terminator. The array is zeroed and has one byte more than the call may
    // fill.
    char text[PATH_MAX + 1] = {};
    if (::readlink(from.constData(), text, PATH_MAX) < 0 || ::symlink(text, to.constData()) != 0)
        return errno;
    if (keepsFacts()) {
        std::ignore = ::lchown(to.constData(), source.st_uid, source.st_gid);
        const timespec dates[] = {source.st_atim, source.st_mtim};
        ::utimensat(AT_FDCWD, to.constData(), dates, AT_SYMLINK_NOFOLLOW);
    }
    return 0;
}

int TreeCopy::copyFile(const QByteArray &from, const QByteArray &to, const Status &source)
{
    m_observer.beginsFile(from, source.st_size);
    const auto twin = m_copiesOfHardLinks.find({source.st_dev, source.st_ino});
    // If linking fails, for example because the volume has no hard links, the file is copied like
    // any other.
    if (twin != m_copiesOfHardLinks.end() && ::link(twin->second.constData(), to.constData()) == 0) {
        m_observer.goesOnAfter(source.st_size);
        return 0;
    }
    int original = -1, copy = -1;
    if (const int error = openRegularFile(from, false, &original, false))
        return error;
    const auto closeOriginal = qScopeGuard([&] { ::close(original); });
    // Only the owner can read the copy until keepFacts() sets the rights of the source.
    if (const int error = createFile(to, keepsFacts() ? S_IRUSR | S_IWUSR : DEFFILEMODE, &copy))
        return error;
    int error = copyContent(original, copy, source);
    if (!error)
        keepFacts(from, copy, source);
    // If the copy will replace a file, its data must be on the disk before the rename. Otherwise a
    // crash could leave neither the old nor the new contents.
    if (!error && (m_options.flushes || m_options.replaces))
        error = flushFile(copy);
    // Some shares don't report a full disk until now.
    if (fileLayer().close(copy) != 0 && errno != EINTR && !error)
        error = errno;
    // Within a tree, the observer may let the copying go on after this error, so the incomplete
    // file must be removed here.
    if (error && m_top.st_mode != 0) // copyItem() removes a single file
        fileLayer().remove(to.constData());
    else if (!error && source.st_nlink > 1)
        m_copiesOfHardLinks.insert({{source.st_dev, source.st_ino}, to});
    return error;
}

// Keeps the holes of sparse files. Otherwise, the image of a large, empty disk could fill the target.
int TreeCopy::copyContent(int from, int to, const Status &source)
{
    // Fewer allocated bytes than the size suggest holes. Other files skip the searches for them.
    const bool hasHoles = source.st_blocks * S_BLKSIZE < source.st_size;
    for (off_t offset = 0; offset < source.st_size;) {
        // Take 100 MB with data only at 0 to 1 and 60 to 61 MB. The first round copies 1 MB. The
        // second starts at 60 and reports 59 + 1 MB. In the third, ENXIO says that no data
        // follows, so start becomes 100, length is 0, and 39 MB are reported. After other errors,
        // holes are copied as ordinary data.
        off_t start = hasHoles ? ::lseek(from, offset, SEEK_DATA) : offset;
        if (start < 0)
            start = errno == ENXIO ? source.st_size : offset;
        const off_t hole = hasHoles ? ::lseek(from, start, SEEK_HOLE) : -1;
        const off_t length = std::min(pieceSize, (hole > start ? hole : source.st_size) - start);
        quint64 done = 0;
        if (const int error = length > 0 ? copyPiece(from, to, start, length, &done) : 0)
            return error;
        if (length > 0 && done == 0)
            return EIO; // the file has become shorter in the meantime
        if (!m_observer.goesOnAfter(start - offset + done))
            return ECANCELED;
        offset = start + off_t(done);
    }
    if (!hasHoles)
        return 0;
    if (::lseek(from, 0, SEEK_END) < source.st_size)
        return EIO; // the file was cut off in the meantime, which looked like a hole
    // Nothing was written for a hole at the end, so the copy is still too short and gets its full
    // size here.
    return fileLayer().ftruncate(to, source.st_size) != 0 ? errno : 0;
}

// If the kernel can't copy the data, this reads and writes it, which also shows the real error.
int TreeCopy::copyPiece(int from, int to, off_t offset, off_t length, quint64 *done)
{
    if (m_kernelCopies) {
        off_t reading = offset, writing = offset;
        if (const ssize_t count = ::copy_file_range(from, &reading, to, &writing, length, 0); count > 0) {
            *done = count;
            return 0;
        }
        // Stays off for the rest of the tree, so the failing call isn't repeated for each piece.
        m_kernelCopies = false;
    }
    constexpr off_t staysInCache = 256 << 10;
    m_buffer.resize(staysInCache);
    // Copies at most 256 KiB, even if more was asked for. copyContent() goes on after `done`
    // bytes, so a full piece of 4 MiB takes 16 rounds.
    const int error = readAt(from, offset, m_buffer.data(), std::min(length, staysInCache), done);
    return error ? error : writeAt(to, offset, m_buffer.constData(), *done);
}

// Some volumes can't store these, which isn't an error.
void TreeCopy::keepFacts(const QByteArray &from, int to, const Status &source)
{
    if (!keepsFacts())
        return;
    mode_t mode = source.st_mode & ALLPERMS;
    if (m_options.rights == CopyOptions::Rights::KeptButWritable)
        mode |= S_IWUSR;
    // Changing the owner can clear the set-user-ID and set-group-ID bits, so this must come before
    // fchmod().
    if (::fchown(to, source.st_uid, source.st_gid) != 0) {
        std::ignore = ::fchown(to, uid_t(-1), source.st_gid);
        // Otherwise, programs would run with the permissions of the person who copied them.
        mode &= ~mode_t(S_ISUID | S_ISGID);
    }
    const ssize_t size = ::llistxattr(from.constData(), m_attributeNames.data(), m_attributeNames.size());
    // Without the last terminator, split() gives no empty name: "user.a" and "user.b" take 14
    // bytes, of which 13 are split.
    QByteArrayList names = size > 0 ? m_attributeNames.first(size - 1).split('\0') : QByteArrayList();
    // Copy access lists last, because they may forbid writing the other attributes.
    std::ranges::partition(names, [](const QByteArray &name) { return !name.startsWith("system."); });
    for (const QByteArray &name : std::as_const(names)) {
        if (const std::optional<QByteArray> value = readAttribute(from, name))
            ::fsetxattr(to, name.constData(), value->constData(), value->size(), 0);
    }
    ::fchmod(to, mode);
    const timespec dates[] = {source.st_atim, source.st_mtim};
    ::futimens(to, dates);
}
}

static bool isOnReadOnlyDisk(const QByteArray &path)
{
    struct statvfs disk = {};
    return ::statvfs(path.constData(), &disk) == 0 && (disk.f_flag & ST_RDONLY);
}

// Also true if the source is a link to the target, because after replacing the target, it would lead to
// itself.
bool isCopyOntoItself(const QByteArray &source, const QByteArray &target)
{
    FileId old, item;
    return fileId(target, &old) == 0
        && ((fileId(source, &item) == 0 && item.sameFile(old))
            || (fileId(source, &item, true) == 0 && item.sameFile(old)));
}

int copyItem(
    const QByteArray &source, const QByteArray &target, const CopyOptions &options, CopyObserver &observer)
{
    FileId item, old;
    if (const int error = fileId(source, &item))
        return error;
    // Must come before the check for an existing target, which would report EEXIST for a file
    // copied onto itself.
    if (isCopyOntoItself(source, target))
        return 0;
    if (fileId(target, &old) == 0 && (!options.replaces || item.isFolder() || old.isFolder()))
        return EEXIST;
    if (item.isFolder() && liesInside(target, item))
        return EINVAL;

    // In the target's own folder, so that the final rename normally stays on one volume and
    // needn't move any data.
    UnfinishedFile copy(hiddenNameBeside(target));
    const QByteArray &hidden = copy.path();
    CopyOptions adapted = options;
    if (options.rights == CopyOptions::Rights::Kept && isOnReadOnlyDisk(source))
        adapted.rights = CopyOptions::Rights::KeptButWritable;
    int error = TreeCopy(adapted, observer).copy(source, hidden);
    // The check at the beginning isn't enough, because another program may have created the target
    // during a long copy.
    if (!error && !options.replaces)
        error = renameNoReplace(hidden, target);
    else if (!error && fileLayer().rename(hidden.constData(), target.constData(), 0) != 0)
        error = errno;
    if (error)
        copy.giveUp();
    else
        wroteFile(target);
    return error;
}
}
