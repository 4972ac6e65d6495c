/*
 * Gives the copy of a file its sidecars and clears away those of a file that it replaces. The
 * constructor looks at the target before the file is copied and decides which old sidecars may go.
 * follow() then finds a place for each new one, copies it there directly or through replace(), and
 * records the outcome. trashOldOnes() must run after that loop, because it judges by these
 * outcomes which old sidecars are left over.
 */
#include "core/files/sidecarstocopy.h"

#include "core/files/copycheck.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "platform/files/unfinished.h"

#include <QFileInfo>
#include <ranges>

// The same for photo.xmp and photo.cr2.xmp.
static QString kindOf(const QString &sidecar, const QString &file)
{
    // Lower case makes photo.XMP and photo.xmp the same kind.
    return sidecarAfterRenaming(sidecar, file, {}).toLower();
}

SidecarsToCopy::SidecarsToCopy(const QStringList &sidecars, const QString &file, const QString &copy,
    bool replaces, const std::function<bool(quint64)> &goesOn)
    : m_sidecars(sidecars)
    , m_file(file)
    , m_copy(copy)
    , m_replaces(replaces)
    , m_old(replaces ? sidecarsOf(copy) : QStringList())
    , m_change({copy})
{
    const auto hasSuccessor = [&](const QString &old) {
        return std::ranges::any_of(
            sidecars, [&](const QString &one) { return kindOf(one, file) == kindOf(old, copy); });
    };
    // Other programs wouldn't find their edits of another photo under a new name.
    m_old.removeIf([&](const QString &old) {
        // What is removed from this list stays on the disk, unless a new sidecar takes its name.
        return mayBeForMissingPhoto(old, copy)
            || (!hasSuccessor(old) && isUsedByAnother(old, copy) && !sidecarsWithValues(copy).contains(old));
    });
    // Comparing two photos can take long, so it is done only if an old sidecar has no successor.
    // Otherwise m_isSamePhoto stays true, and trashOldOnes() waits for a successor that was really
    // copied.
    if (!std::ranges::all_of(m_old, hasSuccessor))
        m_isSamePhoto = feHasCopy(file, copy, goesOn);
}

QString SidecarsToCopy::placeFor(const QString &sidecar) const
{
    const QString place = sidecarAfterRenaming(sidecar, m_file, m_copy);
    // A long name such as photo.cr2.xmp is meant for this file alone, and a name in m_old is about
    // to be replaced. Only other names need a look at the neighbors.
    if (!canBeShared(place, m_copy) || m_old.contains(place))
        return place;
    const QString free = placeForSidecar(sidecar, m_copy);
    const bool isTaken = feFileExists(free) && !sidecarHasCopy(sidecar, free);
    // If a different photo.xmp is there, photo.cr2 gets photo.cr2.xmp. That may exist as well,
    // which follow() checks.
    return isTaken ? m_copy + sidecar.sliced(sidecar.lastIndexOf('.')) : free;
}

// Others that share the sidecar get their own copy, until they are replaced, too.
Result SidecarsToCopy::trash(const QString &old, TrashedItem *trashed)
{
    m_change.lookAgain(); // otherwise, the new sidecar would cause the whole folder to be read again
    m_change.add(old);
    QStringList copies;
    Result error;
    // The copies come before the move to the Trash, so that no other photo is without its sidecar
    // in between.
    for (const QString &other : othersThatUse(old, m_copy)) {
        const QString own = other + old.sliced(old.lastIndexOf('.'));
        m_change.add(own);
        error = copySidecar(old, own);
        if (error)
            break;
        copies << own;
    }
    if (!error)
        error = moveToTrash(old, trashed);
    // The old sidecar is still there, so the others can go on sharing it and don't need the copies
    // made so far.
    if (error) {
        for (const QString &own : std::as_const(copies))
            feDeleteFileAtPath(own).logFailure("removing the copy of a sidecar that stays");
    }
    return error;
}

