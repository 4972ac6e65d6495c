#include "catalog/versions/foldermatches.h"

#include "core/files/backupnames.h"

#include <algorithm>
#include <map>

ComparedItem FolderMatches::inItsPlace(const ComparedItem &item)
{
    if (!item)
        return {};
    if (const auto known = m_places.constFind(item); known != m_places.constEnd())
        return *known;
    m_places.insert(item, {}); // so that loops of folders end
    const ComparedItem found = recognize(item);
    m_places.insert(item, found);
    return found;
}

ComparedItem FolderMatches::folderOf(const ComparedItem &item)
{
    const ComparedItem folder = item.folder();
    if (!folder)
        return {};
    if (const ComparedItem found = folder->isOneFile() ? ComparedItem() : inItsPlace(folder))
        return found;
    if (const auto known = m_archives.constFind(folder); known != m_archives.constEnd())
        return *known;
    m_archives.insert(folder, {}); // so that loops end here, too
    ComparedItem found = folder->isOneFile() ? recognizeArchive(folder) : ComparedItem();
    if (!found) // an archive may have been unpacked under its own name
        found = namesake(folder, !folder->isOneFile());
    m_archives.insert(folder, found);
    return found;
}

bool FolderMatches::hasStayed(const ComparedItem &item)
{
    const ComparedItem there = inItsPlace(item);
    if (!there || !there->isOneFile() || there != namesake(item))
        return bool(there);
    // Photos of a burst can have the same size and date.
    const bool havePictures = item->flags & there->flags & ItemFlag::HasBlocks;
    return hasSameContent(item, there) && (!havePictures || item.thumbnail() == there.thumbnail());
}

ComparedItem FolderMatches::namesake(const ComparedItem &item)
{
    if (const ComparedItem found = namesake(item, item->isOneFile()))
        return found;
    // A sparse bundle is a disk image, but the catalog can also show it as the package that it is.
    const ComparedItem other = namesake(item, !item->isOneFile());
    return other && (item->flags | other->flags) & ItemFlag::Package ? other : ComparedItem();
}

ComparedItem FolderMatches::namesake(const ComparedItem &item, bool isOneFile)
{
    const ComparedItem folder = folderOf(item);
    return folder || !item->parent ? item.otherVersion().childNamed(folder.id(), item.name(), isOneFile)
                                   : ComparedItem();
}

// People go on with the edited file, even if a program has kept the original, which has the number. In a
// cloud store, that has a new date, so it's only a backup if there is another file under the old name.
ComparedItem FolderMatches::withSameNumber(const ComparedItem &item)
{
    const ComparedItem found = item.otherVersion().withNumberOf(item);
    if (!found || !item->isOneFile())
        return found;
    const bool isBackup = isBackupName(item.name());
    const bool isKept = isBackup != isBackupName(found.name())
        && (hasSameContent(item, found) || namesake(isBackup ? found : item));
    return isKept ? ComparedItem() : found;
}

ComparedItem FolderMatches::recognize(const ComparedItem &item)
{
    const ComparedItem sameName = item->isOneFile() ? namesake(item) : ComparedItem();
    if (sameName && item.hasNumberOf(sameName))
        return sameName;
    if (const ComparedItem same = withSameNumber(item))
        return same;
    const ComparedItem likeliest = item->isOneFile() ? sameName : likeliestFolder(item);
    return likeliest && withSameNumber(likeliest) ? ComparedItem() : likeliest;
}

// If people have exchanged the names of two folders, each still has its files and its creation date. A folder
// whose files were just moved into another one stays where it is.
ComparedItem FolderMatches::likeliestFolder(const ComparedItem &folder)
{
    const ComparedItem sameName = namesake(folder);
    if (sameName && hasStayedAs(folder, sameName))
        return sameName;
    if (const ComparedItem partner = exchangedFolder(folder))
        return partner;
    if (!sameName)
        return renamedFolder(folder);
    return exchangedFolder(sameName) ? ComparedItem() : sameName;
}

static bool sharesFiles(const ComparedItem &folder, const ComparedItem &otherFolder);

static bool isAlsoIn(const ComparedItem &otherFolder, const ComparedItem &child)
{
    const ComparedItem there =
        otherFolder.version->childNamed(otherFolder.id(), child.name(), child->isOneFile());
    return there && (child->isOneFile() ? hasSameContent(child, there) : sharesFiles(child, there));
}

static bool sharesFiles(const ComparedItem &folder, const ComparedItem &otherFolder)
{
    return std::ranges::any_of(folder.version->contents(folder.id()),
        [&](quint32 id) { return isAlsoIn(otherFolder, folder.version->item(id)); });
}

static bool hasMostFilesOf(const ComparedItem &folder, const ComparedItem &otherFolder)
{
    const std::span<const quint32> contents = otherFolder.version->contents(otherFolder.id());
    return 2 * std::ranges::count_if(contents, [&](quint32 id) {
        return isAlsoIn(folder, otherFolder.version->item(id));
    }) > std::ssize(contents);
}

static bool hasEditedPhotosOf(const ComparedItem &folder, const ComparedItem &otherFolder)
{
    return std::ranges::any_of(folder.version->contents(folder.id()), [&](quint32 id) {
        const ComparedItem child = folder.version->item(id);
        const ComparedItem there = otherFolder.version->childNamed(otherFolder.id(), child.name(), true);
        return there && child->isOneFile() && child.shot().hasDateOf(there.shot());
    });
}

