/*
 * Notes the mount and device of a folder when it is created, and later looks up the same path
 * again to see whether both still match.
 */
#include "core/files/targetfolder.h"

#include "core/files/fileengine.h"
#include "platform/mounts/mountinfo.h"

#include <cerrno>

// findAtFirst() fills m_atFirst, so that member has to stay declared before m_errorAtFirst.
TargetFolder::TargetFolder(const QString &folder)
    : m_path(folder)
    , m_errorAtFirst(findAtFirst())
{
}

int TargetFolder::findAtFirst()
{
    const int error = find(&m_atFirst);
    return !error && platform::waitsForMount(fileSystemPath(m_path)) ? ENOENT : error;
}

int TargetFolder::find(platform::FileId *id) const
{
    const QByteArray path = fileSystemPath(m_path);
    const int error = path.isNull() ? EINVAL : platform::fileId(path, id, true);
    return !error && !id->isFolder() ? ENOTDIR : error;
}

bool TargetFolder::isThere() const
{
    platform::FileId now;
    if (find(&now) != 0)
        return false;
    const bool wasAsleep = m_errorAtFirst == ETIMEDOUT; // its server can have answered since
    // After any other first error, m_atFirst holds nothing to compare with.
    return wasAsleep || (!m_errorAtFirst && now.mount == m_atFirst.mount && now.device == m_atFirst.device);
}
