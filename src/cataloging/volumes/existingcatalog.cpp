#include "cataloging/volumes/existingcatalog.h"

#include "catalog/storage/cataloglist.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/volumes/volumeidentity.h"
#include "cataloging/volumes/watchedvolume.h"
#include "core/text/strings.h"
#include "platform/files/files.h"
#include "platform/volumes/volumes.h"

namespace {

struct Source {
    VolumeIdentity volume;
    QString mountPath;
    QString path;
    QStringList folderPaths; // as catalogs store them, without and with the volume's name; empty for a volume
};

struct Existing {
    quint32 id = 0;
    Likeness likeness = Likeness::None;
    bool isCertain = false; // can be updated without asking
    std::optional<bool> isExact = false;
    bool mayBeOfTwin = false; // see isPerhapsOfTwin()
};

Source sourceOf(const catSettingsBlock &request)
{
    Source source;
    QString inside;
    const std::optional<platform::Volume> volume = platform::volumeOf(request.sourcePath, &inside);
    if (!volume)
        return source;
    source.volume = identityOf(*volume);
    source.mountPath = volume->mountPath;
    source.path = request.sourcePath;
    if (request.sourceIsVolumeRoot)
        return source;
    QStringList names = inside.split('/', Qt::SkipEmptyParts);
    for (QString &name : names)
        name = feCopyDisplayName(name);
    source.folderPaths = {names.join(':'), volume->name + ':' + names.join(':')};
    return source;
}

bool areTwoFolders(const QString &path, const QString &other)
{
    platform::FileId one, two;
    return !path.isNull() && platform::fileId(fileSystemPath(path), &one, true) == 0
        && platform::fileId(fileSystemPath(other), &two, true) == 0 && !one.sameFile(two);
}

// A folder can contain two folders whose names are different spellings of the same name, for example after
// syncing with a Mac.
bool isOtherSpelling(const QString &catalogPath, const Source &source)
{
    return areTwoFolders(feFindFolderForPath(source.mountPath, catalogPath.toUtf8()), source.path);
}

bool isSamePlace(const Catalog &catalog, const Source &source)
{
    const bool isFolder = catalog.block().mMoreFlags & CatalogFlag::FolderCatalog;
    if (isFolder == source.folderPaths.isEmpty())
        return false;
    const QString path = PMRStringFromUTF8(catalog.field(CatalogField::FolderPath));
    return path.isEmpty()
        || (std::any_of(source.folderPaths.begin(), source.folderPaths.end(),
                [&](const QString &wanted) { return PMRStringCompare(path, wanted, true) == 0; })
            && !isOtherSpelling(path, source));
}

// Folders are recognized by their volume's name and their path. A disk ID alone isn't enough.
bool isSameVolume(Likeness likeness, const VolumeIdentity &catalog, const Source &source)
{
    if (likeness == Likeness::DiskID || likeness == Likeness::CopiedDiskID)
        return source.folderPaths.isEmpty() || haveSameName(catalog, source.volume);
    // If the dates differ although the likeness is this high, they are the same moment in two time zones.
    const bool hasDateAsBefore = (catalog.created != 0) == (source.volume.created != 0);
    return likeness >= Likeness::Date || (likeness == Likeness::Size && hasDateAsBefore);
}

// The date and free space of a volume say nothing about a single folder, and some servers report neither.
std::optional<bool> isUnchanged(const dbmemCatBlock &block, const feVolumeInfoBlock &volume)
{
    if ((block.mMoreFlags & CatalogFlag::FolderCatalog) || volume.totalCapacity == 0)
        return {};
    const bool sameDate = block.mVolumeModified == convRemoveSecondsFromMacDate(volume.modificationDate);
    return (block.mSizeOfVolume == 0 || sameDate) && block.mFreeSpaceOnVolume == volume.availableCapacity;
}

// Two connected disks can be identical, and the catalog may be of the other one.
bool isPerhapsOfTwin(quint32 catalog, const Source &source)
{
    const VolumeOfCatalog known = cachedVolumeOfCatalog(catalog);
    return !known.twin.isNull() || areTwoFolders(known.path, source.mountPath);
}

Existing findExisting(const catSettingsBlock &request)
{
    Existing existing;
    const CatalogList::List catalogs = CatalogList::singleton().all();
    if (catalogs.empty())
        return existing;
    const Source source = sourceOf(request);
    for (const CatalogRef &catalog : catalogs) {
        const VolumeIdentity known = identityOf(*catalog);
        const Likeness found = likeness(known, source.volume);
        if (found < existing.likeness || (found == existing.likeness && !existing.mayBeOfTwin)
            || !isSameVolume(found, known, source) || !isSamePlace(*catalog, source))
            continue;
        const bool looksRight = isCertain(found, known, source.volume);
        const bool mayBeOfTwin = looksRight && isPerhapsOfTwin(catalog->id(), source);
        if (found == existing.likeness && mayBeOfTwin)
            continue;
        existing = {catalog->id(), found, looksRight && !mayBeOfTwin,
            isUnchanged(catalog->block(), request.volumeInfo), mayBeOfTwin};
    }
    return existing;
}
}

DuplicateAnswer caCheckDoubles(const catSettingsBlock &request, quint32 *catalog)
{
    const Existing existing = findExisting(request);
    if (existing.likeness == Likeness::None)
        return DuplicateAnswer::MakeNew;
    const WatchedVolume volume(request.volumePath);
    DuplicateAnswer answer = DuplicateAnswer::Cancel;
    if (request.duplicateMode == DuplicateMode::Ask)
        answer = ask<CatalogingQuestions>()->duplicate({existing.id, request.sourcePath, existing.isExact,
            canEjectVolume(request.volumePath), existing.isCertain});
    else if (request.updateExisting) // a guess must not replace the record of another volume
        answer = existing.isCertain ? DuplicateAnswer::UpdateExisting : DuplicateAnswer::NotSure;
    else if (request.duplicateMode == DuplicateMode::MakeNew)
        answer = DuplicateAnswer::MakeNew;

    if (answer == DuplicateAnswer::UpdateExisting) {
        *catalog = existing.id;
        if (!existing.isCertain && volume.isStillThere())
            learnDiskID(existing.id, request.volumePath);
    }
    // People have said that this isn't the catalog's disk, so it won't be mistaken for it again.
    if (answer == DuplicateAnswer::MakeNew && existing.mayBeOfTwin
        && request.duplicateMode == DuplicateMode::Ask && volume.isStillThere()) {
        replaceCopiedDiskID(request.volumePath);
        soMountCacheRemoveCatalog(existing.id);
    }
    if (answer == DuplicateAnswer::Eject && volume.isStillThere())
        feEjectVolume(request.volumePath, true).ignore("it ejects in the background");
    return answer;
}
