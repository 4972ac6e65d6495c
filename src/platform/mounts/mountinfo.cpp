/*
 * Turns the kernel's text about mounts into Mount records and works out from them which mounts are
 * volumes, which volume a path lies on and whether a path waits for a mount. Parsing keeps the
 * order of the text, and the search for duplicates relies on it. volumeMounts() and placeOf() both
 * drop pseudo and hidden mounts first and then ask originalOf(), so they agree on what a volume
 * is. Paths are compared as plain bytes through pathInside(), so links must be resolved
 * beforehand.
 */
#include "platform/mounts/mountinfo.h"

#include <QDir>
#include <QFile>
#include <QUrl>
#include <algorithm>
#include <filesystem>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

namespace platform {

// Spaces, tabs, line breaks and backslashes are written as \040, \011, \012 and \134.
static QByteArray withoutOctalEscapes(const QByteArray &text)
{
    QByteArray plain;
    plain.reserve(text.size());
    // The check of the length lets a backslash near the end of the text be copied as it is.
    const auto digit = [&](qsizetype i) { return i < text.size() && text[i] >= '0' && text[i] <= '7'; };
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && digit(i + 1) && digit(i + 2) && digit(i + 3)) {
            // For \040 this is 0 * 64 + 4 * 8 + 0 = 32, a space.
            plain += char((text[i + 1] - '0') * 64 + (text[i + 2] - '0') * 8 + (text[i + 3] - '0'));
            // With the loop's own step, this skips the whole escape. So \134040 becomes the text
            // \040 and isn't decoded a second time.
            i += 3;
        } else {
            plain += text[i];
        }
    }
    return plain;
}

// 36 35 98:0 /root /mount/path rw,noatime master:1 - ext4 /dev/sda1 rw,errors=continue
static std::optional<Mount> parseLine(const QByteArray &line)
{
    const QList<QByteArray> fields = line.split(' ');
    // The number of optional fields such as master:1 varies, and "-" ends them. The six fields
    // before them are fixed, so the search starts at 6. In the example, the separator is field 7,
    // the type field 8 and the source field 9.
    const qsizetype separator = fields.indexOf("-", 6);
    // The type and the source must follow the separator. The empty text after the last line break
    // is dropped here too.
    if (separator < 0 || fields.size() < separator + 3)
        return {};
    const QList<QByteArray> device = fields[2].split(':');
    if (device.size() != 2)
        return {};
    Mount mount;
    mount.id = fields[0].toULongLong();
    mount.parent = fields[1].toULongLong();
    mount.major = device[0].toUInt();
    mount.minor = device[1].toUInt();
    mount.root = withoutOctalEscapes(fields[3]);
    mount.path = withoutOctalEscapes(fields[4]);
    mount.readOnly = fields[5].split(',').contains("ro");
    mount.type = fields[separator + 1];
    mount.source = withoutOctalEscapes(fields[separator + 2]);
    const QList<QByteArray> options = fields.value(separator + 3).split(',');
    // A mount can be read-only by itself, or its whole file system can be. Either is enough.
    mount.readOnly = mount.readOnly || options.contains("ro");
    // Both sides are still escaped here, so fields[3] is used and not mount.root. With the option
    // subvol=/@home, the root /@home is the top of a subvolume, but /@home/anna is a folder in it.
    mount.wholeVolume = mount.root == "/" || options.contains("subvol=" + fields[3]);
    return mount;
}

dev_t blockDeviceOf(const Mount &mount)
{
    struct stat node = {};
    // Without a major number, the device is looked up through the source. If that isn't the node
    // of a block device, the result is 0.
    if (mount.major != 0)
        return makedev(mount.major, mount.minor);
    return stat(mount.source.constData(), &node) == 0 && S_ISBLK(node.st_mode) ? node.st_rdev : 0;
}

// Lines that can't be parsed are skipped. An entry added for the top has nothing but its path, so
// its id and device numbers are 0, and holdsFiles() accepts it for the path alone.
QList<Mount> parseMountInfo(QByteArrayView text)
{
    QList<Mount> mounts;
    for (const QByteArray &line : text.toByteArray().split('\n')) {
        if (const std::optional<Mount> mount = parseLine(line))
            mounts.append(*mount);
    }
    // In a chroot, the top needn't be a mount point.
    if (!mounts.isEmpty() && std::ranges::find(mounts, "/", &Mount::path) == mounts.end())
        mounts.prepend({.path = "/"});
    return mounts;
}

