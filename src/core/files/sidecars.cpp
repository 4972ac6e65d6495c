#include "core/files/sidecars.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "platform/files.h"
#include "platform/mountinfo.h"

#include <QFileInfo>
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

SidecarsToRename::SidecarsToRename(const QString &file)
{
    for (const QString &path : sidecarsThatFollow(file)) {
        const QString extension = QFileInfo(path).suffix().toLower();
        m_sidecars.append({path, extension, path.chopped(extension.size() + 1) == file});
    }
}

bool SidecarsToRename::follow(const QString &renamedFile, const Renamed &renamed) const
{
    bool allFollowed = true;
    for (const Sidecar &sidecar : m_sidecars) {
        const QString target = sidecar.isAppended ? renamedFile + '.' + sidecar.extension
                                                  : feCreateSidecarFilePath(renamedFile, sidecar.extension);
        if (const int error = target == sidecar.path ? Result::Ok : feMoveItem(sidecar.path, target)) {
            TavLog(formatText("Error %@ renaming sidecar file %@", {QString::number(error), sidecar.path}));
            allFollowed = false;
            continue;
        }
        if (sidecar.extension == u"xmp")
            ask<Sidecars>()->renamed(target, renamedFile);
        renamed(sidecar.path, target);
    }
    return allFollowed;
}
