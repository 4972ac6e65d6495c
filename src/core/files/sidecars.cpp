#include "core/files/sidecars.h"

#include "core/files/fileengine.h"
#include "platform/files.h"
#include "platform/mountinfo.h"

#include <filesystem>

// Null when it leads nowhere.
static QByteArray withoutLinks(const QByteArray &path)
{
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(path.constData(), error);
    return error ? QByteArray() : QByteArray(real.c_str());
}

// Without a cataloged folder, the sidecar's own counts.
static bool leadsOutOf(const QString &catalogedFolder, const QString &sidecar)
{
    const QByteArray path = fileSystemPath(sidecar), target = withoutLinks(path);
    if (target.isNull() || target == path)
        return false;
    const QByteArray own = withoutLinks(platform::folderOf(path));
    const QByteArray folder = catalogedFolder.isNull() ? own : withoutLinks(fileSystemPath(catalogedFolder));
    return folder.isNull() || !platform::pathInside(own, folder) || !platform::pathInside(target, folder);
}

bool leadsElsewhere(const QString &sidecar)
{
    // Nearly none is a link, and finding the folder takes longer.
    return leadsOutOf({}, sidecar) && leadsOutOf(ask<Sidecars>()->catalogedFolderOf(sidecar), sidecar);
}
