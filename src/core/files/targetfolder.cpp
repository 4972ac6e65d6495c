#include "core/files/targetfolder.h"

#include "core/files/fileengine.h"

TargetFolder::TargetFolder(const QString &folder)
    : m_path(folder)
    , m_wasThere(find(&m_atFirst))
{
}

bool TargetFolder::find(platform::FileId *id) const
{
    const QByteArray path = fileSystemPath(m_path);
    return !path.isNull() && platform::fileId(path, id, true) == 0 && id->isFolder();
}

bool TargetFolder::isThere() const
{
    platform::FileId now;
    return m_wasThere && find(&now) && now.mount == m_atFirst.mount && now.device == m_atFirst.device;
}