QList<Mount> currentMounts()
{
    QFile file("/proc/self/mountinfo");
    if (!file.open(QFile::ReadOnly))
        return {};
    QList<Mount> mounts = parseMountInfo(file.readAll());
    // Containers can mount single files, such as /etc/hosts.
    mounts.removeIf([](const Mount &mount) {
        struct stat status;
        // The source is checked first, so that stat() isn't called on network shares, where it
        // could wait for a server. If stat() fails, the mount stays in the list.
        return mount.source.startsWith("/dev/") && stat(mount.path.constData(), &status) == 0
            && !S_ISDIR(status.st_mode);
    });
    return mounts;
}

// An empty result means the folder itself, and no result means that the path is outside.
// "/mnt/usb/a" in "/mnt" gives "usb/a", but in "/mnt/us" it gives nothing, because the match must
// end at a slash.
std::optional<QByteArray> pathInside(const QByteArray &path, const QByteArray &folder)
{
    if (path == folder)
        return QByteArray("");
    // "/" already ends with a slash. With a second one, no normal path would match.
    const QByteArray start = folder.endsWith('/') ? folder : folder + '/';
    if (!path.startsWith(start))
        return {};
    return path.mid(start.size());
}

static bool isBelow(const QByteArray &path, std::initializer_list<const char *> folders)
{
    return std::any_of(folders.begin(), folders.end(),
        [&](const char *folder) { return pathInside(path, folder).has_value(); });
}

static bool isPeoplesFolder(const QByteArray &path)
{
    return isBelow(path, {"/media", "/mnt", "/run/media"});
}

bool isSystemFolder(const QByteArray &path)
{
    // This must come before the list below, because /run/media is also inside /run.
    if (isPeoplesFolder(path))
        return false;
    return path.contains("/.")
        || isBelow(path,
            {"/boot", "/dev", "/efi", "/etc", "/proc", "/run", "/snap", "/sys", "/tmp", "/usr", "/var"});
}

bool isNetworkFileSystem(const Mount &mount)
{
    static const QList<QByteArray> types = {"nfs", "nfs4", "cifs", "smb3", "smbfs", "ncpfs", "afs", "ceph",
        "davfs", "fuse.sshfs", "fuse.davfs", "fuse.davfs2", "fuse.curlftpfs", "fuse.glusterfs", "fuse.ceph",
        "fuse.rclone", "fuse.s3fs", "fuse.smbnetfs"};
    // The type "fuse" alone doesn't tell which program is behind it, so a URL as the source
    // decides.
    return types.contains(mount.type) || (mount.type == "fuse" && mount.source.contains("://"));
}

bool holdsShares(const Mount &mount)
{
    return mount.type == "fuse.gvfsd-fuse";
}

// The order of the checks matters: the top counts even if it's an overlay, as in a container, and
// network types are accepted before the source is looked at.
static bool holdsFiles(const Mount &mount)
{
    if (mount.path == "/" || isNetworkFileSystem(mount))
        return true;
    // These are in memory or in an image. They belong to the system, unless people mount them where volumes
    // usually are.
    static const QList<QByteArray> systemTypes = {"tmpfs", "ramfs", "squashfs", "erofs", "overlay"};
    if (systemTypes.contains(mount.type))
        return isPeoplesFolder(mount.path);
    if (mount.type == "fuseblk" || mount.source.startsWith("/dev/"))
        return mount.type != "devtmpfs";
    // The sources of these needn't start with /dev/. For zfs, it's a name such as tank/home.
    static const QList<QByteArray> otherTypes = {"zfs", "bcachefs", "9p", "virtiofs", "vboxsf",
        "fuse.vmhgfs-fuse", "fuse.mergerfs", "fuse.gocryptfs", "fuse.encfs", "fuse.cryfs", "fuse.apfs",
        "fuse.apfs-fuse", "fuse.exfat"};
    return otherTypes.contains(mount.type);
}

// Tells whether another mount hides this one. One case is a mount on the very same folder, which
// has this one as its parent. The other is a later mount further up: if /mnt/usb and then /mnt are
// mounted on the top, both have the same parent, and /mnt hides /mnt/usb. In the reverse order,
// /mnt would be the parent of /mnt/usb, and nothing is hidden.
static bool isCovered(const Mount &mount, const QList<Mount> &mounts)
{
    return std::any_of(mounts.begin(), mounts.end(), [&](const Mount &other) {
        if (other.id == mount.id)
            return false;
        if (other.path == mount.path)
            return other.parent == mount.id;
        return other.parent == mount.parent && pathInside(mount.path, other.path);
    });
}

