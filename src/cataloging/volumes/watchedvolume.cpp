#include "cataloging/volumes/watchedvolume.h"

#include "cataloging/request/settings.h"
#include "core/files/fileengine.h"
#include "platform/volumes.h"

WatchedVolume::WatchedVolume(const catSettingsBlock &request)
    : m_path(fileSystemPath(request.volumePath))
{
    m_wasUnmounted = platform::fileId(m_path, &m_root, true) != 0;
    if (!request.volumeInfo.ejectable)
        return;
    platform::watchVolumes(
        &m_watch, [this, path = request.volumePath](const QStringList &, const QStringList &unmounted) {
            m_wasUnmounted = m_wasUnmounted || unmounted.contains(path);
        });
}

bool WatchedVolume::isStillThere() const
{
    platform::FileId now;
    return !m_wasUnmounted && platform::fileId(m_path, &now, true) == 0 && now.sameFile(m_root)
        && now.mount == m_root.mount;
}
