#include "cataloging/walk/examinefolder.h"

#include "catalog/media/filekinds.h"
#include "catalog/records/foldernumber.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/walk/entryrecords.h"
#include "cataloging/walk/sequences.h"
#include "platform/files/unfinished.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

using platform::FolderEntry;

// Hidden folders first, then hidden files, other folders and other files. Within these groups, sorts by the
// bytes of the names.
static bool caFTSCompareEntries(const FolderEntry &a, const FolderEntry &b)
{
    const auto rank = [](const FolderEntry &entry) {
        return (entry.name.front() == '.' ? 0 : 2) + (entry.kind == FolderEntry::Folder ? 0 : 1);
    };
    return rank(a) != rank(b) ? rank(a) < rank(b) : std::strcmp(a.name.data(), b.name.data()) < 0;
}

static void sortEntries(const ScanSource &source, std::vector<FolderEntry> &entries)
{
    if (source.walker == ScanSource::Walker::Tree)
        std::sort(entries.begin(), entries.end(), [](auto &a, auto &b) { return caFTSCompareEntries(a, b); });
    else if (source.settings.detectFileSequences)
        std::sort(entries.begin(), entries.end(),
            [](auto &a, auto &b) { return std::strcmp(a.name.data(), b.name.data()) < 0; });
}

bool isDamagedEntry(int error)
{
    return error == EIO || error == EBADMSG || error == EUCLEAN;
}

// Uncompressed scans all have the same size, and people retag and rename whole albums of songs or films at
// once. Only their numbers tell which is which. New files need them, too: catalogs store no seconds, so
// another file that gets the same name in this minute would have the same dates. LostAndFound needs the
// numbers of files that people would miss. Other files have more that lasts, such as a photo's capture date.
// Numbers for all of them would make updates of large catalogs much slower.
static void storeNumbers(
    const ScanSource &source, const PreviousVersion *previous, std::vector<FoundEntry> &entries)
{
    const TMTime now = source.minutes(std::time(nullptr));
    QHash<quint64, int> filesOfSize;
    for (const FoundEntry &entry : entries) {
        if (entry.fileNumber)
            ++filesOfSize[entry.record.size()];
    }
    for (FoundEntry &entry : entries) {
        const bool hadEqual = previous && previous->hasNumberOf(entry); // which may be gone now
        const bool isValued = previous && previous->isValued(entry);
        const bool isNew = entry.record.created >= now;
        const bool isSongOrFilm =
            entry.isForReaders && fileKinds(entry.name) & (FileKind::Song | FileKind::Movie);
        if (entry.fileNumber
            && (isNew || isValued || isSongOrFilm || hadEqual || filesOfSize.value(entry.record.size()) > 1))
            entry.values.insert(fileNumberField, QByteArray::number(entry.fileNumber, 16));
    }
}

void examineFolder(const ScanSource &source, const PreviousVersion *previous, FoundFolder &folder,
    const std::atomic<bool> &stop)
{
    platform::FolderListing listing;
    if (!folder.isOutOfReach)
        folder.error = folder.level > deepestFolder
            ? ELOOP
            : platform::readFolder(folder.path, source.root, stop, &listing);
    if (folder.error || folder.isOutOfReach) {
        if (previous)
            previous->recall(folder);
        return;
    }
    examineListing(source, previous, folder, listing, stop);
}

void examineListing(const ScanSource &source, const PreviousVersion *previous, FoundFolder &folder,
    platform::FolderListing &listing, const std::atomic<bool> &stop)
{
    if (previous)
        previous->findFoldersElsewhere(folder, listing);
    folder.names = std::move(listing.names);
    sortEntries(source, listing.entries);
    folder.entries.reserve(listing.entries.size());
    for (const FolderEntry &entry : listing.entries) {
        if ((folder.ignoresInvisibles && entry.name.startsWith('.'))
            || platform::isUnfinishedFile(entry.name))
            continue;
        // Files that are damaged, or that people have no permission to read, are cataloged by name only.
        const bool hasOnlyName = entry.error == EACCES || isDamagedEntry(entry.error);
        const bool isLeftOut = entry.kind == FolderEntry::Other || (entry.error && !hasOnlyName);
        if (isLeftOut || isDamagedEntry(entry.error) || (entry.error && entry.kind == FolderEntry::Folder))
            folder.leftOut.push_back({entry.name, entry.error});
        if (isLeftOut)
            continue;
        if (std::optional<FoundEntry> found = recordEntry(source, folder, entry))
            folder.entries.push_back(std::move(*found));
    }
    if (source.settings.detectFileSequences)
        foldSequences(source, folder.entries);
    if (previous)
        previous->recognise(folder, listing, stop);
    storeNumbers(source, previous, folder.entries);
}
