/*
 * Finds missing files that now lie under the names of other files, and takes their items out of
 * the list of those to be removed. The missing files are sorted by size first, and if none has any
 * content, the disk isn't asked at all. Then the files that could have been replaced are looked up
 * on disk, and each one that has changed is compared with the missing files of its new size.
 */
#include "cataloging/folders/replacements.h"

#include "catalog/entries/itempaths.h"
#include "cataloging/folders/formeritems.h"
#include "cataloging/folders/unchangedfolders.h"
#include "cataloging/update/valueditems.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"

namespace {
struct NamedFile {
    const ItemRecord *item;
    QByteArray path; // where it was
};

// Also those in missing folders.
std::vector<quint32> allMissing(const CatalogSnapshot &catalog, const FolderChanges &changes)
{
    // `known` keeps items from being listed twice and leaves out those that moved away. If folder
    // 4 is gone and held 5 and 6, and 6 has moved, the result is 4 and 5.
    QSet<quint32> known(changes.gone.begin(), changes.gone.end());
    for (const FollowedItem &item : changes.moved)
        known.insert(item.id);
    std::vector<quint32> missing = changes.gone;
    // Goes by index, since the list grows during the loop and iterators would become invalid.
    for (size_t i = 0; i < missing.size(); ++i) {
        std::ranges::copy_if(catalog.children(missing[i]), std::back_inserter(missing),
            [&](quint32 inside) { return !known.contains(inside); });
    }
    return missing;
}

// Files of the updated folders that people have written about, and whose names may belong to other files now.
// If a folder still has its date, nothing was replaced in it. None if there are too many: then the next
// update goes by their dates.
std::vector<NamedFile> maybeReplaced(
    const ScanSource &source, const CatalogSnapshot &catalog, const FolderChanges &changes)
{
    constexpr size_t most = 1000; // on a slow server, asking for more would take many seconds
    QSet<quint32> others(changes.gone.begin(), changes.gone.end());
    for (const FollowedItem &item : changes.moved)
        others.insert(item.id);
    const ValuedItems valued(catalog.data(), changes.inAlbums);
    const UnchangedFolders unchanged(source, catalog, {});
    std::vector<NamedFile> found;
    for (const auto &[folder, date] : changes.dates.asKeyValueRange()) {
        if (unchanged.isDateOf(catalog.data().record(folder), date))
            continue;
        QString path;
        for (const quint32 id : catalog.children(folder)) {
            const ItemRecord *item = catalog.data().record(id);
            if (item->isFolder() || !valued.contain(*item) || others.contains(id))
                continue;
            // Checked before adding, so exactly 1000 files are still allowed, and one more gives
            // an empty list.
            if (found.size() == most)
                return {};
            // The path is worked out once for each folder, and only if a file in it is needed.
            if (path.isNull())
                path = fileNameText(formerPath(source, catalog, folder));
            const QString name = catalog.text(itemNameOnDisk(catalog.data(), id));
            found.push_back({item, fileSystemPath(pathInFolder(path, name))});
        }
    }
    return found;
}
}

int keepReplacements(
    const ScanSource &source, const CatalogSnapshot &catalog, FolderChanges &changes, Progress &progress)
{
    const std::vector<quint32> missing = allMissing(catalog, changes);
    QMultiHash<quint64, const ItemRecord *> bySize;
    for (const quint32 item : missing) {
        if (const ItemRecord *file = catalog.data().record(item); !file->isFolder() && file->size() > 0)
            bySize.insert(file->size(), file);
    }
    if (bySize.isEmpty())
        return Result::Ok;
    const std::vector<NamedFile> asked = maybeReplaced(source, catalog, changes);
    std::vector<QByteArray> paths;
    for (const NamedFile &file : asked)
        paths.push_back(file.path);
    // The answers are used by position: files[i] belongs to asked[i].
    const std::vector<FileNow> files = filesNow(source, paths, progress);
    if (progress.isCancelled())
        return Result::Cancelled;
    QSet<quint32> kept;
    for (size_t i = 0; i < asked.size(); ++i) {
        // If the file can't be looked up or is still the cataloged one, nothing has visibly taken
        // its name.
        const platform::FileId &now = files[i].id;
        if (files[i].error || isUnchanged(source, *asked[i].item, now))
            continue;
        for (const ItemRecord *file : bySize.values(now.size)) {
            if (!isUnchanged(source, *file, now))
                continue;
            kept.insert(file->id);
            // The folders above must stay too, or the kept item would have no place in the
            // catalog.
            for (const quint32 folder : catalog.ancestors(file->id))
                kept.insert(folder);
        }
    }
    if (!kept.isEmpty()) {
        // `gone` may name just a folder and not what was in it. If that folder is kept now, its
        // other contents must be listed one by one. With gone = {4}, 5 and 6 inside it, and 5
        // kept, the new list is {6}.
        changes.gone = missing;
        std::erase_if(changes.gone, [&](quint32 item) { return kept.contains(item); });
    }
    return Result::Ok;
}
