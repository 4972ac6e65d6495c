/*
 * Reads a folder in two passes: first the names, then sizes, dates and extended attributes entry
 * by entry. In between, companion files are matched and a sieve can drop entries, which spares
 * them the slow second pass. The entries' names are views into one shared buffer, which must not
 * change after the first pass. An error of a single entry is kept in that entry, while errors of
 * the folder itself end the reading.
 */
#include "platform/files/folderreading.h"

#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"

#include <QList>
#include <QScopeGuard>
#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <string_view>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <unordered_set>

namespace platform {

static constexpr int folderFlags = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;

// If a path is too long for one call, opens it step by step. Returns -1 and sets errno after a failure.
static int openFolder(const QByteArray &path)
{
    if (path.size() < PATH_MAX)
        return fileLayer().open(path.constData(), folderFlags, 0);
    // Cuts at the first slash that leaves at most PATH_MAX - 2 bytes for openat(). If PATH_MAX is
    // 4096 and the path has 5000 bytes, the search starts at 905. The part above may still be too
    // long, hence the recursion.
    const qsizetype cut = path.indexOf('/', path.size() - PATH_MAX + 1);
    const int above = cut > 0 ? openFolder(path.first(cut)) : -1;
    if (above < 0)
        return -1;
    const int folder = ::openat(above, path.constData() + cut + 1, folderFlags);
    const int error = errno;
    ::close(above);
    // close() may overwrite errno, but the caller needs that of openat().
    errno = error;
    return folder;
}

static FolderEntry::Kind kindOf(mode_t mode)
{
    if (S_ISDIR(mode))
        return FolderEntry::Folder;
    if (S_ISLNK(mode))
        return FolderEntry::Link;
    return S_ISREG(mode) ? FolderEntry::File : FolderEntry::Other;
}

static int readNames(int folder, const std::atomic<bool> &stop, FolderListing *listing, bool *knowsKinds)
{
    alignas(dirent64) char buffer[32 << 10];
    for (ssize_t size; (size = ::getdents64(folder, buffer, sizeof buffer)) != 0;) {
        if (size < 0 || stop)
            return stop ? ECANCELED : errno;
        for (const char *at = buffer; at < buffer + size;) {
            const auto *found = reinterpret_cast<const dirent64 *>(at);
            const std::string_view name = at + offsetof(dirent64, d_name);
            at += found->d_reclen;
            if (name == "." || name == "..")
                continue;
            listing->names.insert(listing->names.end(), name.data(), name.data() + name.size() + 1);
            FolderEntry &entry = listing->entries.emplace_back();
            entry.inode = found->d_ino;
            *knowsKinds &= found->d_type != DT_UNKNOWN;
            entry.kind = found->d_type == DT_UNKNOWN ? FolderEntry::File : kindOf(DTTOIF(found->d_type));
        }
    }
    // The views are set only now, because the buffer moves while it grows. Names and entries were
    // added in the same order: after "a" at 0, the next name starts at 0 + 1 + 1 = 2. Nothing
    // empties the listing first, so pass a fresh one.
    const char *name = listing->names.data();
    for (FolderEntry &entry : listing->entries) {
        entry.name = QByteArrayView(name);
        name += entry.name.size() + 1;
    }
    return 0;
}

// Subvolumes have their own device numbers, so compare these only if the mount's ID is unknown.
static bool liesOn(const FileId &root, quint64 mount, quint64 device)
{
    return root.mount ? mount == root.mount : device == root.device;
}

static void readFacts(int folder, const FileId &root, FolderEntry &entry)
{
    constexpr unsigned wanted =
        STATX_TYPE | STATX_NLINK | STATX_SIZE | STATX_MTIME | STATX_CTIME | STATX_BTIME | STATX_MNT_ID;
    struct statx found;
    // Neither follows a link nor triggers an automount. After a failure, for instance because the
    // file was just deleted, the entry keeps the inode and kind from readNames().
    if (::statx(folder, entry.name.data(), AT_SYMLINK_NOFOLLOW | AT_NO_AUTOMOUNT, wanted, &found) != 0) {
        entry.error = errno;
        return;
    }
    entry.kind = kindOf(found.stx_mode);
    entry.size = found.stx_size;
    if (found.stx_mask & STATX_BTIME) {
        entry.birth = found.stx_btime.tv_sec;
        entry.ownBirth = found.stx_btime.tv_sec * 1'000'000'000 + found.stx_btime.tv_nsec;
    }
    entry.modified = found.stx_mtime.tv_sec;
    constexpr qint64 timeToCopy = 2; // seconds, until a new file has all its attributes
    // Uses the file system's own birth, because readAttributes() replaces it only later. With a
    // birth of 1000, a change at 1002 still counts as part of the creation, but one at 1003 is
    // stored.
    if (found.stx_ctime.tv_sec > entry.birth + timeToCopy)
        entry.touched = found.stx_ctime.tv_sec;
    entry.hasOtherNames = found.stx_nlink > 1;
    entry.isMountPoint = found.stx_attributes & STATX_ATTR_AUTOMOUNT
        || !liesOn(root, found.stx_mnt_id, quint64(found.stx_dev_major) << 32 | found.stx_dev_minor);
}

// Since Linux 6.13, this works without the full path, which the system would have to resolve for every file.
static ssize_t listAttributes(int folder, const QByteArray &path, const char *name, char *list, size_t size)
{
#if defined(__x86_64__) || defined(__aarch64__)
    constexpr long listxattrat = 465;
    // Tried once per process, asking only for the size. EOPNOTSUPP means that the call exists, but
    // the root file system has no attributes.
    static const bool isKnown =
        ::syscall(listxattrat, AT_FDCWD, "/", 0, nullptr, size_t(0)) >= 0 || errno == EOPNOTSUPP;
    if (isKnown)
        return ::syscall(listxattrat, folder, name, AT_SYMLINK_NOFOLLOW, list, size);
#else
    Q_UNUSED(folder);
#endif
    return ::llistxattr(QByteArray(path + '/' + name).constData(), list, size);
}

static void readAttributes(int folder, const QByteArray &path, FolderEntry &entry)
{
    const char *name = entry.name.data();
    // Most files have none, and it's faster to get only the size.
    if (listAttributes(folder, path, name, nullptr, 0) <= 0)
        return;
    char list[512];
    const ssize_t size = listAttributes(folder, path, name, list, sizeof list);
    // If the names need more than 512 bytes, none are read. The entry then counts as having
    // attributes, and a stored date is looked up in case there is one. The loop doesn't run,
    // because size is -1.
    bool hasDate = size < 0 && errno == ERANGE;
    entry.hasAttributes |= hasDate;
    for (const char *at = list; at < list + size; at += std::strlen(at) + 1) {
        const std::string_view attribute = at;
        if (attribute == creationDateAttribute)
            hasDate = true;
        else if (!attribute.starts_with("security.") && !attribute.starts_with("system."))
            entry.hasAttributes = true;
    }
    // Only `birth` is replaced, after conversion to seconds; `ownBirth` keeps the file system's
    // value.
    if (const auto date = hasDate ? storedCreationDate(path + '/' + name) : std::nullopt)
        entry.birth = *date / 1'000'000'000;
}

// A companion is named like its owner with "._" in front, so "._a.txt" marks "a.txt". This
// overwrites hasAttributes, so it must run before readAttributes(), and also before the sieve,
// which might drop the companions.
static void findCompanions(std::vector<FolderEntry> &entries)
{
    std::unordered_set<std::string_view> owners;
    for (const FolderEntry &entry : entries) {
        if (entry.name.startsWith("._"))
            owners.insert(entry.name.data() + 2);
    }
    if (owners.empty())
        return;
    for (FolderEntry &entry : entries)
        entry.hasAttributes = owners.contains(entry.name.data());
}

static int readLastChange(int folder, qint64 *changed)
{
    struct stat found;
    if (::fstat(folder, &found) != 0)
        return errno;
    const auto nanoseconds = [](const timespec &time) { return time.tv_sec * 1'000'000'000 + time.tv_nsec; };
    *changed = std::max(nanoseconds(found.st_mtim), nanoseconds(found.st_ctim));
    return 0;
}

int readFolder(const QByteArray &path, const FileId &root, const std::atomic<bool> &stop,
    FolderListing *listing, const FolderSieve &sieve)
{
    const int folder = openFolder(path);
    // A file or link has taken the folder's place, so the folder itself is gone.
    if (folder < 0)
        return errno == ENOTDIR || errno == ELOOP ? ENOENT : errno;
    const auto close = qScopeGuard([=] { fileLayer().close(folder); });
    FileId id;
    if (const int error = fileId(folder, &id))
        return error;
    if (!liesOn(root, id.mount, id.device))
        return ENOENT;
    bool knowsKinds = true;
    if (const int error = readNames(folder, stop, listing, &knowsKinds))
        return error;
    if (const int error = readLastChange(folder, &listing->changed))
        return error;
    findCompanions(listing->entries);
    if (sieve && knowsKinds)
        sieve(listing->entries);

    // Sort entries by their position on the disk, so that its head doesn't have to jump back and forth.
    std::vector<FolderEntry *> entries;
    entries.reserve(listing->entries.size());
    for (FolderEntry &entry : listing->entries)
        entries.push_back(&entry);
    // The inode number stands in for the position. Only pointers are sorted, so the listing keeps
    // its order. They are taken after the sieve, because removing entries moves the others.
    std::sort(entries.begin(), entries.end(), [](auto *a, auto *b) { return a->inode < b->inode; });
    for (FolderEntry *entry : entries) {
        if (stop)
            return ECANCELED;
        readFacts(folder, root, *entry);
        if (!entry->error && !entry->isMountPoint)
            readAttributes(folder, path, *entry);
    }
    return 0;
}

bool isPackage(const QByteArray &path)
{
    static const QList<QByteArray> suffixes = QByteArray(
        "app bundle framework plugin kext pkg mpkg rtfd pages numbers key band logicx photoslibrary "
        "aplibrary imovielibrary fcpbundle musiclibrary tvlibrary lrdata sparsebundle dvdmedia eyetv pxd "
        "xcodeproj xcworkspace scptd workflow")
                                                  .split(' ');
    const qsizetype dot = path.lastIndexOf('.');
    // The dot must be in the last part of the path: "/a.b/c" has its last dot at 2, but its last
    // slash at 4. Names without a dot end here, too, even if there is an Info.plist inside.
    if (dot <= path.lastIndexOf('/'))
        return false;
    FileId id;
    // Looks on the disk only if the suffix is unknown.
    return suffixes.contains(path.sliced(dot + 1).toLower())
        || fileId(path + "/Contents/Info.plist", &id) == 0;
}
}
