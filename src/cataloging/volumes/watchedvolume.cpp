/*
 * Notes the mount path and the file ID of a volume's root once and compares them later with what
 * is there, while a flag that is set but never cleared remembers an unmount in between.
 */
#include "cataloging/volumes/watchedvolume.h"

#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "platform/volumes/volumes.h"

WatchedVolume::WatchedVolume(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    if (volume)
        m_path = fileSystemPath(volume->mountPath);
    m_wasUnmounted = !volume || platform::fileId(m_path, &m_root, true) != 0;
    if (m_wasUnmounted)
        return;
    feVolumeInfoBlock info;
    feDescribeVolume(*volume, &info);
    // Volumes that can't be ejected are not watched, so isStillThere() depends on the file ID
    // alone for them.
    if (!info.ejectable)
        return;
    platform::watchVolumes(
        &m_watch, [this, place = volume->mountPath](const QStringList &, const QStringList &unmounted) {
            m_wasUnmounted = m_wasUnmounted || unmounted.contains(place);
        });
}

bool WatchedVolume::isStillThere() const
{
    platform::FileId now;
    return !m_wasUnmounted && platform::fileId(m_path, &now, true) == 0 && now.sameFile(m_root)
        && now.mount == m_root.mount;
}
