/*
 * Finds the volumes that the desktop shows as folders inside its FUSE mount, and reads their
 * properties from the folder names alone. desktopMounts() lists those folders, desktopVolume()
 * takes a name apart into a Volume, and isDesktopMount() tells whether a path belongs to such a
 * mount.
 */
#include "platform/volumes/desktopmounts.h"

#include <QDir>
#include <QFile>
#include <QMap>
#include <QUrl>
#include <algorithm>

namespace platform {

QByteArrayList desktopMounts(const QList<Mount> &mounts)
{
    QByteArrayList paths;
    for (const Mount &mount : mounts) {
        if (mount.type != "fuse.gvfsd-fuse")
            continue;
        const QStringList names =
            QDir(QFile::decodeName(mount.path)).entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::Hidden);
        for (const QString &name : names) {
            // An opened archive is a file shown as a folder, not a volume.
            if (!name.startsWith("archive:"))
                paths.append(mount.path + '/' + QFile::encodeName(name));
        }
    }
    return paths;
}

bool isDesktopMount(const QByteArray &mountPath, const QList<Mount> &mounts)
{
    return std::any_of(mounts.begin(), mounts.end(), [&](const Mount &mount) {
        return mount.type == "fuse.gvfsd-fuse" && pathInside(mountPath, mount.path);
    });
}

static QString networkUrl(const QString &kind, const QMap<QString, QString> &parts, const QString &path)
{
    QUrl url;
    // With ssl=true, "dav" becomes "davs". Otherwise only the part before the first hyphen is the
    // scheme: "smb-share" becomes "smb".
    url.setScheme(
        // Such as smb-share or afp-volume.
        parts.value("ssl") == "true" ? kind + 's' : kind.section('-', 0, 0));
    url.setHost(parts.value("server", parts.value("host")));
    // For QUrl, -1 means that no port is given, so the URL has none.
    url.setPort(parts.value("port", "-1").toInt());
    url.setUserName(parts.value("user"));
    url.setPath(path.startsWith('/') ? path : '/' + path);
    return url.toString(QUrl::FullyEncoded);
}

Volume desktopVolume(const QByteArray &mountPath)
{
    Volume volume;
    volume.mountPath = QFile::decodeName(mountPath);
    const QString folder = volume.mountPath.section('/', -1);
    const QString kind = folder.section(':', 0, 0);
    QMap<QString, QString> parts;
    // "smb-share:server=nas,share=photos" gives server "nas" and share "photos". Values are
    // decoded only after splitting, so an encoded comma (%2C) doesn't cut a value in two.
    for (const QString &part : folder.section(':', 1).split(','))
        parts.insert(part.section('=', 0, 0), QUrl::fromPercentEncoding(part.section('=', 1).toUtf8()));

    const QString host = parts.value("server", parts.value("host"));
    const QString share = parts.value("share", parts.value("volume"));
    // Kinds without a share or volume, such as a camera, are named after their host.
    // isCameraVolume() relies on this when it compares the name with the port.
    volume.name = share.isEmpty() ? host : share;
    volume.device = folder;
    volume.fileSystem = kind;
    volume.internal = false;
    volume.ejectable = true;
    if (kind == "cdda") {
        volume.fileSystem = "cddafs";
        volume.device = "/dev/" + host;
        // These three kinds are devices connected to this computer. Whatever else the desktop
        // mounts is taken for a server and gets a URL to mount it again.
        volume.optical = volume.removable = volume.readOnly = true;
    } else if (kind != "mtp" && kind != "gphoto2" && kind != "afc") {
        volume.network = true;
        volume.server = host;
        volume.remountUrl = networkUrl(kind, parts, share.isEmpty() ? parts.value("prefix") : share);
    }
    return volume;
}
}
