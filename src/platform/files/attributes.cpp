/*
 * Reads and writes extended attributes and dates by path, and carries the rights of one file over
 * to another that is already open. Both public functions for rights share one helper, which sets
 * the owner first, then the attributes, then the mode. Errors are returned as errno values, while
 * the reading functions return nullopt. Missing support for attributes or permissions mostly
 * counts as success, because many volumes lack it.
 */
#include "platform/files/attributes.h"

#include <QList>
#include <QtEndian>
#include <cerrno>
#include <fcntl.h>
#include <functional>
#include <limits>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace platform {

// The system returns the size first, but the value may have grown before we read it.
static std::optional<QByteArray> fetch(const std::function<ssize_t(char *data, size_t size)> &call)
{
    QByteArray value;
    for (;;) {
        const ssize_t size = call(nullptr, 0);
        // An attribute that exists but is empty gives an empty array; nullopt is for failures and
        // missing attributes.
        if (size <= 0)
            return size == 0 ? std::optional(QByteArray("")) : std::nullopt;
        value.resize(size);
        const ssize_t done = call(value.data(), value.size());
        if (done >= 0) {
            value.truncate(done);
            return value;
        }
        // ERANGE means that the value grew between the two calls, so ask for the size again.
        if (errno != ERANGE)
            return std::nullopt;
    }
}

std::optional<QByteArray> readAttribute(const QByteArray &path, const QByteArray &name)
{
    return fetch(
        [&](char *data, size_t size) { return ::lgetxattr(path.constData(), name.constData(), data, size); });
}

int writeAttribute(const QByteArray &path, const QByteArray &name, const QByteArray &value)
{
    return ::lsetxattr(path.constData(), name.constData(), value.constData(), value.size(), 0) == 0 ? 0
                                                                                                    : errno;
}

int removeAttribute(const QByteArray &path, const QByteArray &name)
{
    const bool isGone = ::lremovexattr(path.constData(), name.constData()) == 0 || errno == ENODATA
        || errno == EOPNOTSUPP; // this file system has none
    return isGone ? 0 : errno;
}

static constexpr qint64 nanosecondsEach = 1000;

std::optional<qint64> storedCreationDate(const QByteArray &path, bool followLinks)
{
    constexpr qint64 latest = std::numeric_limits<qint64>::max() / nanosecondsEach;
    char bytes[sizeof(qint64)];
    const ssize_t size = (followLinks ? ::getxattr : ::lgetxattr)(
        path.constData(), creationDateAttribute, bytes, sizeof bytes);
    const auto date = size == sizeof bytes ? qFromLittleEndian<qint64>(bytes) : 0;
    // The limits keep the multiplication by 1000 from overflowing. A stored 0 counts as no date,
    // and so does a value that isn't 8 bytes long.
    return date && date >= -latest && date <= latest ? std::optional(date * nanosecondsEach) : std::nullopt;
}

int storeCreationDate(const QByteArray &path, qint64 nanoseconds)
{
    char bytes[sizeof(qint64)];
    qToLittleEndian(nanoseconds / nanosecondsEach, bytes);
    return writeAttribute(path, creationDateAttribute, QByteArray(bytes, sizeof bytes));
}

int setModificationDate(const QByteArray &path, qint64 nanoseconds)
{
    constexpr qint64 second = 1'000'000'000;
    // Never negative, even for dates before 1970.
    const qint64 rest = (nanoseconds % second + second) % second;
    // For 1.5 seconds before 1970, rest is 500,000,000, and the seconds are -2. Subtracting the
    // rest first makes the division exact, so it can't round towards zero.
    const timespec dates[] = {{0, UTIME_OMIT}, {(nanoseconds - rest) / second, rest}};
    return ::utimensat(AT_FDCWD, path.constData(), dates, AT_SYMLINK_NOFOLLOW) == 0 ? 0 : errno;
}

// Copies the attributes whose names start with `beginning`; if that is empty, all of them.
static int copyAttributes(const QByteArray &from, int to, const QByteArray &beginning)
{
    const auto names =
        fetch([&](char *data, size_t size) { return ::llistxattr(from.constData(), data, size); });
    if (!names)
        return 0; // the file system doesn't support attributes
    for (const QByteArray &name : names->split('\0')) {
        // The list ends with a terminator, so split() also returns an empty name, which is skipped
        // here.
        const bool isWanted = !name.isEmpty() && name.startsWith(beginning);
        const auto value = isWanted ? readAttribute(from, name) : std::nullopt;
        // We may not have permission to write the system's attributes, but people's own ones must not get
        // lost.
        if (value && ::fsetxattr(to, name.constData(), value->constData(), value->size(), 0) != 0
            && name.startsWith("user."))
            return errno;
    }
    return 0;
}

static int copyRights(
    const QByteArray &from, int to, const QByteArray &attributes, mode_t never, mode_t always)
{
    struct stat old;
    if (::lstat(from.constData(), &old) != 0)
        return errno;
    // Leaves out the set-user-ID, set-group-ID and sticky bits.
    mode_t mode = old.st_mode & 0777;
    // Giving a file to another owner usually needs privileges, so the second attempt changes only
    // the group. If that fails too, 0664 becomes 0644 below.
    if (::fchown(to, old.st_uid, old.st_gid) != 0 && ::fchown(to, uid_t(-1), old.st_gid) != 0) {
        // The file now has another group, which must not get the old group's permissions. So it gets those of
        // everybody.
        mode = (mode & ~070u) | ((mode & 07) << 3);
    }
    ::fremovexattr(to, "system.posix_acl_access"); // new files get one from some folders
    // An access list also changes the permission bits, so the attributes must be copied before the
    // mode is set.
    if (const int error = copyAttributes(from, to, attributes))
        return error;
    // Some file systems don't store permissions.
    return ::fchmod(to, (mode & ~never) | always) == 0 || errno == EPERM || errno == EOPNOTSUPP ? 0 : errno;
}

int copyRights(const QByteArray &from, int to)
{
    return copyRights(from, to, {}, 0, 0);
}

int copyReaders(const QByteArray &from, int to)
{
    // A source with 0755 or 0444 gives 0644 here. The prefix "system." selects access lists but
    // not people's own attributes, so a failure to write an attribute doesn't end the copying of
    // rights.
    constexpr mode_t runs = 0111, ownerReadsAndWrites = 0600;
    return copyRights(from, to, "system.", runs, ownerReadsAndWrites);
}
}