// Returns the mount that already shows the same folder. `mounts` must contain `mount` itself.
static const Mount *originalOf(const Mount &mount, const QList<Mount> &mounts)
{
    // The top is a volume of its own, even if its file system is also mounted elsewhere.
    if (mount.path == "/")
        return nullptr;
    const auto shows = [&](const Mount &other) {
        // Mounts are told apart by their addresses, which also stand for their positions in the
        // list. A copy of an element wouldn't do.
        if (!other.sameDevice(mount) || &other == &mount)
            return false;
        if (other.root == mount.root)
            return other.path == "/" || &other < &mount; // the list is in the order of mounting
        // A folder of a file system belongs to a mount that shows a folder around it: the root
        // /docs is inside the root "/". A btrfs subvolume is exempt, although its root /@home is
        // inside "/" as well.
        return !mount.wholeVolume && pathInside(mount.root, other.root);
    };
    const Mount *original = nullptr;
    for (const Mount &other : mounts) {
        if (!shows(other))
            continue;
        if (other.path == "/")
            return &other;
        // The shortest root is the outermost folder. Among equals, the first one stays.
        if (!original || other.root.size() < original->root.size())
            original = &other;
    }
    return original;
}

static QList<Mount> mountsWithFiles(const QList<Mount> &mounts)
{
    QList<Mount> found;
    // The full list is passed to isCovered(), because a pseudo file system can hide a volume too.
    std::copy_if(mounts.begin(), mounts.end(), std::back_inserter(found),
        [&](const Mount &mount) { return holdsFiles(mount) && !isCovered(mount, mounts); });
    return found;
}

QList<Mount> volumeMounts(const QList<Mount> &mounts)
{
    const QList<Mount> candidates = mountsWithFiles(mounts);
    QList<Mount> volumes;
    // Originals are sought among the candidates only. If the original is hidden, its duplicate
    // therefore remains as a volume.
    std::copy_if(candidates.begin(), candidates.end(), std::back_inserter(volumes),
        [&](const Mount &mount) { return !originalOf(mount, candidates); });
    return volumes;
}

static const Mount *deepestAbove(const QByteArray &path, const QList<Mount> &mounts)
{
    const Mount *deepest = nullptr;
    for (const Mount &mount : mounts) {
        // With equal paths, the later mount wins, since it lies on top.
        if (pathInside(path, mount.path) && (!deepest || mount.path.size() >= deepest->path.size()))
            deepest = &mount;
    }
    return deepest;
}

static QByteArray joined(const QByteArray &folder, const QByteArray &inside)
{
    if (inside.isEmpty() || folder.isEmpty())
        return folder + inside;
    return folder.endsWith('/') ? folder + inside : folder + '/' + inside;
}

std::optional<PlaceOnVolume> placeOf(const QByteArray &path, const QList<Mount> &mounts)
{
    const QList<Mount> candidates = mountsWithFiles(mounts);
    const Mount *mount = deepestAbove(path, candidates);
    if (!mount)
        return {};
    const QByteArray inside = *pathInside(path, mount->path);
    const Mount *original = originalOf(*mount, candidates);
    if (!original)
        return PlaceOnVolume{*mount, inside};
    // Say a disk is mounted at /data, and its folder /docs again at /srv/docs. For
    // /srv/docs/a.txt, `inside` is "a.txt" and the root /docs is "docs" inside "/", so the result
    // is "docs/a.txt" on /data. pathInside() has a value here, because originalOf() returns only
    // mounts whose root is the same or further up.
    return PlaceOnVolume{*original, joined(*pathInside(mount->root, original->root), inside)};
}

static QByteArray withoutLinks(const QByteArray &path)
{
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(path.constData(), error);
    // If the path can't be resolved, for example because it doesn't exist, it stays as it was.
    return error ? path : QByteArray(real.c_str());
}

// The system lists mounts by their real paths. Looking at a mount folder itself could wait for its server.
static QByteArray realMountPath(const QByteArray &fromFstab)
{
    const QByteArray path = QFile::encodeName(QDir::cleanPath(QFile::decodeName(fromFstab)));
    const qsizetype name = path.lastIndexOf('/');
    // Only the parent is resolved, and the last part is added unchanged. For a folder directly
    // below the top, such as /data, the slash is at 0 and there is no parent to resolve.
    return name > 0 ? withoutLinks(path.first(name)) + path.sliced(name) : path;
}