// The old sidecar goes to the Trash when the new one is ready. Where there is no Trash, it stays.
Result SidecarsToCopy::replace(const QString &place, const std::function<Result(const QString &path)> &copy)
{
    // Written under a hidden name first, so that a failed copy leaves the old sidecar untouched.
    platform::UnfinishedFile ready(platform::hiddenNameBeside(fileSystemPath(place)));
    const QString path = fileNameText(ready.path());
    TrashedItem old;
    Result error = copy(path);
    if (!error && trash(place, &old))
        error = Result::FileExistsAlready;
    if (!error) {
        error = feMoveItem(path, place);
        if (error)
            putBackFromTrash({old}).logFailure("restoring a sidecar that couldn't be replaced");
    }
    if (error)
        ready.giveUp();
    return error;
}

std::vector<SidecarsToCopy::Copy> SidecarsToCopy::follow(
    const std::function<Result(const QString &sidecar, const QString &path)> &copy)
{
    const bool hasNewName = QFileInfo(m_copy).fileName() != QFileInfo(m_file).fileName();
    bool hasOwnXmp = false;
    std::vector<Copy> copies;
    // Backward, because photo.cr2.xmp must come first: photo.xmp may need its name.
    for (const QString &sidecar : m_sidecars | std::views::reverse) {
        m_change.lookAgain();
        const QString place = placeFor(sidecar);
        m_change.add(place);
        const auto copyTo = [&](const QString &path) { return copy(sidecar, path); };
        // A copy that is already there counts as success, so repeating the same job reports no
        // conflict.
        const Result error = !feFileExists(place) ? copyTo(place)
            : sidecarHasCopy(sidecar, place)      ? Result(Result::Ok)
            : m_replaces                          ? replace(place, copyTo)
                                                  : Result(Result::FileExistsAlready);
        copies.push_back({sidecar, place, error});
        // Returns before trashOldOnes(), so a full disk doesn't cost the old sidecars that have no
        // replacement yet.
        if (error == Result::OutOfSpace)
            return copies;
        const bool isXmp =
            place.endsWith(u".xmp", Qt::CaseInsensitive) && !isOfDarktableDuplicate(place, m_copy);
        hasOwnXmp |= isXmp && canBeShared(place, m_copy);
        // Don't change the sidecar through a symbolic link, because that would change the original.
        platform::FileId now;
        if (!error && hasNewName && isXmp && platform::fileId(fileSystemPath(place), &now) == 0
            && !now.isLink())
            ask<Sidecars>()->renamed(place, m_copy);
    }
    trashOldOnes(&copies);
    m_change.lookAgain();
    // A new file without a short-named XMP sidecar could otherwise pick up the photo.xmp of a
    // neighbor.
    if (!hasOwnXmp && !m_replaces)
        leaveSidecarToOwners(m_copy);
    return copies;
}

// Those whose names no new one has taken.
void SidecarsToCopy::trashOldOnes(std::vector<Copy> *copies)
{
    // Failures are added to `copies` below. They must not count as new sidecars in the checks.
    const std::vector<Copy> now = *copies;
    for (const QString &old : std::as_const(m_old)) {
        const auto hasItsName = [&](const Copy &copy) {
            // Where the disk ignores case, Photo.xmp and photo.xmp are one file, and trashing the
            // old one would take the new one away.
            return copy.path.compare(old, Qt::CaseInsensitive) == 0;
        };
        const auto replacesIt = [&](const Copy &copy) {
            return !copy.result && kindOf(copy.path, m_copy) == kindOf(old, m_copy);
        };
        // If photo.jpg comes without sidecars and replaces the same photo, the old photo.xmp
        // stays. A photo.jpg.xmp that arrived makes it go, being of the same kind.
        const bool goes = !m_isSamePhoto || std::ranges::any_of(now, replacesIt);
        if (goes && std::ranges::none_of(now, hasItsName) && trash(old, nullptr))
            copies->push_back({old, old, Result::FileExistsAlready});
    }
}