// People may have copied all photos to a new folder before they edited them. Where creation dates don't tell
// which folder is the copy, it's the one with the new name. If both names are old, the folders have exchanged
// them, and what seems to be an edited photo is another one of the same burst.
bool FolderMatches::hasStayedAs(const ComparedItem &folder, const ComparedItem &sameName)
{
    if (sharesFiles(folder, sameName))
        return true;
    const ComparedItem filesNow = whereFilesAre(folder);
    const bool haveExchangedNames = filesNow && namesake(filesNow);
    return !haveExchangedNames && folder->created == sameName->created && hasEditedPhotosOf(folder, sameName);
}

ComparedItem FolderMatches::exchangedFolder(const ComparedItem &folder)
{
    const ComparedItem there = whereFilesAre(folder);
    if (!there || whereFilesAre(there) != folder
        || (folder->created != there->created && !isRestoredAs(folder, there)))
        return {};
    const ComparedItem sameName = namesake(there);
    return sameName && hasStayedAs(there, sameName) ? ComparedItem() : there;
}

// Whether people have copied a folder to another disk, or restored it from a backup, and then renamed or
// moved it. It has a new creation date then. If the old one is still there, the new one is just a copy.
bool FolderMatches::isRestoredAs(const ComparedItem &folder, const ComparedItem &there)
{
    return !namesake(folder) && !namesake(there) && hasMostFilesOf(folder, there)
        && hasMostFilesOf(there, folder);
}

// In which folder of the other version most of this folder's files are. None if that isn't clear.
ComparedItem FolderMatches::whereFilesAre(const ComparedItem &folder)
{
    if (const auto known = m_whereFilesAre.constFind(folder); known != m_whereFilesAre.constEnd())
        return *known;
    return *m_whereFilesAre.insert(folder, findFilesOf(folder));
}

ComparedItem FolderMatches::findFilesOf(const ComparedItem &folder)
{
    constexpr size_t sampleSize = 32;
    const std::span<const quint32> contents = folder.version->contents(folder.id());
    std::map<quint32, size_t> votes; // by folder
    size_t cast = 0;
    for (size_t i = 0; i < contents.size(); i += contents.size() / sampleSize + 1) {
        const ComparedItem child = folder.version->item(contents[i]);
        std::vector<ComparedItem> found;
        if (child->isOneFile()) {
            found = folder.otherVersion().withFactsOf(child);
            std::erase_if(found, [name = child.name()](const ComparedItem &twin) {
                const QByteArray other = twin.name();
                return other != name && !areFileAndBackup(name, other);
            });
        } else if (const ComparedItem there = whereFilesAre(child)) {
            found = {there};
        }
        // Damaged catalogs can have files without a folder.
        std::erase_if(found, [](const ComparedItem &there) { return there->parent && !there.folder(); });
        for (const ComparedItem &there : found)
            ++votes[there->parent];
        cast += found.empty() ? 0 : 1;
    }
    // If people have copied the folder, two have all its files. Only the old one has its creation date.
    // Photos of cameras that number them from 1 can have the same names, sizes and dates in several folders.
    ComparedItem found;
    std::pair<bool, size_t> best;
    for (const auto &[id, count] : votes) {
        const ComparedItem there = folder.otherVersion().item(id);
        const std::pair likeness(there && there->created == folder->created, count);
        if (2 * count > cast && likeness > best) {
            best = likeness;
            found = there;
        }
    }
    return found;
}

// For folders without files that could tell more: the only missing one with the same creation date. If there
// are several, those with the same name are meant.
ComparedItem FolderMatches::renamedFolder(const ComparedItem &folder)
{
    const auto missing = [&](ComparedVersion &version) {
        std::vector<ComparedItem> found = version.withFactsOf(folder);
        std::erase_if(found, [this](const ComparedItem &other) { return bool(namesake(other)); });
        const auto hasOtherName = [&](const ComparedItem &other) { return other.name() != folder.name(); };
        if (!std::ranges::all_of(found, hasOtherName))
            std::erase_if(found, hasOtherName);
        return found;
    };
    if (!folder->created || missing(*folder.version).size() != 1)
        return {};
    const std::vector<ComparedItem> found = missing(folder.otherVersion());
    const bool isClear = found.size() == 1
        && (found.front().name() == folder.name() || found.front().folder() == folderOf(folder));
    return isClear ? found.front() : ComparedItem();
}

// An archive or disk image is one file on the disk. Its contents tell less, because they may be in several.
ComparedItem FolderMatches::recognizeArchive(const ComparedItem &archive)
{
    const ComparedItem sameName = namesake(archive);
    if (sameName && hasSameContent(archive, sameName))
        return sameName;
    const ComparedItem moved = movedArchive(archive);
    const bool isCopy = moved && moved->created != archive->created; // made before the archive changed
    return sameName && (!moved || isCopy) && !movedArchive(sameName) ? sameName : moved;
}

// The only one with the same size and date that isn't in its old place.
ComparedItem FolderMatches::movedArchive(const ComparedItem &archive)
{
    const std::vector<ComparedItem> found = movedTwins(archive);
    return found.size() == 1 && movedTwins(found.front()).size() == 1 ? found.front() : ComparedItem();
}

std::vector<ComparedItem> FolderMatches::movedTwins(const ComparedItem &archive)
{
    std::vector<ComparedItem> found = archive.otherVersion().withFactsOf(archive);
    std::erase_if(found, [&](const ComparedItem &twin) {
        const ComparedItem sameName = namesake(twin);
        return sameName && hasSameContent(twin, sameName);
    });
    return found;
}