static QList<QByteArray> mountFoldersIn(const QByteArray &fstab)
{
    QList<QByteArray> folders;
    for (const QByteArray &line : fstab.split('\n')) {
        // Tabs and repeated spaces become single spaces, so that the fields have fixed positions.
        // Escapes are decoded after the split, or a space in a path would cut it in two.
        const QList<QByteArray> fields = line.simplified().split(' ');
        const QByteArray path = withoutOctalEscapes(fields.value(1));
        const QList<QByteArray> options = fields.value(3).split(',');
        // All others are mounted at the start. In a container, they may belong to the computer around it.
        const bool mayBeAway =
            isPeoplesFolder(path) || options.contains("nofail") || options.contains("noauto");
        // Short lines have an empty path, and swap has a word such as "none". Neither starts with
        // a slash.
        if (!line.startsWith('#') && path.startsWith('/') && mayBeAway)
            folders << realMountPath(path);
    }
    return folders;
}

bool waitsForMount(const QByteArray &path, const QList<Mount> &mounts, const MountFolders &folders)
{
    QList<QByteArray> mountFolders = mountFoldersIn(folders.fstab);
    for (const char *parent : {"/media/", "/run/media/"}) {
        const QByteArray own = parent + folders.userName;
        // For anna and /run/media/anna/Disk/a.txt, this adds /run/media/anna/Disk. The folder
        // /run/media/anna itself waits for nothing.
        if (const auto inside = pathInside(path, own); inside && !inside->isEmpty())
            mountFolders << own + '/' + inside->split('/').first();
    }
    return std::ranges::any_of(mountFolders, [&](const QByteArray &folder) {
        const auto isMountedInside = [&](const Mount &mount) {
            // The mount must lie between the mount folder and the path. For /mnt/nas/a in
            // /mnt/nas, a mount at /mnt/nas counts, but one at /mnt doesn't.
            return pathInside(path, mount.path) && pathInside(mount.path, folder);
        };
        return pathInside(path, folder) && std::ranges::none_of(mounts, isMountedInside);
    });
}

bool waitsForMount(const QByteArray &path)
{
    QFile fstab("/etc/fstab");
    const passwd *user = getpwuid(geteuid());
    const QByteArray text = fstab.open(QFile::ReadOnly) ? fstab.readAll() : QByteArray();
    // The path is resolved because the mounts have real paths. Without a readable fstab or an
    // entry for the user, the text or the name is empty.
    return waitsForMount(withoutLinks(path), currentMounts(), {text, user ? user->pw_name : ""});
}

// Understands the usual formats: //host/share, host:/path, user@host:path, [::1]:/path, https://host/path
NetworkSource networkSource(const Mount &mount)
{
    const QString source = QFile::decodeName(mount.source);
    if (source.contains("://")) {
        const QUrl url(source);
        return {url.host(), url.toString(QUrl::RemovePassword | QUrl::FullyEncoded)};
    }
    const bool isShare = source.startsWith("//");
    const QChar divider = isShare ? '/' : ':';
    // Without "@", indexOf() returns -1 and the host starts at 0. In anna@nas:/x, it starts at 5.
    const qsizetype hostStart = isShare ? 2 : source.indexOf('@') + 1;
    const qsizetype bracket = source.indexOf(']', hostStart); // an IPv6 address contains colons
    // In [::1]:/path, the bracket is at 4, so the divider is found at 5 and not among the colons
    // of the address.
    const qsizetype hostEnd = source.indexOf(divider, bracket > 0 ? bracket : hostStart);
    // This covers both a missing divider, which gives -1, and an empty host.
    if (hostEnd <= hostStart)
        return {};
    QString host = source.mid(hostStart, hostEnd - hostStart);
    if (host.startsWith('[') && host.endsWith(']'))
        host = host.mid(1, host.size() - 2);

    const QString scheme = isShare     ? "smb"
        : mount.type.startsWith("nfs") ? "nfs"
        : mount.type == "fuse.sshfs"   ? "sftp"
                                       : "";
    if (scheme.isEmpty())
        return {host, {}};
    QUrl url;
    url.setScheme(scheme);
    url.setHost(host);
    // Here a start above 0 comes from an "@" just before the host. For //host/share, it comes from
    // the slashes.
    if (!isShare && hostStart > 0)
        url.setUserName(source.left(hostStart - 1));
    const QString path = source.mid(hostEnd + 1);
    url.setPath(path.startsWith('/') ? path : '/' + path);
    return {host, url.toString(QUrl::FullyEncoded)};
}
}
