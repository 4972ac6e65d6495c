/*
 * Works out what a copy and its sidecars are called and which sidecars go along. The functions
 * only compute names and look at what is on the disk; they create nothing. A sidecar's new name
 * always follows from the new name of its file, so the two still belong together after numbering.
 */
#include "organize/copying/copynames.h"

#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "metadata/client/writingprefs.h"

#include <climits>

QString lastNameOf(const QString &path)
{
    return path.sliced(path.lastIndexOf('/') + 1);
}

QStringList sidecarsToCopy(const QString &source)
{
    return Prefs::copySidecarFiles.get() ? sidecarsOf(source) : QStringList();
}

bool mayBeSidecarToCopy(const QString &name, const QString &ownersName)
{
    // For "a.jpg", the stem of "a.jpg.xmp" equals the whole name and that of "a.xmp" equals the
    // name without its extension. Both count.
    const QStringView stem = QStringView(name).first(extensionStart(name));
    if (stem != ownersName && stem != QStringView(ownersName).first(extensionStart(ownersName))
        && !isOfDarktableDuplicate(name, ownersName))
        return false;
    return Prefs::copySidecarFiles.get() && isSidecar(name.toUtf8());
}

QString nameOfCopiedSidecar(const QString &sidecar, const QString &source, const QString &nameOfCopy)
{
    return sidecarAfterRenaming(lastNameOf(sidecar), lastNameOf(source), nameOfCopy);
}

QString nameForKeepingBoth(const QString &source, const QString &folder)
{
    const QString name = lastNameOf(feAcceptedPath(folder + '/' + lastNameOf(source)));
    // A folder's name has no extension to keep: "trip.old" becomes "trip.old 1", but "photo.jpg"
    // becomes "photo 1.jpg".
    const qsizetype place = fePathIsFolder(source) ? name.size() : extensionStart(name);
    const QStringList sidecars = sidecarsToCopy(source);
    const auto fits = [&](const QString &numbered) {
        const auto isShort = [](const QString &one) { return one.toUtf8().size() <= NAME_MAX; };
        // NAME_MAX counts bytes, not characters. Shortening can cut a surrogate pair in half,
        // which the UTF-16 check rejects.
        return numbered.isValidUtf16() && isShort(numbered)
            && std::ranges::all_of(sidecars, [&](const QString &sidecar) {
                   return isShort(nameOfCopiedSidecar(sidecar, source, numbered));
               });
    };
    for (int number = 1;; ++number) {
        const QString end = ' ' + QString::number(number) + name.sliced(place);
        qsizetype kept = place;
        // Keeps at least one character, so this ends even if nothing fits.
        while (kept > 1 && !fits(name.first(kept) + end))
            --kept;
        const QString numbered = name.first(kept) + end;
        const auto isTaken = [&](const QString &sidecar) {
            return feFileExists(folder + '/' + nameOfCopiedSidecar(sidecar, source, numbered));
        };
        if (!feFileExists(folder + '/' + numbered) && std::ranges::none_of(sidecars, isTaken))
            return numbered;
    }
}
