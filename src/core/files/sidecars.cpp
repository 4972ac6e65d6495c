#include "core/files/sidecars.h"

#include "core/files/fileengine.h"
#include "platform/files.h"
#include "platform/mountinfo.h"

#include <filesystem>

// Null if the target doesn't exist.
static QByteArray withoutLinks(const QByteArray &path)
{
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(path.constData(), error);
    return error ? QByteArray() : QByteArray(real.c_str());
}

// If there is no cataloged folder, uses the sidecar's own folder.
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
    // Hardly any sidecar is a link, so check that before looking for the folder, which takes longer.
    return leadsOutOf({}, sidecar) && leadsOutOf(ask<Sidecars>()->catalogedFolderOf(sidecar), sidecar);
}
