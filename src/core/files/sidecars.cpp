#include "core/files/sidecars.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/copycheck.h"
#include "core/files/fileengine.h"
#include "platform/files/copying.h"
#include "platform/files/files.h"
#include "platform/mounts/mountinfo.h"

#include <QFileInfo>
#include <QSet>
#include <filesystem>
#include <mutex>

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

QStringList othersWithNameOf(const QString &sidecar, const QString &file)
{
    const QString name = sidecar.first(sidecar.lastIndexOf('.'));
    QStringList others = FilesInFolder::singleton().beginningWith(name);
    others.removeIf([&](const QString &path) {
        const bool hasName = path == name || path.first(extensionStart(path)) == name; // unlike "IMG_10.JPG"
        return !hasName || path == file || path == sidecar || !ask<Sidecars>()->mayHaveOne(path);
    });
    return others;
}

QStringList othersThatUse(const QString &sidecar, const QString &file)
{
    if (sidecar == companionOfMac(file))
        return {};
    const QString extension = sidecar.sliced(sidecar.lastIndexOf('.'));
    const bool hasMoved = !feFileExists(file); // until then, a JPEG didn't use the sidecar of its raw photo
    QStringList others = othersWithNameOf(sidecar, file);
    others.removeIf([&](const QString &other) {
        const QString own = other + extension; // if there are two, readers use this one
        return !sidecarsThatFollow(other).contains(sidecar) || (own != sidecar && feFileExists(own))
            || (hasMoved && ask<Sidecars>()->needsItMore(file, other));
    });
    return others;
}

bool isUsedByAnother(const QString &sidecar, const QString &file)
{
    return !othersThatUse(sidecar, file).isEmpty();
}

QStringList sidecarsOf(const QString &file)
{
    if (fePathIsFolder(file)) {
        const QString companion = companionOfMac(file); // Trip.xmp is for Trip.jpg, not for a folder Trip
        return feFileExists(companion) ? QStringList(companion) : QStringList();
    }
    const bool mayHaveOne = ask<Sidecars>()->mayHaveOne(file);
    const QStringList all = sidecarsThatFollow(file);
    QStringList sidecars = all;
    // photo.txt leaves photo.xmp to photo.jpg, and so does photo.cr2 if it has its own.
    sidecars.removeIf([&](const QString &sidecar) {
        const QString own = file + sidecar.sliced(sidecar.lastIndexOf('.'));
        const bool needsIt = mayHaveOne && (own == sidecar || !all.contains(own, Qt::CaseInsensitive));
        return !needsIt && isUsedByAnother(sidecar, file);
    });
    return sidecars;
}

bool mayBeForMissingPhoto(const QString &sidecar, const QString &file)
{
    return canBeShared(sidecar, file) && !ask<Sidecars>()->mayHaveOne(file);
}

// Whether another file used the sidecar before this one arrived, which may need it more.
static bool wasUsedByAnother(const QString &sidecar, const QString &newFile)
{
    const QString extension = sidecar.sliced(sidecar.lastIndexOf('.'));
    return isUsedByAnother(sidecar, newFile)
        || std::ranges::any_of(othersWithNameOf(sidecar, newFile), [&](const QString &other) {
               return !feFileExists(other + extension) && ask<Sidecars>()->needsItMore(newFile, other);
           });
}

bool sidecarHasCopy(const QString &sidecar, const QString &copy)
{
    return isSidecar(sidecar.toUtf8()) && !fePathIsFolder(sidecar)
        && feHasCopy(sidecar, copy, [](quint64) { return true; });
}

Result moveSidecar(const QString &from, const QString &to)
{
    return sidecarHasCopy(from, to) ? feDeleteFileAtPath(from) : feMoveItem(from, to);
}

Result copySidecar(const QString &from, const QString &to)
{
    platform::CopyObserver nobody;
    return desktopResult(platform::copyItem(fileSystemPath(from), fileSystemPath(to), {}, nobody));
}

bool canBeShared(const QString &sidecar, const QString &file)
{
    const qsizetype stem = extensionStart(file);
    return stem < file.size() && sidecar.lastIndexOf('.') == stem;
}

// Sidecars that are called photo.cr2.xmp only because photo.jpg would have used photo.xmp. When their photo
// is renamed or moved again, for example by Undo, they get a short name back. Main thread.
static QSet<QString> &lengthenedSidecars()
{
    static QSet<QString> paths;
    return paths;
}

// Whether a sidecar had no file when one arrived. The files of a pair come back one after the other, for
// example from a backup or a memory card, and nobody can tell which of them the sidecar is for.
static bool wasAlone(const QString &sidecar, bool isAlone)
{
    static std::mutex mutex;
    static QSet<QString> found;
    const std::lock_guard lock(mutex);
    if (isAlone)
        found.insert(sidecar);
    return found.contains(sidecar);
}

