/*
 * Settles once, when the request arrives, which folder is read and whether its inode numbers last.
 * The later answers rest on that: whether the source is still the same folder, which numbers its
 * items get, which links lead out of it. Depth and thread count follow from the settings and the
 * kind of volume.
 */
#include "cataloging/update/scansource.h"

#include "catalog/records/foldernumber.h"
#include "cataloging/request/catalogingprefs.h"
#include "core/files/fileengine.h"
#include "platform/mounts/mountinfo.h"
#include "platform/volumes/volumes.h"

#include <QFileInfo>
#include <algorithm>
#include <thread>

bool datesItsFolders(const QString &volumePath)
{
    static const QStringList fileSystems = {"ext2", "ext3", "ext4", "xfs", "btrfs", "f2fs", "zfs", "bcachefs",
        "hfsplus", "ntfs", "ntfs3", "nfs", "nfs4", "cifs", "smb3", "fuse.sshfs"};
    const std::optional<platform::Volume> volume = platform::volumeOf(volumePath);
    return volume && fileSystems.contains(volume->fileSystem);
}

ScanSource::ScanSource(const catSettingsBlock &request)
    : settings(request)
    , database(databaseSettings())
    , walker(Prefs::walkAsTree.get() ? Walker::Tree : Walker::List)
    , opensCdrImages(Prefs::cdrDiskImages.get())
    , path(fileSystemPath(QFileInfo(request.sourcePath).canonicalFilePath()))
    , root(request.sourceFile)
    , keepsInodes(hasLastingInodes(request.volumePath))
{
}

bool ScanSource::isStillThere() const
{
    platform::FileId now;
    return platform::currentFileId(path, &now) == 0 && now.sameFile(root) && now.mount == root.mount;
}

quint32 ScanSource::folderNumber(quint64 inode, qint64 birth) const
{
    // Without lasting inodes a folder gets 0, while a file still gets a number from its birth
    // time.
    return keepsInodes ? fileNumber(inode, birth) : 0;
}

quint32 ScanSource::fileNumber(quint64 inode, qint64 birth) const
{
    return numberOnDisk(keepsInodes ? inode : 0, birth);
}

bool ScanSource::isLinkToOtherPlace(const QByteArray &link) const
{
    const QFileInfo target(fileNameText(link));
    // For a missing target canonicalFilePath() is empty, so the path comes from the link itself.
    const QString place = target.exists() ? target.canonicalFilePath() : target.symLinkTarget();
    return (target.isDir() || !target.exists()) && !platform::pathInside(fileSystemPath(place), path);
}

unsigned ScanSource::threads() const
{
    const std::optional<platform::Volume> volume = platform::volumeOf(settings.volumePath);
    // hardware_concurrency() may return 0 if it can't tell, which becomes 4 here; 16 becomes 8.
    return volume && volume->optical ? 1 : std::clamp(std::thread::hardware_concurrency(), 4u, 8u);
}

bool ScanSource::opensFoldersAt(quint32 level) const
{
    // With a depth of 2, the tree walker still opens folders at level 2, the list walker only
    // those below it. 0 means no limit.
    return settings.depth == 0 || (walker == Walker::Tree ? level <= settings.depth : level < settings.depth);
}

bool ScanSource::opensArchivesAt(quint32 level) const
{
    const bool wantsAny = settings.diskImages || settings.zipArchives || settings.stuffItArchives
        || settings.rarArchives || settings.tarArchives;
    return wantsAny && (settings.depth == 0 || level < settings.depth);
}
