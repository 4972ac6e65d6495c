#include "core/files/sidecars.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/copycheck.h"
#include "core/files/fileengine.h"
#include "platform/copying.h"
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

bool isUsedByAnother(const QString &sidecar, const QString &file)
{
    const QString name = sidecar.first(sidecar.lastIndexOf('.'));
    const QStringList others = FilesInFolder::singleton().beginningWith(name);
    return std::ranges::any_of(others, [&](const QString &path) {
        const bool hasName = path == name || path.first(extensionStart(path)) == name; // unlike "IMG_10.JPG"
        return hasName && path != file && path != sidecar && ask<Sidecars>()->mayHaveOne(path)
            && sidecarsThatFollow(path).contains(sidecar);
    });
}

bool sidecarHasCopy(const QString &sidecar, const QString &copy)
{
    return isSidecar(sidecar) && !fePathIsFolder(sidecar)
        && feHasCopy(sidecar, copy, [](quint64) { return true; });
}

Result moveSidecar(const QString &from, const QString &to)
{
    return sidecarHasCopy(from, to) ? feDeleteFileAtPath(from) : feMoveItem(from, to);
}

static Result copySidecar(const QString &from, const QString &to)
{
    platform::CopyObserver nobody;
    return desktopResult(platform::copyItem(fileSystemPath(from), fileSystemPath(to), {}, nobody));
}

SidecarsToMove::SidecarsToMove(const QString &file)
    : m_file(file)
    , m_sidecars(sidecarsOf(file))
    , m_change({file})
{
}

QList<SidecarsToMove::Sidecar> SidecarsToMove::sidecarsOf(const QString &file)
{
    const auto isAppended = [&](const QString &path) { return path.first(path.lastIndexOf('.')) == file; };
    const QStringList paths = sidecarsThatFollow(file);
    // photo.txt doesn't need the sidecar of photo.jpg, and neither does photo.cr2 if it has its own.
    const bool needsShared = ask<Sidecars>()->mayHaveOne(file) && std::ranges::none_of(paths, isAppended);
    QList<Sidecar> sidecars;
    for (const QString &path : paths) {
        const bool isShared = isUsedByAnother(path, file);
        // An appended one comes first, because another may need its name; see placeFor().
        if (!isShared || needsShared)
            sidecars.insert(isAppended(path) ? 0 : sidecars.size(), {path, isAppended(path), isShared});
    }
    return sidecars;
}

// If photo.jpg already has a photo.xmp there, photo.cr2 gets photo.cr2.xmp.
QString SidecarsToMove::Sidecar::placeFor(const QString &movedFile) const
{
    const QString extension = path.sliced(path.lastIndexOf('.') + 1), appended = movedFile + '.' + extension;
    const QString place = isAppended ? appended : feCreateSidecarFilePath(movedFile, extension);
    const bool isTaken = feFileExists(place) && isUsedByAnother(place, movedFile)
        && !sidecarHasCopy(path, place)
        && !platform::isCopyOntoItself(fileSystemPath(path), fileSystemPath(place));
    return isTaken ? appended : place;
}

QStringList SidecarsToMove::follow(const QString &movedFile, const Move &move)
{
    const bool hasNewName = QFileInfo(movedFile).fileName() != QFileInfo(m_file).fileName();
    QStringList leftBehind;
    m_change.add(movedFile);
    for (const Sidecar &sidecar : m_sidecars) {
        const QString place = sidecar.placeFor(movedFile);
        const bool joinsCopy = sidecarHasCopy(sidecar.path, place);
        m_change.add(sidecar.path);
        m_change.add(place);
        Result error;
        if (place != sidecar.path && !sidecar.isShared)
            error = move(sidecar.path, place);
        else if (place != sidecar.path && !joinsCopy)
            error = copySidecar(sidecar.path, place);
        if (error && error != Result::Cancelled) { // people may want to keep the one that is there
            TavLog(formatText("Error %@ renaming sidecar file %@", {QString::number(error), sidecar.path}));
            leftBehind << sidecar.path;
        }
        const bool isOwn = !error && !sidecar.isShared && !joinsCopy;
        if (isOwn && hasNewName && place.endsWith(".xmp", Qt::CaseInsensitive))
            ask<Sidecars>()->renamed(place, movedFile);
    }
    return leftBehind;
}