void leaveSidecarToOwners(const QString &newFile)
{
    const bool mayHaveOne = ask<Sidecars>()->mayHaveOne(newFile);
    const QString sidecar = mayHaveOne ? feCopySidecarPath(newFile, "xmp", true) : QString();
    if (sidecar.isNull() || !canBeShared(sidecar, newFile))
        return;
    if (!wasAlone(sidecar, !wasUsedByAnother(sidecar, newFile)))
        ask<Sidecars>()->setBelongsTo(sidecar, newFile, false);
}

// Call this after a file has gone. Another one that gets its name, for example from the Trash, may share the
// sidecar again.
static void endLeavingSidecar(const QString &formerFile)
{
    const bool mayHaveOne = ask<Sidecars>()->mayHaveOne(formerFile);
    const QString sidecar = mayHaveOne ? feCopySidecarPath(formerFile, "xmp", false) : QString();
    if (!sidecar.isNull())
        ask<Sidecars>()->setBelongsTo(sidecar, formerFile, true);
}

SidecarsToMove::SidecarsToMove(const QString &file, const QString &movedFile,
    const std::function<bool(const QString &sidecar)> &mayFollow)
    : m_file(file)
    , m_movedFile(movedFile)
    , m_sidecars(findAll(file))
    , m_change({file, movedFile})
{
    if (mayFollow)
        m_sidecars.removeIf([&](const Sidecar &sidecar) { return !mayFollow(sidecar.path); });
}

QList<SidecarsToMove::Sidecar> SidecarsToMove::findAll(const QString &file)
{
    QList<Sidecar> sidecars;
    for (const QString &path : sidecarsOf(file)) {
        // After photo.jpg was renamed or deleted, its photo.xmp may follow, too. Then that name isn't free.
        const QString shortName = feCreateSidecarFilePath(file, path.sliced(path.lastIndexOf('.') + 1));
        const bool getsShortName = lengthenedSidecars().contains(path)
            && std::ranges::find(sidecars, shortName, &Sidecar::path) == sidecars.end();
        const bool isLong = !canBeShared(path, file);
        const bool isXmp = path.endsWith(".xmp", Qt::CaseInsensitive) && !isOfDarktableDuplicate(path, file);
        // A long name comes first, because another sidecar may need it; see placeForSidecar().
        sidecars.insert(isLong ? 0 : sidecars.size(),
            {path, isLong && !getsShortName, isUsedByAnother(path, file), isXmp});
    }
    return sidecars;
}

// If photo.jpg is already there, photo.cr2 gets photo.cr2.xmp, so that photo.jpg keeps its own rating and
// caption. But photo.jpg may be the other half of a pair that moves together: then it has a copy of the
// sidecar or one of its own.
QString placeForSidecar(const QString &sidecar, const QString &file)
{
    const QString extension = sidecar.sliced(sidecar.lastIndexOf('.')), appended = file + extension;
    const QString place = feCreateSidecarFilePath(file, extension.sliced(1));
    if (feFileExists(place)) {
        const bool isTaken = wasUsedByAnother(place, file) && !sidecarHasCopy(sidecar, place)
            && !platform::isCopyOntoItself(fileSystemPath(sidecar), fileSystemPath(place));
        return isTaken ? appended : place;
    }
    const bool isFree = std::ranges::all_of(othersWithNameOf(place, file), [&](const QString &other) {
        return feFileExists(other + extension) || !ask<Sidecars>()->belongsTo(sidecar, other)
            || ask<Sidecars>()->needsItMore(file, other);
    });
    return isFree ? place : appended;
}

QStringList SidecarsToMove::follow(const Move &move)
{
    const bool hasNewName = QFileInfo(m_movedFile).fileName() != QFileInfo(m_file).fileName();
    bool hasOwnXmp = false, hasLongName = false;
    QStringList leftBehind;
    m_change.lookAgain();
    for (const Sidecar &sidecar : m_sidecars) {
        const QString place = sidecar.keepsBothExtensions
            ? sidecarAfterRenaming(sidecar.path, m_file, m_movedFile)
            : placeForSidecar(sidecar.path, m_movedFile);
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
        if (!error)
            lengthenedSidecars().remove(sidecar.path);
        const bool isLengthened = !sidecar.keepsBothExtensions && !canBeShared(place, m_movedFile);
        if (!error && isLengthened)
            lengthenedSidecars().insert(place);
        const bool isOwn = !error && !sidecar.isShared && !joinsCopy;
        if (isOwn && hasNewName && sidecar.isXmp)
            ask<Sidecars>()->renamed(place, m_movedFile);
        hasOwnXmp |= sidecar.isXmp && canBeShared(place, m_movedFile);
        hasLongName |= sidecar.isXmp && sidecar.keepsBothExtensions;
    }
    // If photo.nef has got a photo.nef.xmp since it arrived, Undo can bring it back and then remove that
    // again.
    if (!hasLongName)
        endLeavingSidecar(m_file);
    if (!hasOwnXmp)
        leaveSidecarToOwners(m_movedFile);
    return leftBehind;
}
